/** The system's error code (`ENOENT`), where the failure carries one. */
export const errorCode = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code;
