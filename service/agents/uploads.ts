// Files that somebody has given to an agent.
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { refuse, type ServiceEnv } from '../http';

const LARGEST_FILE = 30_000_000;
const KEPT_MS = 24 * 60 * 60 * 1000;
const LONGEST_TEXT = 1_000_000;

export interface Upload {
  id: string;
  name: string;
  type: string;
  bytes: Uint8Array;
  expiresAt: string;
  /** What it was given for: the fields of its form. */
  fields: Record<string, string>;
}

export class Uploads {
  private readonly uploads = new Map<string, Upload>();

  /** Reads the form of a request, which has to name certain fields. */
  async read(c: Context<ServiceEnv>, needed: string[]): Promise<Upload> {
    const form = await c.req.formData().catch(() => refuse(400, 'The form cannot be read.'));
    const file = form.get('file');
    if (!(file instanceof File)) refuse(400, 'The form has no file.');
    if (file.size > LARGEST_FILE) refuse(413, 'The file is too large.');
    const fields = Object.fromEntries(
      [...form].filter((field): field is [string, string] => typeof field[1] === 'string'),
    );
    for (const name of needed) if (!fields[name]) refuse(400, `${name}: is missing`);
    return {
      id: randomUUID(),
      name: file.name || 'file',
      type: file.type || 'application/octet-stream',
      bytes: new Uint8Array(await file.arrayBuffer()),
      expiresAt: new Date(Date.now() + KEPT_MS).toISOString(),
      fields,
    };
  }

  keep(upload: Upload): void {
    this.uploads.set(upload.id, upload);
  }

  /** A file that the request names; one that doesn't exist, or belongs to something else, refuses it. */
  get(id: string, belongs: (upload: Upload) => boolean = () => true): Upload {
    const upload = this.uploads.get(id);
    return upload && belongs(upload) ? upload : refuse(404, 'There is no such file.');
  }

  all(): Upload[] {
    return [...this.uploads.values()];
  }

  remove(id: string): void {
    this.uploads.delete(id);
  }
}

/** What stands in the file, when it is text. */
export function textOf({ bytes }: Upload): string | undefined {
  if (bytes.length > LONGEST_TEXT || bytes.includes(0)) return undefined;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return undefined;
  }
}
