// Refusals of the system, as Node.js words them: the code, what it means, the call and its paths.
import { getSystemErrorMap } from 'node:util';

interface Refusal {
  code?: unknown;
  syscall?: string;
  path?: string;
  dest?: string;
}

const MEANINGS: ReadonlyMap<unknown, string> = new Map(getSystemErrorMap().values());

function wordsFor({ code, syscall, path, dest }: Refusal): string {
  const meaning = MEANINGS.get(code);
  return `${code}: ${meaning ? `${meaning}, ` : ''}${syscall} '${path}'${dest === undefined ? '' : ` -> '${dest}'`}`;
}

/** A failure in the form in which the system tells its own. */
export function systemError(code: string, syscall: string, path: string): Error {
  const refusal = { code, syscall, path };
  return Object.assign(new Error(wordsFor(refusal)), refusal);
}

/** Only the message of a failure reaches the page: it names the code and the paths as the host has corrected them. */
export function withOwnWords(error: unknown): unknown {
  if (!(error instanceof Error)) return error;
  const refusal = error as Refusal;
  if (refusal.path !== undefined && /^[A-Z_]+: /.test(error.message)) error.message = wordsFor(refusal);
  return error;
}
