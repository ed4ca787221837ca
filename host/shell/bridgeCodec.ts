// The messages between a page and the host, as MessagePack. A request is [id, channel, payload], its answer
// [id, succeeded, result or message], an event [channel, payload].
import { decode, decodeMulti, ExtensionCodec, encode } from '@msgpack/msgpack';

const extensionCodec = new ExtensionCodec();
// Byte arrays arrive with a buffer of their own: readers may use `bytes.buffer`.
extensionCodec.register({
  type: 1,
  encode: (value) => {
    if (value instanceof Uint8Array) return value;
    if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return value instanceof ArrayBuffer ? new Uint8Array(value) : null;
  },
  decode: (bytes) => new Uint8Array(bytes),
});

/** A trailing `undefined` is left out, and so is a field that holds it. */
export function encodeMessage(message: unknown[]): Uint8Array<ArrayBuffer> {
  const present = message.at(-1) === undefined ? message.slice(0, -1) : message;
  return encode(present, { extensionCodec, ignoreUndefined: true, maxDepth: 1000 });
}

export const decodeMessage = (bytes: Uint8Array): unknown[] => decode(bytes, { extensionCodec }) as unknown[];

interface RequestMessage {
  id: number;
  channel: string;
  /** Decodes on demand, so that a request can be refused before anything of its payload is read. */
  payload(): unknown;
}

/** null for bytes that are no request. */
export function readRequest(bytes: Uint8Array): RequestMessage | null {
  // The array's own header is one byte; its items can then be read one after another.
  const items = decodeMulti(bytes.subarray(1), { extensionCodec });
  let id: unknown;
  let channel: unknown;
  try {
    id = items.next().value;
    channel = items.next().value;
  } catch {
    return null;
  }
  if (typeof id !== 'number' || typeof channel !== 'string') return null;
  let payload: { value: unknown } | undefined;
  return {
    id,
    channel,
    payload: () => {
      payload ??= { value: items.next().value };
      return payload.value;
    },
  };
}
