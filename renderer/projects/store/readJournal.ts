import type { z } from 'zod';
import type { ScopedFileSystem } from '../../core/ports/scopedFileSystem';

/**
 * null when there is none. A power cut can take the contents of a new file, or leave zeros in their place: such a
 * journal says nothing, and must not keep people from their projects.
 */
export async function readJournal<T>(fs: ScopedFileSystem, path: string, schema: z.ZodType<T>): Promise<T | null> {
  if (!(await fs.exists(path))) return null;
  const text = (await fs.readTextFile(path)).replaceAll('\0', '');
  return text.trim() === '' ? null : schema.parse(JSON.parse(text));
}
