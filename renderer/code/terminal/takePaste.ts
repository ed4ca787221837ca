import type { Terminal } from '@xterm/xterm';

// Tabs and line breaks stay.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it is about.
const CONTROLS = /[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f-\u009f]/g;

/**
 * Takes what people paste to the terminal as plain text. Any web page can put control characters on the clipboard that
 * end a bracketed paste early: what follows them would run as if it had been typed.
 */
export function takePaste(terminal: Pick<Terminal, 'paste'>, screen: HTMLElement): () => void {
  const paste = (event: ClipboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    const text = event.clipboardData?.getData('text/plain') ?? '';
    terminal.paste(text.replace(CONTROLS, ''));
  };
  // Before the emulator's own listener.
  screen.addEventListener('paste', paste, true);
  return () => screen.removeEventListener('paste', paste, true);
}
