/** What the page's emulator and the host's screen model have in common here. */
interface EmulatedScreen {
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
 */
export function clearTerminal(screen: EmulatedScreen): void {
  // Queued behind output that the screen hasn't processed yet.
  screen.write('', () => {
    const { baseY, cursorY, getLine } = screen.buffer.active;
    let first = cursorY;
    while (first > 0 && getLine.call(screen.buffer.active, baseY + first)?.isWrapped) first -= 1;
    const upToTop = first > 0 ? `\x1b[${first}S\x1b[${first}A` : '';
    screen.write(`${upToTop}\x1b[3J`);
  });
}
