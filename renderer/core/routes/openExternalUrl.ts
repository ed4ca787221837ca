/** Opens a page outside the application: the host hands every window that is asked for to the system's browser. */
export function openExternalUrl(address: string): void {
  window.open(address, '_blank', 'noopener,noreferrer');
}
