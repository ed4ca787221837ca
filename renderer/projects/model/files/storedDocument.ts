import type { z } from 'zod';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { replaceFile } from './replaceFile';

type DocumentContents<T> =
  | { state: 'missing' }
  | { state: 'ready'; value: T }
  /** It is there, but it isn't what it should be. */
  | { state: 'unreadable'; error: unknown };

/**
 * A JSON file that holds one record, such as a project's, and is replaced whole. Writing over contents that could not be
 * understood first moves them aside, so that they can still be rescued.
 */
export class StoredDocument<T> {
  private isUnreadable = false;

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly path: string,
    private readonly schema: z.ZodType<T>,
  ) {}

  /** Rejects when the file can't be reached: it may be sound, and nobody may take it for an empty one. */
  async read(): Promise<DocumentContents<T>> {
    this.isUnreadable = false;
    if (!(await this.fs.exists(this.path))) return { state: 'missing' };
    const text = await this.fs.readTextFile(this.path);
    try {
      return { state: 'ready', value: this.schema.parse(JSON.parse(text)) };
    } catch (error) {
      this.isUnreadable = true;
      return { state: 'unreadable', error };
    }
  }

  async write(value: T): Promise<void> {
    if (this.isUnreadable && (await this.fs.exists(this.path))) {
      await this.fs.rename(this.path, `${this.path}.unreadable-${Date.now()}`);
    }
    this.isUnreadable = false;
    await replaceFile(this.fs, this.path, JSON.stringify(value, null, 2));
  }
}
