import { createStore } from 'zustand';
import type { HistoryReading } from '../../../plugins/history/historyReading';
import { parseThreeDMessageId } from '../../../plugins/threeD/modelFiles';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { GenerationContext } from '../../../projects/model/generationContext';
import {
  type HistoryServices,
  type KnownModels,
  type ModelContents,
  readThreeDHistory,
} from '../model/readThreeDHistory';

interface ThreeDHistoryState extends KnownModels {
  isReading: boolean;
  /** Why the last reading failed; null after one that didn't. */
  failure: unknown;
}

/** Adds a result to what the server lists of its message; undefined while it doesn't list that. */
type AddTold = (listed: ThreeDHistoryContent | undefined) => ThreeDHistoryContent;

const MOST_KNOWN = 8;
/** A cache of the histories that were read last. Older ones are dropped, and read again when their plugin is opened. */
const lastRead = new Set<ThreeDHistory>();

/** What the server and the project know of a plugin's models, as it was read last. */
export class ThreeDHistory {
  readonly state = createStore<ThreeDHistoryState>(() => ({
    entries: [],
    contents: new Map(),
    isReading: false,
    failure: null,
  }));
  private readings = 0;
  /** What is known of new results until the server lists them. */
  private told: { messageId: number; addTo: AddTold }[] = [];

  constructor(private readonly services: HistoryServices) {}

  /** Only the latest reading counts: earlier ones that still run are stale. */
  async read(context: GenerationContext, reading: Pick<HistoryReading, 'since' | 'isDoubted'> = {}): Promise<void> {
    lastRead.delete(this);
    lastRead.add(this);
    const [oldest] = lastRead;
    if (lastRead.size > MOST_KNOWN && oldest) {
      lastRead.delete(oldest);
      oldest.state.setState({ entries: [], contents: new Map() });
    }
    this.readings += 1;
    const number = this.readings;
    this.state.setState({ isReading: true });
    const { failure, entries, contents } = await readThreeDHistory(this.services, context, reading);
    const known = { entries, contents: this.withTold(contents) };
    if (failure !== null) console.warn('Could not refresh the 3D history.', failure);
    if (number !== this.readings) return;
    // A failed reading has only the folder's history, which replaces nothing that the server has listed before.
    const isBetter = failure === null || this.state.getState().entries.length === 0;
    this.state.setState({ ...(isBetter && known), failure, isReading: false });
  }

  /** Shows at once what the server has told of a result. Its list may be late, and nobody is to pay twice for it. */
  tell(messageId: number, addTo: AddTold): void {
    this.told.push({ messageId, addTo });
    this.state.setState(({ contents }) => ({ contents: this.withTold(contents) }));
  }

  private withTold(listed: ModelContents): ModelContents {
    const contents = new Map(listed);
    for (const { messageId, addTo } of this.told) contents.set(messageId, addTo(contents.get(messageId)));
    return contents;
  }

  /** Forgets deleted entries. A reading that is on its way is stale: it still has them. */
  forget(entryIds: readonly string[]): void {
    this.readings += 1;
    const messages = new Set(entryIds.map(parseThreeDMessageId));
    this.told = this.told.filter(({ messageId }) => !messages.has(messageId));
    this.state.setState(({ entries, contents }) => ({
      isReading: false,
      entries: entries.filter(({ id }) => !entryIds.includes(id)),
      contents: new Map([...contents].filter(([id]) => !messages.has(id))),
    }));
  }
}
