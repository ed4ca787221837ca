import { createStore } from 'zustand';

/** What went wrong, by what was tried. It is said until the same thing works. */
export class Failures {
  readonly state = createStore<ReadonlyMap<string, unknown>>(() => new Map());

  async watch<T>(attempt: string, run: () => Promise<T>): Promise<T> {
    try {
      const result = await run();
      this.forget(attempt);
      return result;
    } catch (error) {
      this.state.setState((known) => new Map(known).set(attempt, error), true);
      throw error;
    }
  }

  forget(attempt: string): void {
    if (!this.state.getState().has(attempt)) return;
    this.state.setState((known) => new Map([...known].filter(([name]) => name !== attempt)), true);
  }
}
