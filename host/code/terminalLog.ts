import type { TerminalLine } from '../../shared/bridge';

const MAX_LINES = 4_000;
/** A page can draw this many lines in this time without falling behind. */
const LINES_PER_TURN = 200;
const TURN_MS = 50;

/**
 * The last lines of a line terminal, which also go to a page as they come. When a program prints faster than the page
 * can follow, the page gets only those that are still kept here; they would soon drop out of its own log too.
 */
export class TerminalLog {
  private readonly send: (line: TerminalLine) => void;
  private readonly caughtUp: () => Promise<void>;
  private lines: TerminalLine[] = [];
  /** How many of the last lines the page has not been sent. */
  private unsent = 0;
  /** How many more may be sent in this turn. */
  private allowance = LINES_PER_TURN;
  private turn: NodeJS.Timeout | undefined;

  /** `caughtUp` settles when the page has read most of what it was sent. */
  constructor(send: (line: TerminalLine) => void, caughtUp: () => Promise<void>) {
    this.send = send;
    this.caughtUp = caughtUp;
  }

  push(line: TerminalLine): void {
    this.lines.push(line);
    // Trimmed in bulk: to remove one line each time would cost more than all the rest.
    if (this.lines.length > 2 * MAX_LINES) this.lines = this.lines.slice(-MAX_LINES);
    this.unsent = Math.min(this.unsent + 1, MAX_LINES);
    this.sendWithinAllowance();
  }

  /** Everything kept; the page has been sent all of it by then, so that no line reaches it twice. */
  snapshot(): TerminalLine[] {
    this.flush();
    return this.lines.slice(-MAX_LINES);
  }

  flush(): void {
    this.sendNext(this.unsent);
  }

  clear(): void {
    this.lines = [];
    this.unsent = 0;
  }

  private sendWithinAllowance(): void {
    const count = Math.min(this.unsent, this.allowance);
    if (count === 0) return;
    this.allowance -= count;
    this.sendNext(count);
    this.turn ??= setTimeout(async () => {
      await this.caughtUp();
      this.turn = undefined;
      this.allowance = LINES_PER_TURN;
      this.sendWithinAllowance();
    }, TURN_MS);
  }

  private sendNext(count: number): void {
    const from = this.lines.length - this.unsent;
    this.unsent -= count;
    for (const line of this.lines.slice(from, from + count)) this.send(line);
  }
}
