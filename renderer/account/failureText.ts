/** What a failure says itself, or the given text where it says nothing. */
export const failureText = (error: unknown, fallback: string): string =>
  error instanceof Error && error.message ? error.message : fallback;
