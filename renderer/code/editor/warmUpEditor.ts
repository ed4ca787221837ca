import { DEFAULT_EDITOR_PREFERENCES } from '../model/codeWorkspaceState';
import { EDITOR_OPTIONS, preferredOptions } from './editorOptions';
import { applyEditorTheme, editorTone } from './editorTheme';
import type { Monaco } from './loadEditor';

const TEXT = 'extends Node\n\n\nfunc _ready() -> void:\n\tprint("ready")\n';

const whenIdle = () => new Promise((resolve) => requestIdleCallback(resolve, { timeout: 10_000 }));

/**
 * Shows a text in an editor that nobody sees, a step at a time. Whatever an editor does for the first time takes three times
 * as long, which people would feel when they open their first file.
 */
export async function warmUpEditor(monaco: Monaco): Promise<void> {
  if (monaco.editor.getEditors().length > 0) return;
  applyEditorTheme(monaco, editorTone());
  // This loads the editor's styles, and the page applies them before the next step.
  await monaco.editor.colorize(TEXT, 'gdscript', {});
  await new Promise(requestAnimationFrame);
  await whenIdle();
  const editor = monaco.editor.create(document.createElement('div'), {
    ...EDITOR_OPTIONS,
    ...preferredOptions(DEFAULT_EDITOR_PREFERENCES),
    automaticLayout: false,
    dimension: { width: 800, height: 600 },
    model: null,
  });
  await whenIdle();
  const model = monaco.editor.createModel(TEXT, 'gdscript');
  editor.setModel(model);
  await new Promise(requestAnimationFrame);
  await whenIdle();
  editor.dispose();
  model.dispose();
  // Somebody may have opened a file meanwhile.
  monaco.keepHints();
}
