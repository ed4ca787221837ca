import { Response } from 'undici';
import type { SessionFetchOptions } from '../../shell/shell';

interface TestStream {
  url: string;
  language: string | null;
  lastEventId: string | null;
  aborted: () => boolean;
  write(bytes: string | Uint8Array): void;
  end(): void;
}

/** The service's side of an event stream for tests, without a network. */
export class TestStreams {
  /** The API's base address; null while there is none. */
  baseUrl: string | null = 'http://api.test/v1';
  /** The status of the next replies. */
  status = 200;
  /** Every connection so far; the last one is the newest. */
  readonly connections: TestStream[] = [];

  readonly getBaseUrl = (): string | null => this.baseUrl;

  get newest(): TestStream {
    const newest = this.connections.at(-1);
    if (!newest) throw new Error('Nobody has connected yet.');
    return newest;
  }

  readonly session = {
    fetch: async (url: string, { headers: sent, signal }: SessionFetchOptions): Promise<Response> => {
      const headers = new Headers([...sent]);
      let controller!: ReadableStreamDefaultController<Uint8Array>;
      const body = new ReadableStream<Uint8Array>({
        start: (opened) => {
          controller = opened;
        },
      });
      signal.addEventListener('abort', () => controller.error(signal.reason));
      this.connections.push({
        url,
        language: headers.get('accept-language'),
        lastEventId: headers.get('last-event-id'),
        aborted: () => signal.aborted,
        write: (bytes) => controller.enqueue(typeof bytes === 'string' ? Buffer.from(bytes) : bytes),
        end: () => controller.close(),
      });
      return new Response(body, { status: this.status });
    },
  };
}
