import { FitAddon } from '@xterm/addon-fit';
import { type ITheme, Terminal } from '@xterm/xterm';
import '@xterm/xterm/css/xterm.css';
import { useEffect, useRef, useState } from 'react';
import type { PtySessionView } from '../../../shared/bridge';
import { clearTerminal } from '../../../shared/clearTerminal';
import { useUiText } from '../../text';
import { failureText, matchesShortcut } from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import { takeComposition } from './composition';
import { terminalFont } from './measureTerminal';
import { type PtyEvent, ptyClient, takeOutput } from './ptyClient';
import { takePaste } from './takePaste';

interface PtyTerminalViewProps {
  session: PtySessionView;
  active: boolean;
  onError(message: string): void;
  /** Another number clears the screen. */
  clearSignal: number;
  /** Another number focuses the terminal, if it is the active one. */
  uses: number;
}

/** The terminal draws on its own, with the colours of the page. */
function themeOf(element: HTMLElement): ITheme {
  const style = getComputedStyle(element);
  const colour = (name: string) => style.getPropertyValue(name).trim() || undefined;
  return {
    background: colour('--terminal-background'),
    foreground: colour('--color-ink'),
    cursor: colour('--color-ink'),
    selectionBackground: colour('--terminal-selection'),
    green: colour('--color-success'),
    brightGreen: colour('--color-success'),
    red: colour('--color-danger'),
    brightRed: colour('--color-danger'),
    yellow: colour('--color-warning'),
    brightYellow: colour('--color-warning'),
    blue: colour('--color-info'),
    brightBlue: colour('--color-info'),
    magenta: colour('--color-accent-strong'),
    brightMagenta: colour('--color-accent-strong'),
  };
}

/** Of the line that says how to leave it with the keyboard. */
export const LEAVE_HINT_ID = 'terminal-leave-hint';

interface Emulator {
  terminal: Terminal;
  fitScreen(): void;
  /** The session's earlier screen is restored. */
  opened: Promise<void>;
}

