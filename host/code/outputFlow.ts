const PAUSE_ABOVE = 262_144;
const RESUME_BELOW = 65_536;

/**
 * Flow control of a terminal: numbers the chunks of its output, and counts what is still under way: to the screen
 * model, or to a page that has not drawn it yet. Lengths are UTF-16 code units.
 */
export class OutputFlow {
  private pending = 0;
  private outstanding = 0;
  /** Lengths of the chunks that the page has not acknowledged, by number, oldest first. */
  private readonly unacked = new Map<number, number>();
  private latest = 0;

  /** The number of the last chunk sent. */
  get sequence(): number {
    return this.latest;
  }

  get isTooMuch(): boolean {
    return this.pending + this.outstanding > PAUSE_ABOVE;
  }

  get isLittle(): boolean {
    return this.pending + this.outstanding < RESUME_BELOW;
  }

  received(length: number): void {
    this.pending += length;
  }

  /** The screen model has processed the oldest pending chunk: it gets the next number. */
  processed(length: number): number {
    this.pending -= length;
    this.outstanding += length;
    this.latest += 1;
    this.unacked.set(this.latest, length);
    return this.latest;
  }

  /** Frees everything up to this number. */
  acknowledge(sequence: unknown): void {
    if (!Number.isInteger(sequence) || (sequence as number) > this.latest) {
      throw new Error('Invalid terminal acknowledgement');
    }
    for (const [number, length] of this.unacked) {
      if (number > (sequence as number)) break;
      this.unacked.delete(number);
      this.outstanding -= length;
    }
  }
}
