import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { AtomicJsonStore } from '../../projects/model/files/atomicJsonStore';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { fileVersion, StaleFileError } from '../../projects/model/files/replaceFile';
import { TaskChains } from '../../projects/model/files/taskChains';
import { localRoot, type Project } from '../../projects/model/project';
import type { ProjectRepository } from '../../projects/model/repositories';
import { ChatSessionsFile, chatEventsToSession, sessionToChatEvents } from './chatEvents';
import {
  type ChatContext,
  type ChatSession,
  type ChatSessionStore,
  type ChatSessions,
  chatScopeKey,
} from './chatSession';
import { joinSessions } from './joinSessions';

const MOST_SESSIONS = 20;
const MOST_MESSAGES = 200;
const MOST_TURNS = 20;

/** A file as it was last read or written here. Others may go on with it on another computer. */
interface LastFile {
  version: string | null;
  sessions: readonly ChatSession[];
  /** Sessions that others have deleted. Whoever has them open here may not have heard of it. */
  deleted: readonly string[];
}

interface ChatFiles {
  current: string;
  /** The legacy file. It is read while there is no current one, and never written. */
  legacy: string | null;
}

/** Keeps the conversations of each project plugin, and each planning conversation, in a file of the project. */
export class ChatSessionFileStore implements ChatSessionStore {
  private readonly files: AtomicJsonStore;
  /** One for each conversation scope. */
  private readonly turns = new TaskChains();
  /** By their paths. */
  private readonly last = new Map<string, LastFile>();
  /** Files whose contents a save may replace. */
  private readonly replaceable = new Set<string>();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {
    this.files = new AtomicJsonStore(fs);
  }

  load(context: ChatContext): Promise<ChatSessions | null> {
    return this.turns.run(chatScopeKey(context), async () => {
      const project = await this.findProject(context);
      const files = project && chatFiles(project, context);
      try {
        // A disk that isn't there now may be back before the next save.
        if (!project) throw new Error('The project is out of reach.');
        return files && (await this.readLatest(files));
      } catch (error) {
        console.warn(`Unreadable chat sessions at ${files?.current}; starting fresh.`, error);
        if (files) this.last.delete(files.current);
        return null;
      }
    });
  }

  save(context: ChatContext, sessions: ChatSessions, base: readonly ChatSession[] = []): Promise<boolean> {
    return this.turns.run(chatScopeKey(context), async () => {
      const project = await this.findProject(context);
      const files = project && chatFiles(project, context);
      if (!files) return project !== null;
      try {
        await this.keepDamaged(files.current);
        await this.join(files, sessions, base);
        return true;
      } catch (error) {
        console.warn(`Failed to save chat sessions to ${files.current}`, error);
        return false;
      }
    });
  }

  /** Leaves in the file what others have said since `base`. */
  private async join(files: ChatFiles, own: ChatSessions, base: readonly ChatSession[]): Promise<void> {
    const { current } = files;
    for (let isWritten = false; !isWritten; ) {
      const isKnown =
        this.last.has(current) && this.last.get(current)?.version === (await fileVersion(this.fs, current));
      if (!isKnown) await this.readLatest(files);
      const { version = null, sessions: stored = [], deleted = [] } = this.last.get(current) ?? {};
      const kept = own.sessions.filter((session) => !deleted.includes(session.id) || !base.includes(session));
      const all = { ...own, sessions: joinSessions(stored, kept, base) };
      isWritten = await this.write(files, all, version);
    }
  }

  private async findProject({ projectId }: ChatContext): Promise<Project | null> {
    return this.projects.getById(ProjectId.parse(projectId));
  }

  /** False when the file has another version by now. */
  private async write({ current }: ChatFiles, sessions: ChatSessions, known: string | null): Promise<boolean> {
    const file = toFile(sessions);
    try {
      const version = await this.files.saveShared(current, file, known);
      const { sessions: written } = fromFile(file);
      const { deleted = [] } = this.last.get(current) ?? {};
      const stillDeleted = deleted.filter((id) => !written.some((session) => session.id === id));
      this.last.set(current, { version, sessions: written, deleted: stillDeleted });
      return true;
    } catch (error) {
      if (error instanceof StaleFileError) return false;
      throw error;
    }
  }

