// Reads records of the agent service: their fields may have either spelling, and what can't be read counts as missing.

export type Fields = Record<string, unknown>;

export function asFields(value: unknown): Fields | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Fields) : null;
}

/** The first of these fields that holds a text; "" is none. */
export function textOf(fields: Fields, ...names: string[]): string | null {
  const found = names.map((name) => fields[name]).find((value) => typeof value === 'string' && value !== '');
  return (found as string | undefined) ?? null;
}

export function numberOf(fields: Fields, ...names: string[]): number | null {
  return (names.map((name) => fields[name]).find(Number.isFinite) as number | undefined) ?? null;
}

export function listOf(fields: Fields, ...names: string[]): unknown[] | null {
  return (names.map((name) => fields[name]).find(Array.isArray) as unknown[] | undefined) ?? null;
}

/** The members that can be read; the others are left out. */
export function readEach<T>(list: readonly unknown[] | null, read: (fields: Fields) => T | null): T[] {
  return (list ?? []).flatMap((member) => {
    const fields = asFields(member);
    return (fields && read(fields)) ?? [];
  });
}

/** Without the fields that are missing. */
export function present<T extends object>(fields: { [Name in keyof T]: T[Name] | null | undefined }): T {
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value != null)) as T;
}
