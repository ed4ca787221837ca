const SENTINEL_PREFIX = '##QUORVEL:';
const MAX_LINE_CHARS = 4_000;
/** Holds an exit code and the longest path that any system knows. */
const MAX_REPORT_CHARS = 40_000;

const LINE_END = /\r\n|\n|\r/g;

/** Begins the line by which the shell reports the end of the command that this nonce was drawn for. */
export const sentinelToken = (nonce: string): string => `${SENTINEL_PREFIX}${nonce}:`;

/** What the shell reported after the command. */
export interface CommandReport {
  exitCode: number;
  /** Empty: none was reported. */
  cwd: string;
}

interface CommandOutputParts {
  token: string;
  onLine: (text: string) => void;
  onReport: (report: CommandReport) => void;
}

/**
 * Cuts one output stream of a command into lines and keeps the sentinel line out of them. Of a line that never ends it
 * holds no more than is ever shown.
 */
export class CommandOutput {
  private readonly parts: CommandOutputParts;
  /** The line's beginning, as far as it is shown. */
  private shown = '';
  private length = 0;
  /** The line's last characters, in which the token may have begun. */
  private tail = '';
  /** What follows the token, once it has been seen in this line. */
  private report: string | null = null;
  private endedWithCr = false;

  constructor(parts: CommandOutputParts) {
    this.parts = parts;
  }

  push(chunk: string): void {
    if (chunk === '') return;
    // The second half of a CR LF that was cut in two.
    let start = this.endedWithCr && chunk.startsWith('\n') ? 1 : 0;
    this.endedWithCr = chunk.endsWith('\r');
    LINE_END.lastIndex = start;
    for (let end = LINE_END.exec(chunk); end; end = LINE_END.exec(chunk)) {
      this.append(chunk.slice(start, end.index));
      this.finishLine();
      start = LINE_END.lastIndex;
    }
    this.append(chunk.slice(start));
  }

  /** At the end of the stream: gives out a last line without a line end. */
  flush(): void {
    if (this.length > 0) this.finishLine();
  }

  private append(text: string): void {
    if (this.report !== null) {
      if (this.report.length < MAX_REPORT_CHARS) this.report += text;
      return;
    }
    const { token } = this.parts;
    const found = this.find(token, text);
    if (this.shown.length < MAX_LINE_CHARS) this.shown = (this.shown + text).slice(0, MAX_LINE_CHARS);
    if (found !== null) {
      this.shown = this.shown.slice(0, this.length + found);
      this.report = text.slice(found + token.length);
    }
    this.length += text.length;
    this.tail = (text.length < token.length ? this.tail + text : text).slice(1 - token.length);
  }

  /** Where the token begins: before the text, when its first half came earlier. Long pieces are never put together. */
  private find(token: string, text: string): number | null {
    const seam = (this.tail + text.slice(0, token.length - 1)).indexOf(token);
    if (seam >= 0) return seam - this.tail.length;
    const inside = text.indexOf(token);
    return inside >= 0 ? inside : null;
  }

  private finishLine(): void {
    const [text, report] = [this.shown, this.report];
    this.shown = '';
    this.length = 0;
    this.tail = '';
    this.report = null;
    if (report !== null) this.readReport(report);
    if (report === null || text.trim() !== '') this.parts.onLine(text);
  }

  /** `<exit code>:<folder>`; a Windows folder holds a colon of its own. */
  private readReport(report: string): void {
    const colon = report.indexOf(':');
    if (colon < 0) return;
    const exitCode = Number(report.slice(0, colon));
    this.parts.onReport({ exitCode: Number.isFinite(exitCode) ? exitCode : 0, cwd: report.slice(colon + 1).trim() });
  }
}
