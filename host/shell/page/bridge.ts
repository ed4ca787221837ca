// The bridge's inner end: holds the road to the host and the file objects that have a path, and lets through only
// what `quorvelDesktop` offers. The page holds the other end of a port, and nothing else.
import {
  ALLOWED_CHANNELS,
  BRIDGE_CHANNELS,
  DESKTOP_CAPABILITIES_CHANNEL,
  IMPORT_DROPPED_FILES_CHANNEL,
} from '../../../shared/bridge/channels';
import { errorMessage } from '../../../shared/errorMessage';
import { decodeMessage, encodeMessage } from '../bridgeCodec';
import { type BridgeEnd, FILE_PATH_CHANNEL, MAX_MESSAGE_BYTES, SETTLE_CHANNEL, type WorldMessage } from '../pageWorlds';
import { BRIDGE_CALL_EVENT, BRIDGE_PORT_EVENT, type PageCall } from './bridgePort';
import { HostRoad } from './hostRoad';

type Settle = { resolve(value: unknown): void; reject(error: Error): void };

export function openBridge(tellHost: (message: WorldMessage) => void): void {
  const waiting = new Map<number, Settle>();
  const files = new Map<number, File>();
  let lastId = 0;
  let pagePort: MessagePort | undefined;

  const request = (channel: string, payload?: unknown) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      const bytes = encodeMessage([id, channel, payload]);
      if (bytes.length > MAX_MESSAGE_BYTES) throw new Error('This is too much to be sent at once.');
      waiting.set(id, { resolve, reject });
      road.send(id, bytes);
    });

  const receive = (bytes: Uint8Array) => {
    const message = decodeMessage(bytes);
    const [id, succeeded, value] = message;
    if (typeof id !== 'number') {
      if (id === SETTLE_CHANNEL) {
        // An application that is ended from outside never tells its page: what is half sent would be lost.
        dispatchEvent(new Event('beforeunload'));
        void road.leave(request(SETTLE_CHANNEL));
      } else pagePort?.postMessage(message);
      return;
    }
    road.heard(id);
    const settle = waiting.get(id);
    waiting.delete(id);
    if (succeeded) settle?.resolve(value);
    else settle?.reject(new Error(String(value)));
  };

  const road = new HostRoad(tellHost, receive);

  /** Empty for a file that a script made. */
  const pathOf = async (file: File) => {
    const id = ++lastId;
    files.set(id, file);
    return (await request(FILE_PATH_CHANNEL, id)) as string;
  };

  const members: Record<PageCall[1], (...args: never[]) => Promise<unknown>> = {
    invoke: async (channel: string, args: unknown) => {
      if (!ALLOWED_CHANNELS.includes(channel)) throw new Error(`Blocked IPC channel: ${channel}`);
      return request(channel, args);
    },
    getCapabilities: () => request(DESKTOP_CAPABILITIES_CHANNEL),
    importDroppedFiles: async (dropped: File[], directory: string, root: string) =>
      request(IMPORT_DROPPED_FILES_CHANNEL, { sources: await Promise.all(dropped.map(pathOf)), directory, root }),
    registerUpload: async (file: File) => {
      const path = await pathOf(file);
      return path === '' ? null : request(BRIDGE_CHANNELS.api, { op: 'registerUpload', args: { path } });
    },
  };

  addEventListener(
    BRIDGE_PORT_EVENT,
    (event) => {
      event.stopImmediatePropagation();
      pagePort = (event as MessageEvent).ports[0];
    },
    { once: true },
  );
  addEventListener(BRIDGE_CALL_EVENT, async (event) => {
    event.stopImmediatePropagation();
    // Empty when it holds something that can't be copied, such as a function.
    const { detail } = event as CustomEvent<PageCall | null>;
    if (!detail) return;
    event.preventDefault();
    const [id, member, args] = detail;
    try {
      pagePort?.postMessage([id, true, await members[member](...(args as never[]))]);
    } catch (error) {
      pagePort?.postMessage([id, false, errorMessage(error)]);
    }
  });

  const end: BridgeEnd = {
    connect: (address) => road.connect(address),
    receive: (base64) => receive(fromBase64(base64)),
    resume: (lastId) => road.resume(lastId),
    takeFile: (id) => {
      const file = files.get(id);
      files.delete(id);
      return file;
    },
  };
  Object.assign(globalThis, { bridgeEnd: end });
  tellHost({ kind: 'hello' });
}

const fromBase64 = (base64: string) => Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
