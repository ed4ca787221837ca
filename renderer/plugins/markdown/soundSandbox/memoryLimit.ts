/** Many times what a long sound takes. */
const LIMIT_BYTES = 2 ** 30;

/** Only Chromium tells. */
const heldBytes = (): number => (performance as { memory?: { usedJSHeapSize: number } }).memory?.usedJSHeapSize ?? 0;

export const isMemoryFull = (): boolean => heldBytes() > LIMIT_BYTES;

/** Code that never pauses could fill the computer's memory before anybody can ask: it gets no further buffers. */
export function limitBuffers(): void {
  const scope = globalThis as unknown as Record<string, new (...args: unknown[]) => object>;
  for (const name of Object.getOwnPropertyNames(scope).filter((each) => /(Array|Buffer)$/.test(each))) {
    const Buffer = scope[name]!;
    if (name === 'Array' || typeof Buffer !== 'function') continue;
    scope[name] = new Proxy(Buffer, {
      construct(target, args, newTarget) {
        if (isMemoryFull()) throw new RangeError('The sound code needs too much memory.');
        return Reflect.construct(target, args, newTarget);
      },
    });
  }
}
