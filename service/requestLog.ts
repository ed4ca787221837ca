// What clients sent, for tests to read. Control requests are not in it.
import { createHash } from 'node:crypto';
import type { Context } from 'hono';
import type { ServiceEnv } from './http';

interface LoggedPart {
  name: string;
  /** A text field. */
  text?: string;
  /** A file; its bytes are told by their length and their SHA-256 in hexadecimal. */
  filename?: string;
  type?: string;
  size?: number;
  sha256?: string;
}

export interface LoggedRequest {
  method: string;
  /** Below the API base, without the query. */
  path: string;
  /** As sent, without its question mark; null when there was none. */
  query: string | null;
  headers: Record<string, string>;
  /** The text of a body that isn't multipart. */
  body: string | null;
  parts: LoggedPart[] | null;
  /** Null while the answer is on its way. */
  status: number | null;
}

const API_BASE = /^\/(external-api|api\/v1)(?=\/)/;

export const pathBelowBase = (c: Context): string => c.req.path.replace(API_BASE, '');

export class RequestLog {
  entries: LoggedRequest[] = [];

  async record(c: Context<ServiceEnv>): Promise<LoggedRequest> {
    const [, query = null] = /\?(.*)$/.exec(c.env.incoming.url ?? '') ?? [];
    const multipart = c.req.header('content-type')?.startsWith('multipart/form-data') ?? false;
    const hasBody = c.req.method !== 'GET' && c.req.method !== 'HEAD';
    const entry: LoggedRequest = {
      method: c.req.method,
      path: pathBelowBase(c),
      query,
      headers: c.req.header(),
      body: hasBody && !multipart ? await c.req.text() : null,
      parts: hasBody && multipart ? await loggedParts(await c.req.formData()) : null,
      status: null,
    };
    this.entries.push(entry);
    return entry;
  }
}

async function loggedParts(form: FormData): Promise<LoggedPart[]> {
  const parts: LoggedPart[] = [];
  for (const [name, value] of form) {
    if (typeof value === 'string') {
      parts.push({ name, text: value });
      continue;
    }
    const bytes = new Uint8Array(await value.arrayBuffer());
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    parts.push({ name, filename: value.name, type: value.type, size: bytes.length, sha256 });
  }
  return parts;
}
