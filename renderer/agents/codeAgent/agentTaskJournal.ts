import { z } from 'zod';
import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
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
  /** Whose turn it is, and after which event the stream tells all of it again. */
  accountId: z.string().optional(),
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

const MOST_ENTRIES = 10;

/**
 * Keeps beside each code plugin of a project how far its turns have come, so that a later start hears the rest. A write
 * that fails is a warning, since the turn itself doesn't need it.
 */
export class AgentTaskJournal {
  /** What each file holds, or will hold soon. */
  private readonly entries = new Map<string, Entries>();
  private readonly written = new Map<string, Entries>();
  private readonly writes = new TaskChains();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  async load(scope: EditorScope): Promise<Entries> {
    const key = keyOf(scope);
    const known = this.entries.get(key);
    if (known) return known;
    const read = await this.readEntries(scope);
    const since = this.entries.get(key);
    // They stay in the file when a turn is added.
    if (!since && read.length > 0) this.entries.set(key, read);
    return since ?? read;
  }

  /** Resolves once the disk has it, or has refused it. */
  save(entry: AgentTaskJournalEntry): Promise<void> {
    // What couldn't be resumed is told by the latest turn alone.
    const others = this.without(entry, entry.requestIds[0]).filter(({ failureCode }) => !failureCode);
    return this.put(entry, [entry, ...others].slice(0, MOST_ENTRIES));
  }

  /** A turn is known by the request that began it. */
  clear(scope: Scope, startId: string): Promise<void> {
    return this.put(scope, this.without(scope, startId));
  }

  private without(scope: Scope, startId: string | undefined): Entries {
    return (this.entries.get(keyOf(scope)) ?? []).filter(({ requestIds }) => requestIds[0] !== startId);
  }

  private put(scope: Scope, entries: Entries): Promise<void> {
    const key = keyOf(scope);
    this.entries.set(key, entries);
    return this.writes.run(key, async () => {
      const latest = this.entries.get(key) ?? [];
      if (latest === this.written.get(key)) return;
      this.written.set(key, latest);
      await this.write(scope, latest).catch((error: unknown) => {
        console.warn('Could not write the Agent task journal.', error);
      });
    });
  }

  private async readEntries({ localProjectId, pluginType, legacyChannelId }: EditorScope): Promise<Entries> {
    const root = await this.projectRoot(localProjectId);
    if (!root) return [];
    const path = journalPath(root, pluginType);
    if (await this.fs.exists(path)) {
      const file = await this.read(path, JournalFile, 'Agent task journal');
      if (!file) return [];
      const { others, ...latest } = file;
      return [latest, ...others];
    }
    if (!legacyChannelId) return [];
    const legacyPath = joinStorePath(projectPaths.workChannelFolder(root, legacyChannelId), FILE_NAME);
    if (!(await this.fs.exists(legacyPath))) return [];
    const legacy = await this.read(legacyPath, LegacyEntry, 'legacy Agent task journal');
    if (!legacy) return [];
    const { workChannelId: _, ...record } = legacy;
    return [{ ...record, pluginType }];
  }

  private async write({ localProjectId, pluginType }: Scope, [latest, ...others]: Entries): Promise<void> {
    const root = await this.projectRoot(localProjectId);
    if (!root) return;
    const path = journalPath(root, pluginType);
    const file = latest && { ...latest, ...(others.length > 0 && { others }) };
    if (file) await replaceFile(this.fs, path, JSON.stringify(file, null, 2));
    else if (await this.fs.exists(path)) await this.fs.delete(path);
  }

  private async read<T>(path: string, schema: z.ZodType<T>, name: string): Promise<T | null> {
    try {
      return schema.parse(JSON.parse(await this.fs.readTextFile(path)));
    } catch (error) {
      console.warn(`Unreadable ${name} at ${path}.`, error);
      return null;
    }
  }

  private async projectRoot(localProjectId: string): Promise<string | null> {
    const project = await this.projects.getById(ProjectId.parse(localProjectId));
    return project && localRoot(project);
  }
}

const keyOf = ({ localProjectId, pluginType }: Scope) => `${localProjectId}:${pluginType}`;
const journalPath = (root: string, pluginType: string) =>
  joinStorePath(projectPaths.plugin(root, pluginType), FILE_NAME);
