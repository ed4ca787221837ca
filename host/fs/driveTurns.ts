import { lstat } from 'node:fs/promises';
import { systemError } from '../systemErrors';
import { driveOf } from './drives';

/** An operation that has waited this long asks whether its drive is still there. */
const PATIENCE_MS = 10_000;
const ANSWER_MS = 5_000;

/**
 * File operations of one drive run one at a time and each to its end, so that the last of two writes wins. A drive that
 * has stopped answering, as one on the network does, holds up nobody but itself: its operations fail until it is back.
 */
export class DriveTurns {
  private readonly drives = new Map<string, Drive>();
  private readonly driveOf: (path: string) => string;
  private readonly answers: (drive: string) => Promise<unknown>;

  constructor(
    nameOf = (path: string) => driveOf(path).mountPoint,
    answers: (drive: string) => Promise<unknown> = lstat,
  ) {
    this.driveOf = nameOf;
    this.answers = answers;
  }

  /** For an operation on these paths. */
  run<Result>(paths: readonly string[], operation: () => Promise<Result>): Promise<Result> {
    // Always in the same order: two operations between the same drives can't deadlock.
    const [first, ...others] = [...new Set(paths.map(this.driveOf))].sort();
    if (first === undefined) return operation();
    return this.drive(first).run(() => this.run(others, operation));
  }

  /** Settles when all operations have ended, but for those on drives that don't answer. */
  async finish(): Promise<void> {
    await Promise.all([...this.drives.values()].map((drive) => drive.finish()));
  }

  private drive(name: string): Drive {
    const drive = this.drives.get(name) ?? new Drive(name, () => this.answers(name));
    this.drives.set(name, drive);
    return drive;
  }
}

class Drive {
  private readonly name: string;
  private readonly ask: () => Promise<unknown>;
  private lastTurn: Promise<unknown> = Promise.resolve();
  /** Pending while the drive owes an answer. */
  private question: Promise<boolean> | null = null;
  private isSilent = false;

  constructor(name: string, ask: () => Promise<unknown>) {
    this.name = name;
    this.ask = ask;
  }

  run<Result>(operation: () => Promise<Result>): Promise<Result> {
    if (this.isSilent) return Promise.reject(this.silence());
    let isGivenUp = false;
    const turn = this.lastTurn.then(() => {
      if (isGivenUp) throw this.silence();
      return operation();
    });
    this.lastTurn = turn.catch(() => {});
    return new Promise((resolve, reject) => {
      const watch = setInterval(async () => {
        if (await this.isThere()) return;
        isGivenUp = true;
        clearInterval(watch);
        reject(this.silence());
      }, PATIENCE_MS);
      turn.then(resolve, reject).finally(() => clearInterval(watch));
    });
  }

  async finish(): Promise<void> {
    if (!this.isSilent) await this.lastTurn;
  }

  private async isThere(): Promise<boolean> {
    this.question ??= this.ask()
      .then(
        () => true,
        () => true,
      )
      .finally(() => {
        this.question = null;
        this.isSilent = false;
      });
    const nothing = new Promise<false>((resolve) => setTimeout(resolve, ANSWER_MS, false));
    const answered = await Promise.race([this.question, nothing]);
    // Further operations on this drive fail at once.
    if (!answered) this.isSilent = true;
    return answered;
  }

  private silence = () => systemError('ETIMEDOUT', 'lstat', this.name);
}
