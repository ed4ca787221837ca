import type { Op } from '../shared/bridge';
import type { PageSender } from './shell/shell';

/** Arguments as the page sent them: the names are known, the values are not to be trusted. */
export type UntrustedArgs<Args> = { readonly [K in keyof Args]?: unknown };

/** One function for each operation of a family; the dispatcher finds an operation's manager by this table's keys. */
export type OpHandlers<Ops> = {
  readonly [K in keyof Ops]: Ops[K] extends Op<infer Args, infer Result>
    ? (args: UntrustedArgs<Args>, page: PageSender) => Result | Promise<Result>
    : never;
};

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** A missing or malformed record counts as an empty one. */
export const recordArg = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});

/** A missing argument counts as the empty text. */
export const textArg = (value: unknown): string => (value === undefined || value === null ? '' : String(value));
