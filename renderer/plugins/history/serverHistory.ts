import { replaceEqualDeep } from '@tanstack/react-query';
import type { ApiClient } from '../../core/api/apiClient';
import { serviceNow } from '../../core/api/serviceClock';
import { lookAgain } from '../../core/lookAgain';
import { isTerminalStreamStatus } from '../../core/pluginStreamEvent';
import { SessionStore } from '../../core/sessionStore';
import { SessionSnapshot } from '../../projects/link/sessionSnapshot';
import { ProjectRemoteAccessError } from '../../projects/model/remoteAccess';
import { historyBindingsStore } from '../historyBindingsStore';
import type { HistoryReading } from './historyReading';

export interface ServerMessage {
  id: string | number;
  status: string;
  createdAt: string;
}

export interface HistoryPage<Message, Cursor> {
  messages: readonly Message[];
  nextCursor?: Cursor | null;
  hasNext?: boolean | null;
}

interface HistorySource<Message, Cursor> {
  api: ApiClient;
  /** Absent for a history of several. */
  workChannelId?: number;
  /** The newest messages, or those below the place where another page ended. `missing`: as many would be of use. */
  readPage(cursor: Cursor | undefined, missing: number): Promise<HistoryPage<Message, Cursor>>;
  /** Grows whenever the server reports that something has changed. */
  version(): number;
  /** Called when changes were found that nobody had reported, or that were reported before the server listed them. */
  onSurprise(): void;
}

/** Read without a gap, from the newest message down. */
interface Known<Message extends ServerMessage, Cursor> {
  messages: Map<Message['id'], Message>;
  /** Where it goes on below them; undefined before the first page, null at the end. */
  next: Cursor | null | undefined;
  usedCursors: Set<Cursor>;
  version: string;
  /** What the server had reported when it was asked for its newest messages. */
  revision: number;
  begunAt: number;
  /** Serves all who wait. */
  reading: Promise<void> | null;
}

const begin = <Message extends ServerMessage, Cursor>(): Known<Message, Cursor> => ({
  messages: new Map(),
  next: undefined,
  usedCursors: new Set(),
  version: '',
  revision: 0,
  begunAt: performance.now(),
  reading: null,
});

/** Of so many projects, those that were visited last, the histories stay in memory. */
export const MOST_PROJECTS = 4;

const SMALLEST_PAGE = 24;
/** What the service gives at most. */
const LARGEST_PAGE = 100;

export const pageSizeFor = (missing: number): number => Math.max(SMALLEST_PAGE, Math.min(missing, LARGEST_PAGE));

/** Work that is pending for longer counts as orphaned: else every reading would go down to it. */
const LONGEST_WORK_MS = 24 * 60 * 60_000;
const MOST_PAGES = 1000;

const isPending = ({ status, createdAt }: ServerMessage) =>
  !isTerminalStreamStatus(status) && serviceNow() - Date.parse(createdAt) < LONGEST_WORK_MS;

const find = <Message extends ServerMessage>(messages: ReadonlyMap<Message['id'], Message>, wanted: number) =>
  messages.get(wanted) ?? messages.get(String(wanted));

const deletedMessages = new WeakMap<ApiClient, Set<string>>();

/** Hides deleted messages from all histories, also when a stale page still lists them. */
export function noteDeletedMessages(api: ApiClient, ids: readonly number[]): void {
  deletedMessages.set(api, new Set([...(deletedMessages.get(api) ?? []), ...ids.map(String)]));
}

/**
 * A history that the server keeps, as far as it is known here. What is new costs the same however long the history is:
 * reading goes down to the first message that is known, and on to the oldest that was pending or has been reported since.
 */
export class ServerHistory<Message extends ServerMessage, Cursor> {
  private known: Known<Message, Cursor> = begin();
  /** A new reading, which replaces `known` once it is as long. */
  private renewed: Known<Message, Cursor> | null = null;
  private shown: readonly Message[] = [];
  private doubts = 0;
  /** Messages that were reported, as they were listed before. The list may follow later. */
  private late = new Map<number, Message | undefined>();

  constructor(private readonly source: HistorySource<Message, Cursor>) {}

  /** Whether there is nothing below what is known. */
  get isWhole(): boolean {
    return this.known.next === null;
  }

  /** What is known without asking. */
  get soFar(): readonly Message[] {
    const deleted = deletedMessages.get(this.source.api);
    const messages = [...this.known.messages.values()].filter(({ id }) => !deleted?.has(String(id)));
    const isSame = messages.length === this.shown.length && messages.every((message, at) => message === this.shown[at]);
    if (!isSame) this.shown = messages;
    return this.shown;
  }

  /** Newest first; the same list as before while nothing has changed. */
  async read(reading: HistoryReading = {}): Promise<readonly Message[]> {
    const { atLeast = Number.POSITIVE_INFINITY, since = 0, isDoubted = false, signal } = reading;
    if (isDoubted) this.doubts += 1;
    const session = new SessionSnapshot(SessionStore.getState);
    const goOn = () => {
      signal?.throwIfAborted();
      if (!session.isCurrent()) throw new ProjectRemoteAccessError();
    };
    if (this.known.begunAt < since) await this.renew(since, atLeast, goOn);
    await this.fill(this.known, atLeast, goOn);
    return this.soFar;
  }

