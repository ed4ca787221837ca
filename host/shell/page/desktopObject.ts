import { ALLOWED_EVENT_CHANNELS } from '../../../shared/bridge/channels';
import { BRIDGE_CALL_EVENT, BRIDGE_PORT_EVENT, type PageCall } from './bridgePort';

interface Subscription {
  channel: string;
  listener(payload: unknown): void;
}

/** Defines `quorvelDesktop`: the page's only road to the host. */
export function installDesktopObject(): void {
  const { port1: port, port2: innerEnd } = new MessageChannel();
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const subscriptions = new Set<Subscription>();
  let lastId = 0;

  const call = (member: PageCall[1], args: unknown[]) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      const detail: PageCall = [id, member, args];
      if (!dispatchEvent(new CustomEvent(BRIDGE_CALL_EVENT, { detail, cancelable: true }))) return;
      waiting.delete(id);
      reject(new Error('These values can not be sent to the host.'));
    });

  port.onmessage = ({ data: [first, second, third] }: MessageEvent<[number, boolean, unknown] | [string, unknown]>) => {
    if (typeof first === 'number') {
      const settle = waiting.get(first);
      waiting.delete(first);
      if (second) settle?.resolve(third);
      else settle?.reject(new Error(String(third)));
      return;
    }
    for (const { channel, listener } of [...subscriptions]) {
      if (channel !== first) continue;
      try {
        listener(second);
      } catch (error) {
        reportError(error);
      }
    }
  };

  const quorvelDesktop = Object.freeze({
    importDroppedFiles: (files: Iterable<File>, directory: string, root: string) =>
      call('importDroppedFiles', [Array.from(files), directory, root]),
    registerUpload: (file: File) => call('registerUpload', [file]),
    isDesktopShell: true,
    getCapabilities: () => call('getCapabilities', []),
    invoke: (channel: string, args?: unknown) => call('invoke', [channel, args]),
    on: (channel: string, listener: (payload: unknown) => void) => {
      if (!ALLOWED_EVENT_CHANNELS.includes(channel)) throw new Error(`Blocked event channel: ${channel}`);
      const subscription = { channel, listener };
      subscriptions.add(subscription);
      return () => void subscriptions.delete(subscription);
    },
  });
  Object.defineProperty(globalThis, 'quorvelDesktop', { value: quorvelDesktop, enumerable: true });
  dispatchEvent(new MessageEvent(BRIDGE_PORT_EVENT, { ports: [innerEnd] }));
}
