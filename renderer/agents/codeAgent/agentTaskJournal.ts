import { z } from 'zod';
import { ProjectId } from '../../core/ids';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { joinStorePath } from '../../projects/model/files/paths';
import { projectPaths } from '../../projects/model/files/projectPaths';
import { replaceFile } from '../../projects/model/files/replaceFile';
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
});
const AgentTaskJournalEntry = TaskRecord.extend({ pluginType: z.string() });
export type AgentTaskJournalEntry = z.infer<typeof AgentTaskJournalEntry>;
/** Of the time when a work channel stood in the plugin's place. */
const LegacyEntry = TaskRecord.extend({ workChannelId: z.string() });

type Scope = Pick<EditorScope, 'localProjectId' | 'pluginType'>;
type TurnScope = Scope & Pick<AgentTaskJournalEntry, 'sessionId'>;

/**
 * Keeps beside each code plugin of a project how far its last turn has come, so that a later visit hears the rest. Writes
 * go on in the background, the latest state first; one that fails is a warning, since the turn itself doesn't need it.
 */
export class AgentTaskJournal {
  /** What each file holds, or will hold soon; null for none. */
  private readonly entries = new Map<string, AgentTaskJournalEntry | null>();
  private readonly writing = new Set<string>();

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly projects: Pick<ProjectRepository, 'getById'>,
  ) {}

  async load({ localProjectId, pluginType, legacyChannelId }: EditorScope): Promise<AgentTaskJournalEntry | null> {
    const known = this.entries.get(keyOf({ localProjectId, pluginType }));
    if (known !== undefined) return known;
    const root = await this.projectRoot(localProjectId);
    if (!root) return null;
    const path = journalPath(root, pluginType);
    if (await this.fs.exists(path)) return this.read(path, AgentTaskJournalEntry, 'Agent task journal');
    if (!legacyChannelId) return null;
    const legacyPath = joinStorePath(projectPaths.workChannelFolder(root, legacyChannelId), FILE_NAME);
    if (!(await this.fs.exists(legacyPath))) return null;
    const legacy = await this.read(legacyPath, LegacyEntry, 'legacy Agent task journal');
    if (!legacy) return null;
    const { workChannelId: _, ...record } = legacy;
    return { ...record, pluginType };
  }

  save(entry: AgentTaskJournalEntry): void {
    this.put(entry, entry);
  }

  /** Only what stands there of this session: another one may have begun a turn since. */
  clear(scope: TurnScope): void {
    const { sessionId = scope.sessionId } = this.entries.get(keyOf(scope)) ?? {};
    if (sessionId === scope.sessionId) this.put(scope, null);
  }

  private put(scope: Scope, entry: AgentTaskJournalEntry | null): void {
    const key = keyOf(scope);
    this.entries.set(key, entry);
    if (!this.writing.has(key)) void this.writeLatest(scope);
  }

  private async writeLatest(scope: Scope): Promise<void> {
    const key = keyOf(scope);
    this.writing.add(key);
    for (let written: AgentTaskJournalEntry | null | undefined; written !== this.entries.get(key); ) {
      written = this.entries.get(key) ?? null;
      await this.write(scope, written).catch((error: unknown) => {
        console.warn('Could not write the Agent task journal.', error);
      });
    }
    this.writing.delete(key);
  }

  private async write({ localProjectId, pluginType }: Scope, entry: AgentTaskJournalEntry | null): Promise<void> {
    const root = await this.projectRoot(localProjectId);
    if (!root) return;
    const path = journalPath(root, pluginType);
    if (entry) await replaceFile(this.fs, path, JSON.stringify(entry, null, 2));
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
