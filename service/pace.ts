// How long things take, and what a test holds back: one for everything that works on after its request.
import { setTimeout as wait } from 'node:timers/promises';

/** The waits of one piece of work. A reset of the service aborts them. */
export interface Waits {
  /** As long as something takes at the real pace. */
  pause(ms: number): Promise<void>;
  /** Until the control request `/__release`; not at all when that came since the work has begun. */
  hold(): Promise<void>;
  check(): void;
}

export class Pace {
  /** 1: everything takes as long as the real thing. 0: no time. */
  factor: number;
  private readonly held = new Set<() => void>();
  private releases = 0;
  private afresh = new AbortController();
  private hurry = () => {};
  private readonly hurried = new Promise<void>((hurry) => {
    this.hurry = hurry;
  });

  constructor(private readonly usualFactor: number) {
    this.factor = usualFactor;
  }

  begin(): Waits {
    const { signal } = this.afresh;
    const { releases } = this;
    const check = () => signal.throwIfAborted();
    return {
      check,
      pause: async (ms) => {
        const { factor, hurried } = this;
        if (factor > 0) await Promise.race([wait(ms * factor, undefined, { signal, ref: false }), hurried]);
        check();
      },
      hold: async () => {
        if (releases === this.releases) await new Promise<void>((goOn) => this.held.add(goOn));
        check();
      },
    };
  }

  /** Delays a reply. A reset of the service only ends the delay. */
  async takeSeconds(seconds: number): Promise<void> {
    if (seconds > 0)
      await this.begin()
        .pause(seconds * 1000)
        .catch(() => {});
  }

  /** Lets all work that has begun go on: what is held now, and what would be held later. */
  release(): void {
    this.releases += 1;
    for (const goOn of this.held) goOn();
    this.held.clear();
  }

  /** Nothing takes any time from now on, not even what has begun. */
  stopWaiting(): void {
    this.factor = 0;
    this.hurry();
    this.release();
  }

  reset(): void {
    this.afresh.abort();
    this.afresh = new AbortController();
    this.release();
    this.factor = this.usualFactor;
  }
}
