/** Why the system refused something (`ENOENT`, `ENOSPC`), where the failure says so. */
export const errorCode = (error: unknown): string | undefined => {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : undefined;
};
