/** What the page's emulator and the host's screen model have in common here. */
interface EmulatedScreen {
  readonly options: { readonly windowsPty?: { readonly backend?: string } };
  readonly buffer: {
    readonly active: {
      readonly baseY: number;
      readonly cursorY: number;
      getLine(y: number): { readonly isWrapped: boolean } | undefined;
    };
  };
  write(data: string, callback?: () => void): void;
}

/**
 * Clears a terminal up to the line in which people type. A line that is wider than the screen stands on several rows of it,
 * and all of them stay. (The emulators' own `clear` keeps the last row only.)
 *
 * The line moves to the top, save on Windows: its console can't be told, and places all that follows by its own rows.
 */
export function clearTerminal(screen: EmulatedScreen): void {
  // Queued behind output that the screen hasn't processed yet.
  screen.write('', () => {
    const { baseY, cursorY, getLine } = screen.buffer.active;
    let first = cursorY;
    while (first > 0 && getLine.call(screen.buffer.active, baseY + first)?.isWrapped) first -= 1;
    // The screen scrolls up, and then either back or the cursor with it.
    const back = screen.options.windowsPty?.backend ? 'T' : 'A';
    const clearAbove = first > 0 ? `\x1b[${first}S\x1b[${first}${back}` : '';
    screen.write(`${clearAbove}\x1b[3J`);
  });
}
