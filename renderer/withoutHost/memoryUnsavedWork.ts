/*
 * Keeps an index text and named byte pieces for each work, in two maps that forget clears
 * together.
 */
import type { UnsavedWork } from '../core/ports/unsavedWork';

/** Keeps the copies of unsaved work as long as the page lives. */
export function memoryUnsavedWork(): UnsavedWork {
  const indexes = new Map<string, string>();
  const kept = new Map<string, Map<string, Uint8Array>>();
  const forget = (work: string) => {
    indexes.delete(work);
    kept.delete(work);
  };
  return {
    keep: async (work, { index, pieces, uses = [] }) => {
      const all = new Map([...(kept.get(work) ?? []), ...pieces.map(({ name, bytes }) => [name, bytes] as const)]);
      // Without an index all pieces stay. With one, only those named in uses do: a and b kept, c
      // added and uses [b, c] leaves b and c.
      kept.set(work, index === undefined ? all : new Map([...all].filter(([name]) => uses.includes(name))));
      if (index !== undefined) indexes.set(work, index);
    },
    read: async (work) => indexes.get(work) ?? null,
    readPiece: async (work, name) => {
      const bytes = kept.get(work)?.get(name);
      if (!bytes) throw Object.assign(new Error(`Nothing is kept as ${name}.`), { code: 'ENOENT' });
      // A copy, so a reader who alters the bytes leaves the kept ones alone.
      return new Uint8Array(bytes);
    },
    setAside: async (work) => forget(work),
    drop: async (work) => {
      // Dropping a also drops a/b, but not ab.
      for (const place of indexes.keys()) if (place === work || place.startsWith(`${work}/`)) forget(place);
    },
  };
}
