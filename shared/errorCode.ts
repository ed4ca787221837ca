/** The system's error code (`ENOENT`), where the failure carries one. Some failures of the network carry a number. */
export function errorCode(error: unknown): string | undefined {
  const code: unknown = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : undefined;
}
