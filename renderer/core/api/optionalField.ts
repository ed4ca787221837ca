import type { z } from 'zod';

/** A field that a reply may leave out. Services write that as `null` too; whoever reads it finds `undefined` for both. */
export const optionalField = <T extends z.ZodType>(schema: T) =>
  schema
    .nullish()
    .transform((value) => value ?? undefined)
    .optional();

/** The same with a fallback. */
export const fieldOr = <T extends z.ZodType>(schema: T, fallback: z.output<T>) =>
  optionalField(schema).transform((value) => value ?? fallback);
