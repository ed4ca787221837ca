const BYTE_ORDER_MARK = '\uFEFF';
const RELEASE_AFTER_MS = 1000;

/** Spreadsheets run a cell that begins like a formula, unless a tab stands before it. */
const toCell = (text: string) => `"${text.replace(/^[=+\-@]/, '\t$&').replaceAll('"', '""')}"`;

export function toCsv(rows: readonly (readonly string[])[]): string {
  return BYTE_ORDER_MARK + rows.map((cells) => cells.map(toCell).join(',')).join('\r\n');
}

export function downloadCsv(text: string, fileName: string): void {
  const url = URL.createObjectURL(new Blob([text], { type: 'text/csv;charset=utf-8' }));
  try {
    const link = document.createElement('a');
    link.href = url;
    link.download = fileName;
    link.click();
  } finally {
    // The browser reads it after the click.
    setTimeout(() => URL.revokeObjectURL(url), RELEASE_AFTER_MS);
  }
}
