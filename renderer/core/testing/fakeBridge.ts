import { onTestFinished } from 'vitest';
import type { BridgeEvents, QuorvelDesktopBridge } from '../../../shared/bridge';

export interface BridgeCall {
  channel: string;
  op: string;
  args: Record<string, unknown>;
}

/**
 * Puts a host behind the page until the test ends. `answer` gives the reply to each call, or throws what the host would;
 * operations that it doesn't know get undefined.
 */
export function installFakeBridge(answer: (call: BridgeCall) => unknown = () => undefined) {
  const calls: BridgeCall[] = [];
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const listenersOf = (channel: string) => {
    const known = listeners.get(channel) ?? new Set();
    listeners.set(channel, known);
    return known;
  };

  window.quorvelDesktop = {
    isDesktopShell: true,
    async invoke(channel: string, request?: unknown) {
      const { op = '', args = {} } = (request ?? {}) as Partial<BridgeCall>;
      const call = { channel, op, args };
      calls.push(call);
      return answer(call);
    },
    on(channel, listener) {
      const own = (payload: unknown) => listener(payload);
      listenersOf(channel).add(own);
      return () => listenersOf(channel).delete(own);
    },
    getCapabilities: async () => ({ bridgeVersion: 1, appVersion: '0.0.0', capabilities: [] }),
    registerUpload: async () => null,
    importDroppedFiles: async () => [],
  } as QuorvelDesktopBridge;
  onTestFinished(() => {
    delete window.quorvelDesktop;
  });

  return {
    calls,
    /** The arguments of every call of one operation. */
    argsOf: (op: string) => calls.filter((call) => call.op === op).map((call) => call.args),
    emit<C extends keyof BridgeEvents>(channel: C, event: BridgeEvents[C]) {
      for (const listener of [...listenersOf(channel)]) listener(event);
    },
    listenerCount: (channel: keyof BridgeEvents) => listenersOf(channel).size,
  };
}
