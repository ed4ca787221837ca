import type { z } from 'zod';
import type { ScopedFileSystem } from '../../../core/ports/scopedFileSystem';
import { readText } from '../../../core/readText';
import { parseRecord } from './mergeSides';
import { replaceFile } from './replaceFile';

type DocumentContents<T> =
  | { state: 'missing' }
  | { state: 'ready'; value: T }
  /** The file is there, but its contents are invalid. */
  | { state: 'unreadable'; error: unknown };

/**
 * A JSON file that holds one record, such as a project's, and is replaced whole. Writing over contents that could not be
 * understood first moves them aside, so that they can still be rescued; what a newer application wrote is copied, since
 * this one knows only a part of it.
 */
export class StoredDocument<T> {
  private isUnreadable = false;
  private newerVersion: number | null = null;

  constructor(
    private readonly fs: ScopedFileSystem,
    private readonly path: string,
    private readonly schema: z.ZodType<T>,
    /** The form that this application writes, for records that tell theirs. */
    private readonly schemaVersion?: number,
  ) {}

  /** Rejects when the file can't be reached: it may be sound, and nobody may take it for an empty one. */
  async read(): Promise<DocumentContents<T>> {
    this.isUnreadable = false;
    this.newerVersion = null;
    const text = await readText(this.fs, this.path);
    if (text === null) return { state: 'missing' };
    try {
      const record = parseRecord(text);
      const value = this.schema.parse(record);
      if (this.schemaVersion !== undefined && record.schemaVersion > this.schemaVersion)
        this.newerVersion = record.schemaVersion;
      return { state: 'ready', value };
    } catch (error) {
      this.isUnreadable = true;
      return { state: 'unreadable', error };
    }
  }

  async write(value: T): Promise<void> {
    if (this.isUnreadable && (await this.fs.exists(this.path))) {
      await this.fs.rename(this.path, `${this.path}.unreadable-${Date.now()}`);
    }
    if (this.newerVersion !== null) {
      await this.fs.copyFile(this.path, `${this.path}.version-${this.newerVersion}-${Date.now()}`);
    }
    this.isUnreadable = false;
    this.newerVersion = null;
    const record = this.schemaVersion === undefined ? value : { ...value, schemaVersion: this.schemaVersion };
    await replaceFile(this.fs, this.path, JSON.stringify(record, null, 2));
  }
}
