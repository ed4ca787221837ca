/** Coalesces requests for a task, such as writing a file: one run serves all that came before it began. */
export class SharedRuns {
  private running: Promise<unknown> = Promise.resolve();
  private next: Promise<void> | null = null;

  constructor(private readonly task: () => Promise<void>) {}

  /** Settles with a run that begins after this call. */
  request(): Promise<void> {
    this.next ??= this.running.then(() => {
      this.next = null;
      const run = this.task();
      this.running = run.catch(() => {});
      return run;
    });
    return this.next;
  }
}
