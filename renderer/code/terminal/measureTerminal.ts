import { FitAddon } from '@xterm/addon-fit';
import { Terminal } from '@xterm/xterm';

export interface TerminalSize {
  cols: number;
  rows: number;
}

/** As the page draws them. */
export const terminalFont = (element: HTMLElement) => ({
  fontSize: 13,
  fontFamily: getComputedStyle(element).fontFamily || 'monospace',
});

/**
 * The size that a terminal will have in this panel. A shell that starts in another one wraps its first prompt for that,
 * and no emulator joins the lines again. Undefined while the panel has no room.
 */
export function measureTerminal(panel: HTMLElement): TerminalSize | undefined {
  if (panel.clientWidth === 0 || panel.clientHeight === 0) return undefined;
  const view = document.createElement('div');
  view.className = 'terminal-view';
  const screen = view.appendChild(document.createElement('div'));
  screen.className = 'terminal-view__screen';
  panel.append(view);
  const terminal = new Terminal(terminalFont(screen));
  const fitter = new FitAddon();
  terminal.loadAddon(fitter);
  terminal.open(screen);
  const size = fitter.proposeDimensions();
  terminal.dispose();
  view.remove();
  return size;
}
