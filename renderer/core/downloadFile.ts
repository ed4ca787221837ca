const RELEASE_AFTER_MS = 1000;

/** Lets the browser save a file that the page made. */
export function downloadFile(name: string, content: Blob): void {
  const url = URL.createObjectURL(content);
  try {
    const link = document.createElement('a');
    link.href = url;
    link.download = name;
    link.click();
  } finally {
    // The browser reads the URL only after the click.
    setTimeout(() => URL.revokeObjectURL(url), RELEASE_AFTER_MS);
  }
}
