import { setHoverDelegateFactory } from 'monaco-editor/base/browser/ui/hover/hoverDelegateFactory.js';
import { StandaloneServices } from 'monaco-editor/editor/standalone/browser/standaloneServices.js';
import { WorkbenchHoverDelegate } from 'monaco-editor/platform/hover/browser/hover.js';

/**
 * After an editor was closed while another stays. All menus and lists take their hints from the editor that was made last,
 * and without it the menu at a right click and the list of commands stay away.
 */
export function keepHints(): void {
  const services = StandaloneServices.initialize({});
  setHoverDelegateFactory((placement, instantHover) =>
    services.createInstance(WorkbenchHoverDelegate, placement, { instantHover }, {}),
  );
}
