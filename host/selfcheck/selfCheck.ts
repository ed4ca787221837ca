import { join } from 'node:path';
import { errorMessage } from '../../shared/errorMessage';
import type { RuntimePaths } from '../runtimePaths';
import type { Shell } from '../shell/shell';
import type { CheckedPage } from './checkedPage';

/** What every check works with. */
export interface SelfCheck {
  shell: Shell;
  /** The main window's page. */
  page: CheckedPage;
  /** Holds the report, the pictures and, in `user-data`, the profile. */
  folder: string;
  productUrl: string;
  /** False when the connection-error page came instead. */
  loadProduct(): Promise<boolean>;
  runtimePaths: Pick<RuntimePaths, 'resolveDotnetHost'>;
}

export const userDataOf = ({ folder }: Pick<SelfCheck, 'folder'>, ...path: string[]): string =>
  join(folder, 'user-data', ...path);

export function demand(condition: unknown, complaint: string): asserts condition {
  if (!condition) throw new Error(complaint);
}

/** The message with which something fails; undefined when it succeeds. */
export async function failureOf(attempt: Promise<unknown>): Promise<string | undefined> {
  try {
    await attempt;
    return undefined;
  } catch (error) {
    return errorMessage(error);
  }
}
