// The typed way for tests to steer a running service, in this process or another one, and to play the person who
// sits in front of the system browser.
import { setTimeout as wait } from 'node:timers/promises';
import type { z } from 'zod';
import type { PlannedTurn } from './agents/steering';
import type { GenerationPlan } from './generation/generationPlan';
import type { PlannedAnswer } from './plannedAnswers';
import type { Account, Notice, Seed, ServiceLocale } from './records';
import type { LoggedRequest } from './requestLog';
import type { Mail } from './state';
import type { OpenStream, StreamEvent, StreamName } from './streams';

const POLL_MS = 20;

interface Fixture {
  accounts: Account[];
  notices: Notice[];
  locales: ServiceLocale[];
  mails: Mail[];
}

export class ControlClient {
  constructor(private readonly url: string) {}

  /** Everything that the service knows now. */
  fixture(): Promise<Fixture> {
    return this.send('GET', '/__fixture');
  }

  /** Back to the believable data, changed by the seed; everybody is signed out. */
  async reset(seed: Seed = {}): Promise<void> {
    await this.send('POST', '/__fixture', seed);
  }

  /** Changes the data in place. */
  async change(seed: Seed): Promise<void> {
    await this.send('PATCH', '/__fixture', seed);
  }

  /** Ends the sessions of one account, or all. */
  async expire(email?: string): Promise<void> {
    await this.send('POST', '/__expire', { email });
  }

  /** The access cookies are no longer good: the next request of each session renews it, if the service's manner allows. */
  async endAccess(): Promise<void> {
    await this.send('POST', '/__expire', { access: true });
  }

  /** Plans the answer of the next matching request. */
  async answer(planned: z.input<typeof PlannedAnswer>): Promise<void> {
    await this.send('POST', '/__answers', planned);
  }

  async clearAnswers(): Promise<void> {
    await this.send('DELETE', '/__answers');
  }

  /** Lets held requests, turns and generations go on. */
  async release(): Promise<void> {
    await this.send('POST', '/__release');
  }

  /** The logged requests, in order; with a path, or a method and a path ("POST /auth/login"), only those. */
  async requests(wanted?: string): Promise<LoggedRequest[]> {
    const all = await this.send<LoggedRequest[]>('GET', '/__requests');
    return all.filter(({ method, path }) => !wanted || path === wanted || `${method} ${path}` === wanted);
  }

  /** Waits until at least that many matching requests have come in, and answers them. */
  waitForRequests(wanted: string, count = 1): Promise<LoggedRequest[]> {
    return this.poll(`${count} × ${wanted}`, () => this.requests(wanted), count);
  }

  async clearRequests(): Promise<void> {
    await this.send('DELETE', '/__requests');
  }

  streams(): Promise<OpenStream[]> {
    return this.send('GET', '/__streams');
  }

  /** Waits until a client reads this stream. */
  async waitForStream(name: StreamName): Promise<OpenStream> {
    const open = async () => (await this.streams()).filter((stream) => stream.name === name);
    return (await this.poll(`a client on the stream ${name}`, open, 1))[0]!;
  }

  /** Answers how many clients got the event. */
  async sendEvent(stream: StreamName, event: StreamEvent): Promise<number> {
    return (await this.send<{ receivers: number }>('POST', '/__send', { stream, ...event })).receivers;
  }

  /** Sends text on a stream as it is, in packets that are cut at these byte positions. */
  async write(stream: StreamName, text: string, cuts: number[] = []): Promise<void> {
    const bytes = Buffer.from(text);
    const edges = [0, ...cuts, bytes.length];
    const base64 = edges.slice(1).map((end, index) => bytes.subarray(edges[index], end).toString('base64'));
    await this.send('POST', '/__write', { stream, base64 });
  }

  /** Ends the open streams; broken ones without an ending. After `forget` no agent event can be sent again. */
  async dropStreams(options: { stream?: StreamName; broken?: boolean; forget?: boolean } = {}): Promise<void> {
    await this.send('POST', '/__drop', options);
  }

  /** Plans how an agent's next turn goes. */
  async planTurn(turn: PlannedTurn): Promise<void> {
    await this.send('POST', '/__turn', turn);
  }

  /** Plans how the next generation goes. One whose request has a planned answer never begins. */
  async planGeneration(plan: GenerationPlan): Promise<void> {
    await this.send('POST', '/__generation', plan);
  }

  /** 1: agents and generations take as long as real ones. 0: no time. */
  async setPace(pace: number): Promise<void> {
    await this.send('POST', '/__pace', { pace });
  }

  /** Signs in on the page that the application opened in the system browser; answers the last page's text. */
  async signInInBrowser(openedUrl: string, email?: string): Promise<string> {
    return this.finishPage(openedUrl, { ...(email && { as: email }) });
  }

  /**
   * Pays on the checkout page that the application opened, or cancels, or pays with a card that is declined when the
   * payment is confirmed; `amount` lies about the price.
   */
  async payInBrowser(
    openedUrl: string,
    { answer = 'pay', amount }: { answer?: 'pay' | 'cancel' | 'decline'; amount?: number } = {},
  ): Promise<string> {
    return this.finishPage(openedUrl, { answer, ...(amount !== undefined && { amount: String(amount) }) });
  }

  /** Buys credits on the service's own web site, as the account with this address, or the first one. */
  async buyOnWebSite(email?: string): Promise<void> {
    const as = email === undefined ? '' : `&as=${encodeURIComponent(email)}`;
    await fetch(`${this.url}/?auto=1${as}`, { method: 'POST' });
  }

  private async finishPage(openedUrl: string, query: Record<string, string>): Promise<string> {
    const page = new URL(openedUrl);
    for (const [name, value] of Object.entries({ auto: '1', ...query })) page.searchParams.set(name, value);
    return (await fetch(page)).text();
  }

  private async poll<T>(what: string, read: () => Promise<T[]>, count: number): Promise<T[]> {
    const deadline = Date.now() + 15_000;
    while (Date.now() < deadline) {
      const found = await read();
      if (found.length >= count) return found;
      await wait(POLL_MS);
    }
    throw new Error(`Waited in vain for ${what}.`);
  }

  private async send<T>(method: string, path: string, body?: unknown): Promise<T> {
    const reply = await fetch(this.url + path, { method, ...(body !== undefined && { body: JSON.stringify(body) }) });
    if (!reply.ok) throw new Error(`${method} ${path}: ${reply.status} ${await reply.text()}`);
    return (await reply.json()) as T;
  }
}
