import { errorMessage } from '../../shared/errorMessage';
import { networkError } from '../shell/networkErrors';

/**
 * The idle timeout. A slow connection still sends something; one that died in the computer's sleep stays silent for
 * ever.
 */
const SILENCE_MS = 30_000;

/** No connection, or a lost one: worth a retry. */
export class ConnectionLost extends Error {
  constructor(cause: unknown) {
    super(errorMessage(cause), { cause });
  }
}

/** The contents of the file at an address, as they arrive. */
export async function requestFile(address: URL, signal: AbortSignal): Promise<AsyncIterable<Uint8Array>> {
  const silence = new AbortController();
  /** Awaits the next reply or chunk, or the idle timeout. */
  const next = async <Said>(said: Promise<Said>): Promise<Said> => {
    const timer = setTimeout(() => silence.abort(new Error('net::ERR_TIMED_OUT')), SILENCE_MS);
    try {
      return await said;
    } catch (error) {
      signal.throwIfAborted();
      const failure = networkError(error);
      // Not worth a retry: the certificate would be the same.
      throw errorMessage(failure).startsWith('net::ERR_CERT_') ? failure : new ConnectionLost(failure);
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
  // A captive portal answers with its sign-in page.
  if (/^text\/html\b/i.test(response.headers.get('content-type') ?? '') && !/\.html?$/i.test(address.pathname)) {
    await response.body.cancel();
    throw new Error('The server has sent a page in place of the file.');
  }
  const reader = response.body.getReader();
  return (async function* () {
    let isEmpty = true;
    for (let part = await next(reader.read()); !part.done; part = await next(reader.read())) {
      isEmpty &&= part.value.length === 0;
      yield part.value;
    }
    if (isEmpty) throw new Error('The server has sent an empty file.');
  })();
}
