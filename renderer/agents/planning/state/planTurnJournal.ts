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
  private turns: Promise<readonly OpenTurn[]> | null = null;

  constructor(private readonly fs: ScopedFileSystem) {
    this.files = new AtomicJsonStore(fs);
  }

  async list(accountId: string | null): Promise<OpenTurn[]> {
    const since = serviceNow() - LONGEST_WAIT_MS;
    return (await this.read()).filter((turn) => presentAccountId(turn.accountId) === accountId && turn.sentAt > since);
  }

  async find(accountId: string | null, context: ChatContext): Promise<OpenTurn | undefined> {
    const key = keyOf({ accountId, context });
    return (await this.list(accountId)).find((turn) => keyOf(turn) === key);
  }

  add(turn: OpenTurn): Promise<void> {
    return this.change(turn, [turn]);
  }

  remove(accountId: string | null, context: ChatContext): Promise<void> {
    return this.change({ accountId, context }, []);
  }

  private read(): Promise<readonly OpenTurn[]> {
    this.turns ??= this.path()
      .then((path) => this.files.load(path, OpenTurnsFile))
      .then((file) => file?.turns ?? [])
      .catch(() => []);
    return this.turns;
  }

  /** A journal that can't be written is no reason to say nothing: the conversation itself knows as much once it is open. */
  private async change(of: Pick<OpenTurn, 'accountId' | 'context'>, own: readonly OpenTurn[]): Promise<void> {
    const before = this.read();
    this.turns = before.then((turns) => [...turns.filter((turn) => keyOf(turn) !== keyOf(of)), ...own]);
    try {
      const turns = await this.turns;
      if (turns.length > 0 || (await before).length > 0) {
        await this.files.save(await this.path(), { schemaVersion: 1, turns });
      }
    } catch (error) {
      console.warn('Could not write down which planning turns are open.', error);
    }
  }

  private path(): Promise<string> {
    return userDataPath(this.fs, 'quorvel.planning-turns.json');
  }
}
