// The pseudo-terminals of this computer. They live in the host, and go on while nobody looks at them.
import type { CodeTerminalEvent, PtyShell } from '../../../shared/bridge';
import { invokeCode, onCodeTerminalEvent } from '../../core/desktopBridge';
import type { TerminalSize } from './measureTerminal';

export type PtyEvent = Extract<CodeTerminalEvent, { kind: 'ptyData' | 'ptyExit' | 'ptyStatus' }>;

export const ptyClient = {
  capabilities: () => invokeCode('ptyCapabilities'),
  list: (root: string) => {
    drainUnseenOutput();
    return invokeCode('ptyList', { root });
  },
  create: (root: string, shell: PtyShell, size?: TerminalSize) => {
    drainUnseenOutput();
    return invokeCode('ptyCreate', { root, shell, ...size });
  },
  snapshot: (id: string) => invokeCode('ptySnapshot', { id }),
  ack: (id: string, sequence: number) => invokeCode('ptyAck', { id, sequence }),
  write: (id: string, data: string) => invokeCode('ptyWrite', { id, data }),
  resize: (id: string, cols: number, rows: number) => invokeCode('ptyResize', { id, cols, rows }),
  dispose: (id: string) => invokeCode('ptyDispose', { id }),
  rename: (id: string, name: string) => invokeCode('ptyRename', { id, name }),
  clear: (id: string) => invokeCode('ptyClear', { id }),
  /** Gives the removal of the subscription. */
  subscribe: (listener: (event: PtyEvent) => void) =>
    onCodeTerminalEvent((event) => {
      if (event.kind === 'ptyData' || event.kind === 'ptyExit' || event.kind === 'ptyStatus') listener(event);
    }),
};

const PROMPT_RESTS_MS = 250;

/** Calls when commands have ended: they may have changed files. Gives the removal of the subscription. */
export function onTerminalPrompt(listener: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const unsubscribe = ptyClient.subscribe(({ kind }) => {
    if (kind !== 'ptyStatus') return;
    clearTimeout(timer);
    timer = setTimeout(listener, PROMPT_RESTS_MS);
  });
  return () => {
    clearTimeout(timer);
    unsubscribe();
  };
}

/** The last output that came, for each terminal whose view acknowledges what it has drawn. */
const seen = new Map<string, number>();
const acknowledge = (id: string, sequence: number) => void ptyClient.ack(id, sequence).catch(() => {});

let isDraining = false;

/** The host pauses a program whose output nobody acknowledges: a build would stall as soon as its view is closed. */
function drainUnseenOutput(): void {
  if (isDraining) return;
  isDraining = true;
  ptyClient.subscribe((event) => {
    if (event.kind !== 'ptyData') return;
    if (seen.has(event.sessionId)) seen.set(event.sessionId, event.sequence);
    else acknowledge(event.sessionId, event.sequence);
  });
}

/** From now on a view acknowledges the terminal's output, until it calls what it gets here. */
export function takeOutput(id: string): () => void {
  drainUnseenOutput();
  seen.set(id, 0);
  return () => {
    // What the view had not drawn yet is in the next snapshot.
    acknowledge(id, seen.get(id) ?? 0);
    seen.delete(id);
  };
}
