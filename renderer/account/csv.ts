import { downloadFile } from '../core/downloadFile';

const BYTE_ORDER_MARK = '\uFEFF';

/** Prevents CSV injection: spreadsheets run a cell that begins like a formula, unless a tab stands before it. */
const toCell = (text: string) => `"${text.replace(/^[=+\-@]/, '\t$&').replaceAll('"', '""')}"`;

export function toCsv(rows: readonly (readonly string[])[]): string {
  return BYTE_ORDER_MARK + rows.map((cells) => cells.map(toCell).join(',')).join('\r\n');
}

export function downloadCsv(text: string, fileName: string): void {
  downloadFile(fileName, new Blob([text], { type: 'text/csv;charset=utf-8' }));
}
