import { z } from 'zod';

/** The small values that the records of a project are made of. */

export const IsoDateTime = z.iso.datetime({ offset: true });
export const PositiveInt = z.int().positive();
export const NonEmptyText = z.string().min(1);

const JsonValue = z.json();
export const JsonMap = z.record(z.string(), JsonValue);
export type JsonMap = z.infer<typeof JsonMap>;

export const Audit = z.object({ createdAt: IsoDateTime, updatedAt: IsoDateTime });
export type Audit = z.infer<typeof Audit>;

export const OutputKind = z.enum([
  'image',
  'model3d',
  'texture',
  'audio',
  'spritesheet',
  'document',
  'code',
  'archive',
  'json',
  'unknown',
]);
export type OutputKind = z.infer<typeof OutputKind>;

export function nowIso(): string {
  return new Date().toISOString();
}

export function newAudit(): Audit {
  const now = nowIso();
  return { createdAt: now, updatedAt: now };
}

export function touched({ createdAt }: Audit): Audit {
  return { createdAt, updatedAt: nowIso() };
}

/** An upgrade of older records, run before they are validated. What isn't an object fails there. */
export function upgradeWith(upgrade: (record: Record<string, unknown>) => Record<string, unknown>) {
  return (value: unknown) =>
    typeof value === 'object' && value !== null && !Array.isArray(value)
      ? upgrade(value as Record<string, unknown>)
      : value;
}

/** Reads a field of legacy records, which name their work channel there, under its present name. */
export function renamedField(from: string, to: string) {
  return upgradeWith(({ [from]: earlier, ...record }) =>
    record[to] === undefined && earlier !== undefined ? { ...record, [to]: earlier } : record,
  );
}
