import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';
import { readText } from '../../core/readText';

/** What an interrupted operation has left says nothing that could be undone. */
export class DamagedJournalError extends Error {
  override readonly name = 'DamagedJournalError';
}

/**
 * null when there is none. A power cut can take the contents of a new file, or leave zeros in their place: such a
 * journal says nothing, and must not keep people from their projects.
 */
export async function readJournal<T>(fs: ScopedFileSystem, path: string, schema: z.ZodType<T>): Promise<T | null> {
  const text = (await readText(fs, path))?.replaceAll('\0', '');
  if (!text?.trim()) return null;
  try {
    return schema.parse(JSON.parse(text));
  } catch (cause) {
    throw new DamagedJournalError('The record of an interrupted operation is damaged.', { cause });
  }
}
