interface Reading {
  version: string;
  result: Promise<unknown>;
}

const readings = new WeakMap<object, Map<string, Reading>>();

/**
 * Shares one reading among all who show the same thing, until its version changes: long histories take a while. Readings
 * belong to an owner and go with it. A failed one counts for nothing.
 */
export function readOnce<T>(owner: object, key: string, version: string, read: () => Promise<T>): Promise<T> {
  const known = readings.get(owner) ?? new Map<string, Reading>();
  readings.set(owner, known);
  const earlier = known.get(key);
  if (earlier?.version === version) return earlier.result as Promise<T>;
  const reading = { version, result: read() };
  known.set(key, reading);
  reading.result.catch(() => {
    if (known.get(key) === reading) known.delete(key);
  });
  return reading.result;
}

/** Lets a reading tell what has been changed since, without another one. */
export function changeReading<T>(owner: object, key: string, change: (result: T) => T): void {
  const reading = readings.get(owner)?.get(key);
  if (!reading) return;
  reading.result = (reading.result as Promise<T>).then(change);
  // Whoever asks for it hears of a failure.
  reading.result.catch(() => {});
}

/** The next one reads again. */
export function forgetReading(owner: object, key: string): void {
  readings.get(owner)?.delete(key);
}
