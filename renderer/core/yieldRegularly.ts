const LONGEST_MS = 8;

/**
 * For long work on the page's thread: whoever awaits the result between its steps leaves time for frames and keys. A
 * message comes sooner than any timer, also while the window is hidden.
 */
export function yieldRegularly(): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < LONGEST_MS) return;
    const { port1, port2 } = new MessageChannel();
    await new Promise((resolve) => {
      port1.onmessage = resolve;
      port2.postMessage(null);
    });
    port1.close();
    since = performance.now();
  };
}
