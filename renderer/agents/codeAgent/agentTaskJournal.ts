import { z } from 'zod';
import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { replaceFile } from '../../projects/model/files/replaceFile';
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

const MOST_ENTRIES = 10;
const NONE: AgentTasks = { entries: [], isDamaged: false };

/**
 * Keeps beside each code plugin of a project how far its turns have come, so that a later start hears the rest. While the
 * file is out of reach everything fails, and nothing is written over it.
 */
export class AgentTaskJournal {
  /** What each file holds, or will hold soon. */
  private readonly entries = new Map<string, Entries>();
  private readonly written = new Map<string, Entries>();
  private readonly writes = new TaskChains();
  private readonly reads = new Map<string, Promise<AgentTasks>>();
  /** Files that are set aside before another takes their place. */
  private readonly damaged = new Set<string>();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  async load(scope: EditorScope): Promise<AgentTasks> {
    const key = keyOf(scope);
    const known = this.entries.get(key);
    if (known) return { entries: known, isDamaged: false };
    const reading = this.reads.get(key) ?? this.read(scope).finally(() => this.reads.delete(key));
    this.reads.set(key, reading);
    const read = await reading;
    const since = this.entries.get(key);
    // The stored turns stay in the file when one is added.
    if (!since && read.entries.length > 0) this.entries.set(key, read.entries);
    return { ...read, entries: since ?? read.entries };
  }

  /** Resolves once the disk has it. */
  save(entry: AgentTaskJournalEntry): Promise<void> {
    // What couldn't be resumed is told by the latest turn alone.
    return this.change(entry, entry.requestIds[0], (others) =>
      [entry, ...others.filter(({ failureCode }) => !failureCode)].slice(0, MOST_ENTRIES),
    );
  }

  /** A turn is known by the request that began it. */
  clear(scope: Scope, startId: string): Promise<void> {
    return this.change(scope, startId, (others) => others);
  }

  private async change(scope: Scope, startId: string | undefined, next: (others: Entries) => Entries): Promise<void> {
    const key = keyOf(scope);
    const { entries } = await this.load(scope);
    const others = this.entries.get(key) ?? entries;
    this.entries.set(key, next(others.filter(({ requestIds }) => requestIds[0] !== startId)));
    await this.writes.run(key, async () => {
      const latest = this.entries.get(key) ?? [];
      if (latest === this.written.get(key)) return;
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
      if (!file) {
        this.damaged.add(path);
        return { entries: [], isDamaged: true };
      }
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

  private async write({ localProjectId, pluginType }: Scope, [latest, ...others]: Entries): Promise<void> {
    const root = await this.projectRoot(localProjectId);
    if (!root) return;
    const path = journalPath(root, pluginType);
    if (this.damaged.has(path)) await this.fs.rename(path, `${path}.unreadable-${Date.now()}`);
    this.damaged.delete(path);
    const file = latest && { ...latest, ...(others.length > 0 && { others }) };
    if (file) await replaceFile(this.fs, path, JSON.stringify(file, null, 2));
    else await this.fs.delete(path);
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

const keyOf = ({ localProjectId, pluginType }: Scope) => `${localProjectId}:${pluginType}`;
const journalPath = (root: string, pluginType: string) =>
  joinStorePath(projectPaths.plugin(root, pluginType), FILE_NAME);
