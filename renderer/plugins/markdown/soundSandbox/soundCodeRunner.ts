/** What generated sound code is written against. */
export interface SynthesisLibrary {
  /** Lets the sound out; browsers hold it back until somebody has pressed something. */
  start(): Promise<void>;
}

const AsyncFunction = (async () => {}).constructor as new (body: string) => () => Promise<unknown>;

/**
 * Runs sound code, which may await at its top level and leaves a function `playSound`. Ends with the sound, or fails as
 * the code does. The library is loaded with the first run, and again while that fails.
 */
export function createSoundCodeRunner(loadLibrary: () => Promise<SynthesisLibrary>): (code: string) => Promise<void> {
  let loading: Promise<SynthesisLibrary> | null = null;
  return async (code) => {
    loading ??= loadLibrary().catch((failure: unknown) => {
      loading = null;
      throw failure;
    });
    const library = await loading;
    // Before each run: the code of an earlier one may have put something else there.
    Object.assign(globalThis, { Tone: library });
    await library.start();
    await new AsyncFunction(`${code}\n;return playSound()`)();
  };
}