  private async readLatest(files: ChatFiles): Promise<ChatSessions | null> {
    const { current } = files;
    const version = await fileVersion(this.fs, current);
    const stored = await this.read(files);
    const { sessions: before = [], deleted = [] } = this.last.get(current) ?? {};
    const sessions = stored?.sessions ?? before;
    const gone = before.filter(({ id }) => !sessions.some((session) => session.id === id));
    this.last.set(current, { version, sessions, deleted: [...deleted, ...gone.map(({ id }) => id)] });
    return stored;
  }

  /** Fails when the disk does: what is there may be sound. */
  private async read({ current, legacy }: ChatFiles): Promise<ChatSessions | null> {
    const stored = (await this.readFile(current)) ?? (legacy && (await this.readFile(legacy)));
    return stored ? fromFile(stored) : null;
  }

  private async readFile(path: string): Promise<ChatSessionsFile | null> {
    try {
      return await this.files.load(path, ChatSessionsFile, { throwOnError: true });
    } catch (error) {
      if (!(error instanceof AggregateError)) throw error;
      console.warn(`Unreadable chat sessions at ${path}; starting fresh.`, error);
      return null;
    }
  }

  /** What can't be understood may still be rescued by hand. */
  private async keepDamaged(path: string): Promise<void> {
    if (this.replaceable.has(path)) return;
    const text = await readText(this.fs, path);
    if (text !== null && !isSound(text)) await this.fs.writeTextFile(`${path}.unreadable-${Date.now()}`, text);
    this.replaceable.add(path);
  }
}

/** null for a project without a folder. */
function chatFiles(project: Project, context: ChatContext): ChatFiles | null {
  const { pluginType, legacyWorkChannelId: legacyId, planningWorkChannelId: planningId } = context;
  const root = localRoot(project);
  if (!root) return null;
  const inPlugin = joinStorePath(projectPaths.plugin(root, pluginType), 'chat.json');
  const inChannel = (id: string) => joinStorePath(projectPaths.workChannelFolder(root, id), 'chat.json');
  if (planningId) return { current: inChannel(planningId), legacy: planningId === legacyId ? inPlugin : null };
  return { current: inPlugin, legacy: legacyId ? inChannel(legacyId) : null };
}

function isSound(text: string): boolean {
  try {
    return ChatSessionsFile.safeParse(JSON.parse(text)).success;
  } catch {
    return false;
  }
}

function fromFile({ activeSessionId, sessions }: ChatSessionsFile): ChatSessions {
  return {
    activeSessionId,
    sessions: sessions.map(({ conversationEvents, messages = [], conversationBlocks: blocks, ...head }) => {
      const events = conversationEvents ?? sessionToChatEvents({ ...head, messages, conversationBlocks: blocks });
      const { conversationBlocks, ...conversation } = chatEventsToSession(events);
      return { ...head, ...conversation, ...(conversationBlocks.length > 0 && { conversationBlocks }) };
    }),
  };
}

function toFile({ activeSessionId, sessions }: ChatSessions): ChatSessionsFile {
  return {
    schemaVersion: 4,
    activeSessionId,
    sessions: latestSessions(sessions, activeSessionId).map(({ messages, conversationBlocks, turns, ...head }) => ({
      ...head,
      ...(turns && { turns: turns.slice(-MOST_TURNS) }),
      conversationEvents: sessionToChatEvents({
        createdAt: head.createdAt,
        messages: messages.slice(-MOST_MESSAGES),
        conversationBlocks: conversationBlocks?.slice(-MOST_MESSAGES),
      }),
    })),
  };
}

/** The session that people are in stays, however old it is. */
function latestSessions(sessions: readonly ChatSession[], activeId: string): ChatSession[] {
  const latest = sessions.slice(-MOST_SESSIONS);
  const active = sessions.find(({ id }) => id === activeId);
  return !active || latest.includes(active) ? latest : [active, ...latest.slice(1)];
}
