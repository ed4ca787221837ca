/** A step that fails leaves the session as it was. */
export function attempt(step: Promise<unknown>): void {
  step.catch((error: unknown) => console.warn('Could not change the curation session.', error));
}
