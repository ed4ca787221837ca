import { SharedRuns } from './sharedRuns';

/** Reads and changes a stored list. Changes that come together cost one reading and one writing. */
export class ListChanges<T> {
  private waiting: ((entries: T[]) => T[])[] = [];
  private readonly runs = new SharedRuns(() => this.run());

  constructor(private readonly file: { read(): Promise<T[]>; write(entries: T[]): Promise<void> }) {}

  read(): Promise<T[]> {
    return this.change((entries) => entries);
  }

  /** Gives the list as it is then. `change` gives the same list to leave it alone, and must not throw. */
  async change(change: (entries: T[]) => T[]): Promise<T[]> {
    let before: T[] | undefined;
    let after: T[] = [];
    this.waiting.push((entries) => {
      before = entries;
      after = change(entries);
      return after;
    });
    await this.runs.request().catch((failure: unknown) => {
      // A disk that is full can be read all the same.
      if (before !== after) throw failure;
    });
    return after;
  }

  private async run(): Promise<void> {
    const changes = this.waiting;
    this.waiting = [];
    const entries = await this.file.read();
    const changed = changes.reduce((current, change) => change(current), entries);
    if (changed !== entries) await this.file.write(changed);
  }
}
