/**
 * Lets a confirmed navigation through the guard that asked about it. Such a navigation changes the route, and the history
 * hands every change of route to the guards again, while the workspace may still call itself unsaved.
 */
export function createConfirmedPass() {
  let open = false;
  return {
    isOpen: () => open,
    run(navigation: () => void) {
      open = true;
      try {
        navigation();
      } finally {
        open = false;
      }
    },
  };
}
