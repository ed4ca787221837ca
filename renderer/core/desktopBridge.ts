// The page's client of `quorvelDesktop`, the object through which it reaches the host.
import {
  type AppEnvironment,
  BRIDGE_CHANNELS,
  type BridgeEvents,
  type BridgeOps,
  type NoArgs,
  type Op,
  type QuorvelDesktopBridge,
} from '../../shared/bridge';
import { codeIn } from './diskFailure';

declare global {
  interface Window {
    /** Installed by the host before any script of the page runs; absent in a plain browser. */
    quorvelDesktop?: QuorvelDesktopBridge;
  }
}

type ArgsOf<O> = O extends Op<infer Args, unknown> ? Args : never;
type ResultOf<O> = O extends Op<unknown, infer Result> ? Result : never;

/** Whether the page runs inside the desktop shell. */
export function isDesktop(): boolean {
  return typeof window !== 'undefined' && window.quorvelDesktop?.isDesktopShell === true;
}

function desktopBridge(): QuorvelDesktopBridge {
  const bridge = typeof window === 'undefined' ? undefined : window.quorvelDesktop;
  if (!bridge) throw new Error('The desktop bridge is not available.');
  return bridge;
}

export function invokeDesktop(channel: typeof BRIDGE_CHANNELS.appEnvironment): Promise<AppEnvironment>;
export function invokeDesktop<C extends keyof BridgeOps, Name extends keyof BridgeOps[C]>(
  channel: C,
  request: { op: Name; args?: ArgsOf<BridgeOps[C][Name]> },
): Promise<ResultOf<BridgeOps[C][Name]>>;
export async function invokeDesktop(channel: string, request?: unknown): Promise<unknown> {
  try {
    return await desktopBridge().invoke(channel, request);
  } catch (error) {
    throw withCode(error);
  }
}

/** Only a message comes over the bridge: the code in it becomes the error's own again. */
function withCode(error: unknown): unknown {
  const code = error instanceof Error ? codeIn(error.message) : undefined;
  return code === undefined ? error : Object.assign(error as Error, { code });
}

/** One call for all operations of a channel; those without arguments are called with their name alone. */
function opCall<C extends keyof BridgeOps>(channel: C) {
  type Ops = BridgeOps[C];
  return <Name extends keyof Ops>(
    op: Name,
    ...[args]: ArgsOf<Ops[Name]> extends NoArgs ? [] : [args: ArgsOf<Ops[Name]>]
  ): Promise<ResultOf<Ops[Name]>> => invokeDesktop(channel, { op, args });
}

export const invokeFs = opCall(BRIDGE_CHANNELS.fs);
export const invokeCode = opCall(BRIDGE_CHANNELS.code);
export const invokeLanguageServer = opCall(BRIDGE_CHANNELS.languageServer);
export const invokeApi = opCall(BRIDGE_CHANNELS.api);

function subscription<C extends keyof BridgeEvents>(channel: C) {
  return (listener: (event: BridgeEvents[C]) => void): (() => void) =>
    desktopBridge().on(channel, (payload) => listener(payload as BridgeEvents[C]));
}

// Each gives the removal of its subscription, and throws at once without the bridge.
export const onApiEvent = subscription(BRIDGE_CHANNELS.apiEvent);
export const onUnifiedAgentEvent = subscription(BRIDGE_CHANNELS.unifiedAgentEvent);
export const onCodeTerminalEvent = subscription(BRIDGE_CHANNELS.codeTerminalEvent);
