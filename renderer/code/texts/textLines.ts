/** A text as a patch sees it: lines without their ends. */

/** Stands before the text of many files that Windows programs write; patches don't tell of it. */
export const BYTE_ORDER_MARK = '\uFEFF';

/** The empty text has no lines, and a line feed at the end begins none. */
export function splitLines(text: string): string[] {
  if (text === '') return [];
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  if (lines.at(-1) === '') lines.pop();
  return lines;
}

export function joinLines(lines: readonly string[], endsWithLineFeed: boolean): string {
  return lines.join('\n') + (endsWithLineFeed && lines.length > 0 ? '\n' : '');
}
