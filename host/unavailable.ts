// Stands in for the managers that this build lacks: each of their operations answers with a clear failure.
import type { CodeOps, LanguageServerOps } from '../shared/bridge';
import type { OpHandlers } from './ops';

const unavailable = <Name extends string>(what: string, ...ops: Name[]): Record<Name, () => never> => {
  const refuse = (): never => {
    throw new Error(`${what} is not available.`);
  };
  return Object.fromEntries(ops.map((op) => [op, refuse])) as Record<Name, () => never>;
};

export const unavailableCodeOps: OpHandlers<CodeOps> = {
  ...unavailable('The terminal', 'ptyCapabilities', 'ptyCreate', 'ptyList', 'ptySnapshot', 'ptyWrite', 'ptyResize'),
  ...unavailable('The terminal', 'ptyDispose', 'ptyRename', 'ptyClear', 'ptyAck', 'terminalCreate', 'terminalList'),
  ...unavailable('The terminal', 'terminalSnapshot', 'terminalRun', 'terminalInterrupt', 'terminalClear'),
  ...unavailable('The terminal', 'terminalDispose'),
  ...unavailable('The code workbench', 'launchWorkbench', 'workbenchStatus'),
};

export const unavailableLanguageServerOps: OpHandlers<LanguageServerOps> = unavailable(
  'The language server',
  'status',
  'start',
  'stop',
  'restart',
);
