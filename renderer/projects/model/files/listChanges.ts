import { StaleFileError } from './replaceFile';

interface Change<T> {
  /** Gives the same list to leave it alone, and must not throw. */
  apply(entries: T[]): T[];
  resolve(entries: T[]): void;
  reject(failure: unknown): void;
}

/** Batches the changes of a stored list: those that come together cost one read and one write. */
export class ListChanges<T> {
  private waiting: Change<T>[] = [];
  private isRunning = false;

  constructor(private readonly file: { read(): Promise<T[]>; write(entries: T[]): Promise<void> }) {}

  read(): Promise<T[]> {
    return this.change((entries) => entries);
  }

  /** Gives the list as it is then. */
  change(apply: Change<T>['apply']): Promise<T[]> {
    return new Promise((resolve, reject) => {
      this.waiting.push({ apply, resolve, reject });
      if (!this.isRunning) void this.run();
    });
  }

  private async run(): Promise<void> {
    this.isRunning = true;
    while (this.waiting.length > 0) await this.runOnce();
    this.isRunning = false;
  }

  private async runOnce(): Promise<void> {
    let entries: T[];
    try {
      entries = await this.file.read();
    } catch (failure) {
      for (const { reject } of this.takeWaiting()) reject(failure);
      return;
    }
    // Includes the changes that came while the file was read.
    const writers: { change: Change<T>; after: T[] }[] = [];
    for (const change of this.takeWaiting()) {
      const after = change.apply(entries);
      // Without a change nothing is written, so a full disk fails no reader.
      if (after === entries) change.resolve(after);
      else writers.push({ change, after });
      entries = after;
    }
    if (writers.length === 0) return;
    const failure = await this.file.write(entries).then(
      () => null,
      (reason: unknown) => ({ reason }),
    );
    if (failure?.reason instanceof StaleFileError) {
      this.waiting.unshift(...writers.map(({ change }) => change));
      return;
    }
    for (const { change, after } of writers) {
      if (failure) change.reject(failure.reason);
      else change.resolve(after);
    }
  }

  private takeWaiting(): Change<T>[] {
    const taken = this.waiting;
    this.waiting = [];
    return taken;
  }
}
