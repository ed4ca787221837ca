import { createStore } from 'zustand';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import { parseThreeDMessageId } from '../../../plugins/threeD/modelFiles';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import { type HistoryServices, type KnownModels, readThreeDHistory } from '../model/readThreeDHistory';

interface ThreeDHistoryState extends KnownModels {
  isReading: boolean;
  /** Before the first reading has ended nobody knows that there are none. */
  isRead: boolean;
  /** Why the last reading failed; null after one that didn't. */
  failure: unknown;
}

const MOST_KNOWN = 8;
/**
 * The histories that were read last. Others drop what can be read again, which would fill the memory project after
 * project.
 */
const lastRead = new Set<ThreeDHistory>();

/** What the server and the project know of a plugin's models, as it was read last. */
export class ThreeDHistory {
  readonly state = createStore<ThreeDHistoryState>(() => ({
    entries: [],
    contents: new Map(),
    isReading: false,
    isRead: false,
    failure: null,
  }));
  private readings = 0;
  /** What is known of new models until the server lists them, by their messages. */
  private readonly told = new Map<number, ThreeDHistoryContent>();

  constructor(private readonly services: HistoryServices) {}

  /** Only the latest reading counts: earlier ones that still run are stale. */
  async read(context: GenerationContext, reading: Pick<HistoryReading, 'since' | 'isDoubted'> = {}): Promise<void> {
    lastRead.delete(this);
    lastRead.add(this);
    const [oldest] = lastRead;
    if (lastRead.size > MOST_KNOWN && oldest) {
      lastRead.delete(oldest);
      oldest.state.setState({ entries: [], contents: new Map(), isRead: false });
    }
    this.readings += 1;
    const number = this.readings;
    this.state.setState({ isReading: true });
    const { failure, entries, contents } = await readThreeDHistory(this.services, context, reading);
    const known = { entries, contents: new Map([...this.told, ...contents]) };
    if (failure !== null) console.warn('Could not refresh the 3D history.', failure);
    if (number !== this.readings) return;
    // What the server has told before is better than what the folder holds, and that is better than nothing.
    const isBetter = failure === null || this.state.getState().entries.length === 0;
    this.state.setState({ ...(isBetter && known), failure, isReading: false, isRead: true });
  }

  tell(messageId: number, content: ThreeDHistoryContent): void {
    this.told.set(messageId, content);
    this.state.setState(({ contents }) => ({ contents: new Map([...this.told, ...contents]) }));
  }

  /** Forgets deleted entries. A reading that is on its way is stale: it still has them. */
  forget(entryIds: readonly string[]): void {
    this.readings += 1;
    const messages = new Set(entryIds.map(parseThreeDMessageId));
    for (const id of messages) if (id !== null) this.told.delete(id);
    this.state.setState(({ entries, contents }) => ({
      isReading: false,
      entries: entries.filter(({ id }) => !entryIds.includes(id)),
      contents: new Map([...contents].filter(([id]) => !messages.has(id))),
    }));
  }
}
