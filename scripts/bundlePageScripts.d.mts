/**
 * Resolves to the bundled scripts' source text, not to paths; writing it anywhere is left to the
 * caller.
 */
export function bundlePageScripts(): Promise<{ isolated: string; page: string }>;
