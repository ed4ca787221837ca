import type { CodeTerminalEvent, PtyShell } from '../../../shared/bridge';
import { invokeCode, onCodeTerminalEvent } from '../../core/desktopBridge';

export type PtyEvent = Extract<CodeTerminalEvent, { kind: 'ptyData' | 'ptyExit' | 'ptyStatus' }>;

/** The pseudo-terminals of this computer. They live on in the host while nobody looks at them. */
export const ptyClient = {
  capabilities: () => invokeCode('ptyCapabilities'),
  list: (root: string) => invokeCode('ptyList', { root }),
  create: (root: string, shell: PtyShell) => invokeCode('ptyCreate', { root, shell }),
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
