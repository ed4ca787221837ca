import { networkError } from '../shell/networkErrors';

/** Slow connections say something all the time. After the computer's sleep a dead one seems to be there, for ever silent. */
const SILENCE_MS = 30_000;

/** There was no connection, or it broke off: another one may bring the file. */
export class ConnectionLost extends Error {
  constructor(cause: unknown) {
    super('Could not reach the server. Check your connection.', { cause });
  }
}

/** The contents of the file at an address, as they arrive. */
export async function requestFile(address: URL, signal: AbortSignal): Promise<AsyncIterable<Uint8Array>> {
  const silence = new AbortController();
  /** What the connection says next. */
  const next = async <Said>(said: Promise<Said>): Promise<Said> => {
    const timer = setTimeout(() => silence.abort(new Error('net::ERR_TIMED_OUT')), SILENCE_MS);
    try {
      return await said;
    } catch (error) {
      signal.throwIfAborted();
      throw new ConnectionLost(networkError(error));
    } finally {
      clearTimeout(timer);
    }
  };
  const { send } = await import('../shell/httpClient');
  const response = await next(send(address, { signal: AbortSignal.any([signal, silence.signal]) }));
  if (!response.ok || !response.body) {
    await response.body?.cancel();
    throw new Error(`Download failed (${response.status}): ${address.href}`);
  }
  const reader = response.body.getReader();
  return (async function* () {
    for (let part = await next(reader.read()); !part.done; part = await next(reader.read())) yield part.value;
  })();
}
