import type { FormData } from 'undici';
import { recordArg, textArg } from '../ops';

/** Answers a registered file as a part of this type. */
export type OpenUpload = (fileRef: unknown, type: string) => Promise<Blob>;

/** Builds the form that the page describes: its fields, then its files, each in the given order. */
export async function multipartForm(
  { fields, files }: Record<string, unknown>,
  openUpload: OpenUpload,
): Promise<FormData> {
  // The form must come from the same library that sends it, which is slow to load: the start doesn't wait for it.
  const { FormData } = await import('../shell/httpClient');
  const form = new FormData();
  for (const [name, value] of Object.entries(recordArg(fields))) {
    for (const text of Array.isArray(value) ? value : [value]) form.append(name, String(text));
  }
  for (const file of Array.isArray(files) ? files : []) {
    const { field, filename, mimeType, fileRef, bytes } = recordArg(file);
    // Text that a part's header can't hold becomes no type.
    const { type } = new Blob([], { type: textArg(mimeType) });
    const content = textArg(fileRef) ? await openUpload(fileRef, type) : copyOf(bytes, type);
    form.append(textArg(field), content, textArg(filename));
  }
  return form;
}

const isByteArray = (value: unknown): value is Uint8Array<ArrayBuffer> => value instanceof Uint8Array;

function copyOf(bytes: unknown, type: string): Blob {
  if (!isByteArray(bytes)) throw new Error('Missing upload bytes');
  return new Blob([bytes], { type });
}
