/** What a failure says about itself. Anything can be thrown; what isn't an error is shown as text. */
export const errorMessage = (error: unknown): string => (error instanceof Error ? error.message : String(error));
