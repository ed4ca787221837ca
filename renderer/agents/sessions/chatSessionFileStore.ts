import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { AtomicJsonStore } from '../../projects/model/files/atomicJsonStore';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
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

const MOST_SESSIONS = 20;
const MOST_MESSAGES = 200;
const MOST_TURNS = 20;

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
  /** What the disk didn't give when somebody asked for it. It is kept beside what they have said since. */
  private readonly missed = new Map<string, ChatSessions | 'unread'>();
  /** Files whose contents a save may replace. */
  private readonly replaceable = new Set<string>();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {
    this.files = new AtomicJsonStore(fs);
  }

  load(context: ChatContext): Promise<ChatSessions | null> {
    const scope = chatScopeKey(context);
    return this.turns.run(scope, async () => {
      const project = await this.findProject(context);
      const files = project && chatFiles(project, context);
      try {
        // A disk that isn't there now may be back before the next save.
        if (!project) throw new Error('The project is out of reach.');
        const stored = files && (await this.read(files));
        this.missed.delete(scope);
        return stored;
      } catch (error) {
        console.warn(`Unreadable chat sessions at ${files?.current}; starting fresh.`, error);
        this.missed.set(scope, 'unread');
        return null;
      }
    });
  }

  save(context: ChatContext, sessions: ChatSessions): Promise<boolean> {
    const scope = chatScopeKey(context);
    return this.turns.run(scope, async () => {
      const project = await this.findProject(context);
      const files = project && chatFiles(project, context);
      if (!files) return project !== null;
      try {
        if (this.missed.get(scope) === 'unread') {
          const stored = await this.read(files);
          if (stored) this.missed.set(scope, stored);
          else this.missed.delete(scope);
        }
        await this.keepDamaged(files.current);
        const missed = this.missed.get(scope);
        const all = missed && missed !== 'unread' ? joined(missed, sessions) : sessions;
        await this.files.save(files.current, toFile(all));
        return true;
      } catch (error) {
        console.warn(`Failed to save chat sessions to ${files.current}`, error);
        return false;
      }
    });
  }

  private async findProject({ projectId }: ChatContext): Promise<Project | null> {
    return this.projects.getById(ProjectId.parse(projectId));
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

/** What was said since stands behind what was there. */
function joined(stored: ChatSessions, { activeSessionId, sessions }: ChatSessions): ChatSessions {
  const earlier = new Map(stored.sessions.map((session) => [session.id, session]));
  const since = sessions.map((session) => {
    const before = earlier.get(session.id);
    if (!before) return session;
    earlier.delete(session.id);
    const blocks = [...(before.conversationBlocks ?? []), ...(session.conversationBlocks ?? [])];
    return {
      ...before,
      ...session,
      createdAt: before.createdAt,
      messages: [
        ...new Map([...before.messages, ...session.messages].map((message) => [message.id, message])).values(),
      ],
      ...(blocks.length > 0 && { conversationBlocks: blocks }),
    };
  });
  return { activeSessionId, sessions: [...earlier.values(), ...since] };
}
