// Reads the forms that generations are asked for with. What a form doesn't offer is refused, so that a misspelt field
// is never passed over in silence.
import type { Context } from 'hono';
import sharp from 'sharp';
import { z } from 'zod';
import { parsed, refuse } from '../http';

const LONGEST_PROMPT = 10_000;
const LARGEST_PICTURE = 30 * 1024 * 1024;

const id = z.coerce.number().int().positive().optional();
/** The project and the work channel that a generation belongs to. */
export const ids = { projectId: id, workChannelId: id };

export const prompt = z.string().max(LONGEST_PROMPT).regex(/\S/, 'is empty');

/** "2048x1152" */
export const aspectRatio = z
  .enum(['1024x1024', '1536x1024', '1024x1536', '2048x2048', '2048x1152', '1152x2048'])
  .transform((size) => {
    const [width = 0, height = 0] = size.split('x').map(Number);
    return { width, height };
  });

/** The answers to the questions before a generation, as JSON text. */
export const answers = z
  .string()
  .transform((text, context) => {
    try {
      return JSON.parse(text) as unknown;
    } catch {
      context.addIssue({ code: 'custom', message: 'is not JSON' });
      return z.NEVER;
    }
  })
  .pipe(z.record(z.string(), z.union([z.string(), z.number()])));

export interface Picture {
  name: string;
  type: string;
  bytes: Uint8Array<ArrayBuffer>;
}

/** `pictures` names the fields that take pictures, and how many each. */
export async function readForm<T>(
  c: Context,
  schema: z.ZodType<T>,
  pictures: Record<string, number>,
): Promise<{ fields: T; pictures: Record<string, Picture[]> }> {
  const texts: Record<string, string> = {};
  const files: Record<string, Picture[]> = {};
  for (const [name, value] of (await formOf(c)).entries()) {
    if (typeof value === 'string') {
      if (name in texts) refuse(400, `${name}: was sent twice`);
      texts[name] = value;
      continue;
    }
    if (!(name in pictures)) refuse(400, `${name}: no file is expected here`);
    const known = [...(files[name] ?? []), await readPicture(name, value)];
    files[name] = known;
    if (known.length > pictures[name]!) refuse(400, `${name}: at most ${pictures[name]} files`);
  }
  return { fields: parsed(schema, texts), pictures: files };
}

async function formOf(c: Context): Promise<FormData> {
  try {
    return await c.req.formData();
  } catch {
    return refuse(400, 'The request is not a form.');
  }
}

async function readPicture(field: string, file: File): Promise<Picture> {
  if (file.size > LARGEST_PICTURE) refuse(413, `${field}: ${file.name} is too large`);
  const bytes = new Uint8Array(await file.arrayBuffer());
  try {
    await sharp(bytes).metadata();
  } catch {
    refuse(400, `${field}: ${file.name} is not a picture that can be read`);
  }
  return { name: file.name, type: file.type, bytes };
}