  private version(): string {
    return `${this.source.version()} ${this.doubts}`;
  }

  private async renew(since: number, atLeast: number, goOn: () => void): Promise<void> {
    if (!this.renewed || this.renewed.begunAt < since) this.renewed = begin();
    const { renewed } = this;
    await this.fill(renewed, Math.max(atLeast, this.known.messages.size), goOn);
    if (this.renewed === renewed) this.renewed = null;
    if (renewed.begunAt <= this.known.begunAt) return;
    const before = this.soFar;
    const wasCurrent = this.known.version === this.version();
    this.known = renewed;
    if (this.soFar !== before && wasCurrent) this.source.onSurprise();
  }

  private async fill(known: Known<Message, Cursor>, atLeast: number, goOn: () => void): Promise<void> {
    while (known.version !== this.version() || (known.next !== null && known.messages.size < atLeast)) {
      goOn();
      known.reading ??= this.readOn(known, atLeast).finally(() => {
        known.reading = null;
      });
      await known.reading;
    }
  }

  private async readOn(known: Known<Message, Cursor>, atLeast: number): Promise<void> {
    const version = this.version();
    const { revision } = historyBindingsStore.getState();
    const news = known.version === version ? [] : this.newsSince(known.revision);
    const before = new Map(news.map((id) => [id, find(known.messages, id)]));
    if (known.next === undefined || known.version === version) await this.addPage(known, atLeast - known.messages.size);
    else await this.addNew(known);
    Object.assign(known, { version, revision });
    if (known === this.known && news.length > 0) this.follow(new Map([...this.late, ...before]));
  }

  /** What was reported so lately that the list may not have it. */
  private newsSince(earlier: number): number[] {
    const { workChannelId = null } = this.source;
    return [...historyBindingsStore.getState().messages].flatMap(([id, report]) => {
      const isOwn = workChannelId === null || workChannelId === report.workChannelId;
      return isOwn && report.revision > earlier && report.lateUntil > performance.now() ? id : [];
    });
  }

  /** Looks for what the list lacks of the messages that were reported. */
  private follow(late: ReadonlyMap<number, Message | undefined>): void {
    const isListed = ([id, before]: [number, Message | undefined]) => {
      const message = find(this.known.messages, id);
      return message !== undefined && message !== before && !isPending(message);
    };
    const stillLate = () => {
      const listed = new Set([...late].filter(isListed).map(([id]) => id));
      historyBindingsStore.getState().noteListed(listed, this.known.revision);
      return new Map([...late].filter(([id]) => !listed.has(id)));
    };
    const awaited = stillLate();
    this.late = awaited;
    if (awaited.size === 0) return;
    const session = new SessionSnapshot(SessionStore.getState);
    void lookAgain(async () => {
      // Whoever reads after further reports looks for these too.
      if (this.late !== awaited || !session.isCurrent()) return true;
      const before = this.soFar;
      this.doubts += 1;
      await this.fill(this.known, 0, () => {});
      if (this.soFar !== before) {
        this.source.onSurprise();
        // Screens needn't ask the server for what has just been read.
        this.known.version = this.version();
      }
      return stillLate().size === 0;
    }).then(() => {
      if (this.late === awaited) this.late = new Map();
    });
  }

  private async addNew(known: Known<Message, Cursor>): Promise<void> {
    const before = [...known.messages.values()];
    const { messages: reported } = historyBindingsStore.getState();
    const isOutdated = (message: Message) =>
      isPending(message) || (reported.get(Number(message.id))?.revision ?? 0) > known.revision;
    const deepest = Math.max(0, before.findLastIndex(isOutdated));
    const top = begin<Message, Cursor>();
    let reached = -1;
    while (top.next !== null && reached < deepest) {
      const page = await this.addPage(top, 0);
      const last = page.findLast(({ id }) => known.messages.has(id));
      if (last) reached = before.findIndex(({ id }) => id === last.id);
    }
    if (top.next === null) known.next = null;
    else for (const message of before.slice(reached + 1)) top.messages.set(message.id, message);
    known.messages = top.messages;
  }

  private async addPage(known: Known<Message, Cursor>, missing: number): Promise<readonly Message[]> {
    const { messages, nextCursor: next, hasNext } = await this.source.readPage(known.next ?? undefined, missing);
    for (const message of messages) {
      if (known.messages.has(message.id)) continue;
      // An unchanged message stays the same object, so that nothing derived from it is made again.
      known.messages.set(message.id, replaceEqualDeep(this.known.messages.get(message.id), message));
    }
    // A repeated cursor would be an endless loop.
    const isLast =
      hasNext === false || next == null || known.usedCursors.has(next) || known.usedCursors.size === MOST_PAGES;
    known.next = isLast ? null : next;
    if (next != null) known.usedCursors.add(next);
    return messages;
  }
}
