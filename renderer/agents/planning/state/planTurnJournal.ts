import { z } from 'zod';
import { serviceNow } from '../../../core/api/serviceClock';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { presentAccountId } from '../../../core/sessionStore';
import { AtomicJsonStore } from '../../../projects/model/files/atomicJsonStore';
import { userDataPath } from '../../../projects/model/files/userDataFiles';
import { ChatContext, chatScopeKey } from '../../sessions/chatSession';

const OpenTurn = z.object({
  accountId: z.string().nullable(),
  context: ChatContext,
  channelName: z.string(),
  /** By the clock of the service. */
  sentAt: z.number(),
  /** False as long as no request has gone out. */
  hasLeft: z.boolean().optional(),
  /** Versions of documents that needn't be saved (again); without them, those from before the turn. */
  knownVersions: z.array(z.string()).optional(),
});
type OpenTurn = z.infer<typeof OpenTurn>;
const OpenTurnsFile = z.object({ schemaVersion: z.literal(1), turns: z.array(OpenTurn) });

/** After so long nobody waits for an answer any more. */
const LONGEST_WAIT_MS = 24 * 60 * 60_000;

const keyOf = ({ accountId, context }: Pick<OpenTurn, 'accountId' | 'context'>) =>
  JSON.stringify([presentAccountId(accountId), chatScopeKey(context)]);

/**
 * Remembers, over restarts too, the conversations in which something was said whose answer the project doesn't have yet.
 * The next start goes on with them without anybody opening them.
 */
export class PlanTurnJournal {
  private readonly files: AtomicJsonStore;
  /** As the file had them; null until it could be read. */
  private kept: Promise<readonly OpenTurn[]> | null = null;
  /** What has been noted since, by conversation: undefined once it is over. */
  private readonly notes = new Map<string, OpenTurn | undefined>();

  constructor(private readonly fs: ScopedFileSystem) {
    this.files = new AtomicJsonStore(fs);
  }

  async list(accountId: string | null): Promise<OpenTurn[]> {
    const since = serviceNow() - LONGEST_WAIT_MS;
    return (await this.read()).filter((turn) => presentAccountId(turn.accountId) === accountId && turn.sentAt > since);
  }

  async find(accountId: string | null, context: ChatContext): Promise<OpenTurn | undefined> {
    const key = keyOf({ accountId, context });
    // What this run has noted is known without the disk.
    return this.notes.has(key) ? this.notes.get(key) : (await this.read()).find((turn) => keyOf(turn) === key);
  }

  add(turn: OpenTurn): Promise<void> {
    return this.note(keyOf(turn), (before) => ({ knownVersions: before?.knownVersions, ...turn }));
  }

  /** For a turn that was begun elsewhere; one that is known stays as it is. */
  resume(turn: OpenTurn): Promise<void> {
    return this.note(keyOf(turn), (known = turn) => known);
  }

  keepVersions(accountId: string | null, context: ChatContext, knownVersions: string[]): Promise<void> {
    return this.note(keyOf({ accountId, context }), (turn) => turn && { ...turn, knownVersions });
  }

  remove(accountId: string | null, context: ChatContext): Promise<void> {
    return this.note(keyOf({ accountId, context }), () => undefined);
  }

  /** Fails while the file can't be reached: nobody may take what it holds for over. */
  private async read(): Promise<readonly OpenTurn[]> {
    this.kept ??= this.load();
    const kept = await this.kept;
    return [
      ...kept.filter((turn) => !this.notes.has(keyOf(turn))),
      ...[...this.notes.values()].flatMap((turn) => turn ?? []),
    ];
  }

  private async load(): Promise<readonly OpenTurn[]> {
    try {
      return (await this.files.load(await this.path(), OpenTurnsFile))?.turns ?? [];
    } catch (error) {
      this.kept = null;
      throw error;
    }
  }

  /**
   * A journal that can't be read or written now is no reason to say nothing: the conversation itself knows as much once it is
   * open. The note goes into the file with the next one.
   */
  private async note(key: string, change: (known?: OpenTurn) => OpenTurn | undefined): Promise<void> {
    const before = await this.read().catch(() => null);
    const known = this.notes.has(key) ? this.notes.get(key) : before?.find((turn) => keyOf(turn) === key);
    const turn = change(known);
    this.notes.set(key, turn);
    if (before && turn === known) return;
    try {
      await this.files.save(await this.path(), { schemaVersion: 1, turns: await this.read() });
    } catch (error) {
      console.warn('Could not write down which planning turns are open.', error);
    }
  }

  private path(): Promise<string> {
    return userDataPath(this.fs, 'quorvel.planning-turns.json');
  }
}
