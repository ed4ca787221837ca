import { z } from 'zod';
import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { fileVersion, replaceShared, StaleFileError } from '../../projects/model/files/replaceFile';
import { TaskChains } from '../../projects/model/files/taskChains';
import { localRoot } from '../../projects/model/project';
import type { ProjectRepository } from '../../projects/model/repositories';
import type { EditorScope } from './unifiedAgent';

const FILE_NAME = 'agent-task.json';

const TaskRecord = z.object({
  localProjectId: z.string(),
  sessionId: z.string(),
  taskId: z.string().nullable(),
  operationId: z.string().nullable(),
  requestIds: z.array(z.string()),
  pendingInteractionId: z.string().nullable(),
  phase: z.enum(['running', 'waiting_curation', 'waiting_patch', 'terminal']),
  lastEventId: z.string().nullable(),
  lastSequence: z.int().nullable(),
  failureCode: z.string().optional(),
  createdAt: z.string(),
  updatedAt: z.string(),
  accountId: z.string().optional(),
  /** After this event the stream tells the whole turn again. Absent while the service has told none. */
  resumeEventId: z.string().optional(),
  /** The message that the next outcome answers. */
  messageId: z.string().optional(),
  answeredInteractionIds: z.array(z.string()).optional(),
});
const AgentTaskJournalEntry = TaskRecord.extend({ pluginType: z.string() });
export type AgentTaskJournalEntry = z.infer<typeof AgentTaskJournalEntry>;
/** The latest turn, and those that were under way beside it. */
const JournalFile = AgentTaskJournalEntry.extend({ others: z.array(AgentTaskJournalEntry).default([]) });
/** Of the time when a work channel stood in the plugin's place. */
const LegacyEntry = TaskRecord.extend({ workChannelId: z.string() });

type Scope = Pick<EditorScope, 'localProjectId' | 'pluginType'>;
/** The latest first. */
type Entries = readonly AgentTaskJournalEntry[];

interface AgentTasks {
  entries: Entries;
  /** The file was damaged: there may have been other turns. */
  isDamaged: boolean;
}

/** The turns that this run has changed since it began, by the requests that began them; null for those that have ended. */
type Changes = ReadonlyMap<string, AgentTaskJournalEntry | null>;

const MOST_ENTRIES = 10;
const NONE: AgentTasks = { entries: [], isDamaged: false };

/**
 * Keeps beside each code plugin of a project how far its turns have come, so that a later start hears the rest. While the
 * file is out of reach everything fails, and nothing is written over it. Computers that share the folder have their turns in
 * one file, and each changes its own.
 */
export class AgentTaskJournal {
  private readonly changes = new Map<string, Changes>();
  private readonly written = new Map<string, Changes>();
  /** Reads and writes of one file, one after another. */
  private readonly turns = new TaskChains();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  load(scope: EditorScope): Promise<AgentTasks> {
    const key = keyOf(scope);
    return this.turns.run(key, async () => {
      const { entries, isDamaged } = await this.read(scope);
      return { entries: withChanges(entries, this.changes.get(key)), isDamaged };
    });
  }

  /** Resolves once the disk has it. */
  save(entry: AgentTaskJournalEntry): Promise<void> {
    return this.change(entry, startOf(entry), entry);
  }

  /** A turn is known by the request that began it. */
  clear(scope: Scope, startId: string): Promise<void> {
    return this.change(scope, startId, null);
  }

  private change(scope: Scope, startId: string, entry: AgentTaskJournalEntry | null): Promise<void> {
    const key = keyOf(scope);
    const changes = new Map(this.changes.get(key));
    // The latest stands last.
    changes.delete(startId);
    this.changes.set(key, changes.set(startId, entry));
    return this.turns.run(key, async () => {
      const latest = this.changes.get(key);
      if (!latest || latest === this.written.get(key)) return;
      await this.write(scope, latest);
      this.written.set(key, latest);
    });
  }

  private async read({ localProjectId, pluginType, legacyChannelId }: EditorScope): Promise<AgentTasks> {
    const root = await this.projectRoot(localProjectId);
    if (!root) return NONE;
    const path = journalPath(root, pluginType);
    const text = await readText(this.fs, path);
    if (text !== null) {
      const file = parsed(text, JournalFile, path);
      if (!file) return { entries: [], isDamaged: true };
      const { others, ...latest } = file;
      return { entries: [latest, ...others], isDamaged: false };
    }
    if (!legacyChannelId) return NONE;
    const legacyPath = joinStorePath(projectPaths.workChannelFolder(root, legacyChannelId), FILE_NAME);
    const legacyText = await readText(this.fs, legacyPath);
    const legacy = legacyText === null ? null : parsed(legacyText, LegacyEntry, legacyPath);
    if (!legacy) return { entries: [], isDamaged: legacyText !== null };
    const { workChannelId: _, ...record } = legacy;
    return { entries: [{ ...record, pluginType }], isDamaged: false };
  }

  private async write(scope: Scope, changes: Changes): Promise<void> {
    const root = await this.projectRoot(scope.localProjectId);
    if (!root) return;
    const path = journalPath(root, scope.pluginType);
    const known = await fileVersion(this.fs, path);
    const { entries, isDamaged } = await this.read(scope);
    if (isDamaged) {
      await this.fs.rename(path, `${path}.unreadable-${Date.now()}`);
      return this.write(scope, changes);
    }
    const [latest, ...others] = withChanges(entries, changes);
    if (!latest && known === null) return;
    const text = latest ? JSON.stringify({ ...latest, ...(others.length > 0 && { others }) }, null, 2) : '';
    const remove = async (next: string) => {
      await this.fs.delete(path);
      await this.fs.delete(next);
    };
    try {
      await replaceShared(this.fs, path, text, known, latest ? undefined : remove);
    } catch (error) {
      if (!(error instanceof StaleFileError)) throw error;
      await this.write(scope, changes);
    }
  }

  private async projectRoot(localProjectId: string): Promise<string | null> {
    const project = await this.projects.getById(ProjectId.parse(localProjectId));
    return project && localRoot(project);
  }
}

function parsed<T>(text: string, schema: z.ZodType<T>, path: string): T | null {
  try {
    return schema.parse(JSON.parse(text));
  } catch (error) {
    console.warn(`Unreadable Agent task journal at ${path}.`, error);
    return null;
  }
}

/** The latest first. What couldn't be resumed is told by the latest turn alone. */
function withChanges(stored: Entries, changes: Changes = new Map()): Entries {
  const own = [...changes.values()].reverse().filter((entry) => entry !== null);
  const all = [...own, ...stored.filter((entry) => !changes.has(startOf(entry)))];
  return all.filter(({ failureCode }, place) => place === 0 || !failureCode).slice(0, MOST_ENTRIES);
}

const startOf = ({ requestIds: [startId = ''] }: AgentTaskJournalEntry) => startId;
const keyOf = ({ localProjectId, pluginType }: Scope) => `${localProjectId}:${pluginType}`;
const journalPath = (root: string, pluginType: string) =>
  joinStorePath(projectPaths.plugin(root, pluginType), FILE_NAME);
