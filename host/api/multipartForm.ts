// Multipart bodies are encoded here: undici would turn each LF of a text into CRLF, and services count the characters
// that people have typed.
import { randomUUID } from 'node:crypto';
import type { BodyInit } from 'undici';
import { recordArg, textArg } from '../ops';

/** Answers a registered file as a part of this type. */
export type OpenUpload = (fileRef: unknown, type: string) => Promise<Blob>;

/**
 * The body of the form that the page describes: its fields, then its files, each in the given order. Files are read from
 * disk while it is sent.
 */
export async function multipartForm(
  { fields, files }: Record<string, unknown>,
  openUpload: OpenUpload,
): Promise<BodyInit> {
  const boundary = `quorvel-form-${randomUUID()}`;
  const body: (string | Blob)[] = [];
  const add = (disposition: string, content: string | Blob) => {
    const type = typeof content === 'string' ? '' : `Content-Type: ${content.type || 'application/octet-stream'}\r\n`;
    body.push(`--${boundary}\r\nContent-Disposition: form-data; ${disposition}\r\n${type}\r\n`, content, '\r\n');
  };
  for (const [name, value] of Object.entries(recordArg(fields))) {
    for (const text of Array.isArray(value) ? value : [value]) add(`name=${quoted(name)}`, String(text));
  }
  for (const file of Array.isArray(files) ? files : []) {
    const { field, filename, mimeType, fileRef, bytes } = recordArg(file);
    // `Blob` drops an invalid type, which could break the part's header.
    const { type } = new Blob([], { type: textArg(mimeType) });
    const content = textArg(fileRef) ? await openUpload(fileRef, type) : copyOf(bytes, type);
    add(`name=${quoted(textArg(field))}; filename=${quoted(textArg(filename))}`, content);
  }
  body.push(`--${boundary}--\r\n`);
  return new Blob(body, { type: `multipart/form-data; boundary=${boundary}` }) as BodyInit;
}

/** Escapes names as browsers do. */
const quoted = (name: string): string => `"${name.replace(/["\r\n]/g, encodeURIComponent)}"`;

const isByteArray = (value: unknown): value is Uint8Array<ArrayBuffer> => value instanceof Uint8Array;

function copyOf(bytes: unknown, type: string): Blob {
  if (!isByteArray(bytes)) throw new Error('Missing upload bytes');
  return new Blob([bytes], { type });
}