/** One emulator for one session of the host, which stays when the view goes. */
export function PtyTerminalView({ session: { id, exited }, active, onError, clearSignal, uses }: PtyTerminalViewProps) {
  const ui = useUiText();
  const container = useRef<HTMLDivElement>(null);
  const emulator = useRef<Emulator | null>(null);
  const [detached, setDetached] = useState(false);
  const report = useRef(onError);
  report.current = onError;

  useEffect(() => {
    const element = container.current;
    if (!element) return;
    const terminal = new Terminal({
      scrollback: 4_000,
      convertEol: false,
      screenReaderMode: true,
      theme: themeOf(element),
      ...terminalFont(element),
    });
    const fitter = new FitAddon();
    terminal.loadAddon(fitter);
    terminal.open(element);
    const releaseComposition = takeComposition(terminal, element);
    const releasePaste = takePaste(terminal, element);
    // "Select all" in the menu of text fields: the emulator's hidden field has none of the output.
    const selectAll = (event: Event) => {
      event.preventDefault();
      terminal.selectAll();
    };
    element.addEventListener('selectall', selectAll);
    const fitScreen = () => {
      if (element.clientWidth > 0 && element.clientHeight > 0) fitter.fit();
    };
    fitScreen();
    let open = () => {};
    const opened = new Promise<void>((resolve) => (open = resolve));
    emulator.current = { terminal, fitScreen, opened };

    const fail = (failure: unknown) => report.current(failureText(failure));
    const releaseOutput = takeOutput(id);
    let isOpen = true;
    /** Events that came before the session's screen was restored; null from then on. */
    let waiting: PtyEvent[] | null = [];
    let drawn = 0;
    const acknowledge = (sequence: number) => {
      if (isOpen) ptyClient.ack(id, sequence).catch(() => {});
    };
    const handle = (event: PtyEvent) => {
      if (event.kind === 'ptyExit') terminal.write(`\r\n[Exit ${event.exitCode}]\r\n`);
      if (event.kind !== 'ptyData' || event.sequence <= drawn) return;
      drawn = event.sequence;
      terminal.write(event.data, () => acknowledge(event.sequence));
    };
    const unsubscribe = ptyClient.subscribe((event) => {
      if (event.sessionId !== id) return;
      if (waiting) waiting.push(event);
      else handle(event);
    });
    ptyClient.snapshot(id).then((snapshot) => {
      if (!isOpen) return;
      terminal.options.windowsPty = snapshot.windowsPty ?? {};
      terminal.resize(snapshot.cols, snapshot.rows);
      drawn = snapshot.sequence;
      terminal.write(snapshot.data, () => {
        if (!isOpen) return;
        acknowledge(snapshot.sequence);
        const events = waiting ?? [];
        waiting = null;
        for (const event of events) handle(event);
        fitScreen();
        open();
      });
    }, fail);

    terminal.onData((data) => void ptyClient.write(id, data).catch(fail));
    terminal.onResize(({ cols, rows }) => {
      // Until the screen is restored, the emulator only takes on the session's size.
      if (!waiting) ptyClient.resize(id, cols, rows).catch(fail);
    });
    terminal.onRender(() => {
      const { viewportY, baseY } = terminal.buffer.active;
      setDetached(viewportY < baseY);
    });
    // Tab belongs to the shell. As in the editor, Ctrl+M gives it back to the page.
    let leavesWithTab = false;
    terminal.textarea?.setAttribute('aria-describedby', LEAVE_HINT_ID);
    terminal.attachCustomKeyEventHandler((event) => {
      if (event.type === 'keydown' && matchesShortcut(event, codeShortcuts.releaseTab)) {
        leavesWithTab = true;
        event.preventDefault();
        return false;
      }
      if (leavesWithTab && event.key === 'Tab') return false;
      if (event.type === 'keydown' && !/^(Shift|Control)$/.test(event.key)) leavesWithTab = false;
      // Full-screen programs save with Ctrl+S. At the prompt it is XOFF: the shell would seem to hang.
      if (matchesShortcut(event, codeShortcuts.save) && terminal.buffer.active.type === 'normal') return false;
      const copies = matchesShortcut(event, codeShortcuts.copySelection) && terminal.hasSelection();
      if (copies && event.type === 'keydown') {
        event.preventDefault();
        navigator.clipboard.writeText(terminal.getSelection()).catch(fail);
      }
      return !copies;
    });
    const observer = new ResizeObserver(fitScreen);
    observer.observe(element);

    return () => {
      isOpen = false;
      observer.disconnect();
      unsubscribe();
      releaseOutput();
      releaseComposition();
      releasePaste();
      element.removeEventListener('selectall', selectAll);
      terminal.dispose();
      emulator.current = null;
    };
  }, [id]);

  useEffect(() => {
    // Writing to a shell that has ended would fail.
    if (emulator.current) emulator.current.terminal.options.disableStdin = exited;
  }, [exited]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each use counts.
  useEffect(() => {
    if (!active) return;
    emulator.current?.fitScreen();
    // A shell that starts by itself steals no focus from another panel.
    const { activeElement, body } = document;
    const isNear = container.current?.closest('.bottom-panel')?.contains(activeElement);
    if (activeElement === body || isNear) emulator.current?.terminal.focus();
  }, [active, uses]);
  useEffect(() => {
    const shown = emulator.current;
    if (clearSignal === 0 || !shown) return;
    void shown.opened.then(() => clearTerminal(shown.terminal));
  }, [clearSignal]);

  return (
    <div hidden={!active} className="terminal-view">
      <div ref={container} className="terminal-view__screen" />
      {detached && (
        <button
          type="button"
          className="terminal__latest"
          onClick={() => {
            emulator.current?.terminal.scrollToBottom();
            emulator.current?.terminal.focus();
          }}
        >
          {ui('Jump to latest')}
        </button>
      )}
    </div>
  );
}
