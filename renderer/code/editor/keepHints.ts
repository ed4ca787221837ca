import { setHoverDelegateFactory } from 'monaco-editor/base/browser/ui/hover/hoverDelegateFactory.js';
import { StandaloneServices } from 'monaco-editor/editor/standalone/browser/standaloneServices.js';
import { WorkbenchHoverDelegate } from 'monaco-editor/platform/hover/browser/hover.js';

/**
 * To be called after an editor was disposed while another stays. All menus and lists take their tooltips from the
 * editor that was created last, and without it the context menu and the list of commands don't open.
 */
export function keepHints(): void {
  const services = StandaloneServices.initialize({});
  setHoverDelegateFactory((placement, instantHover) =>
    services.createInstance(WorkbenchHoverDelegate, placement, { instantHover }, {}),
  );
}
