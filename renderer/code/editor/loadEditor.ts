// Brings the source editor into the page when it is first needed.
import { getCurrentLanguage } from '../../text';
import { preloadWhenIdle } from '../../ui';
import { warmUpEditor } from './warmUpEditor';

export type Monaco = typeof import('./monaco');
export type SourceEditor = ReturnType<Monaco['editor']['create']>;
export type TextModel = ReturnType<Monaco['editor']['createModel']>;

let api: Promise<Monaco> | undefined;
let component: Promise<Monaco> | undefined;

/** The editor's module alone, to read and set markers in texts. */
export function loadEditorApi(): Promise<Monaco> {
  api ??= importEditor().catch((error: unknown) => {
    api = undefined;
    throw error;
  });
  return api;
}

async function importEditor(): Promise<Monaco> {
  await importTexts();
  return import('./monaco');
}

/** The editor reads its texts while its modules load. */
async function importTexts(): Promise<void> {
  const language = getCurrentLanguage().slice(0, 2);
  if (language === 'ko') await import('monaco-editor/nls/lang/ko.js');
  if (language === 'fr') await import('monaco-editor/nls/lang/fr.js');
}

/** Chunks of like size: each adds what the ones before it don't have. */
const PIECES = [
  () => import('monaco-editor/editor/common/model/textModel.js'),
  () => import('monaco-editor/editor/browser/view.js'),
  () => import('monaco-editor/editor/browser/widget/diffEditor/diffEditorWidget.js'),
  () => import('monaco-editor/editor/standalone/browser/standaloneServices.js'),
  () => import('monaco-editor/editor/contrib/inlineCompletions/browser/inlineCompletions.contribution.js'),
  () => import('monaco-editor/features/register.all.js'),
];

// Four megabytes would keep the first person waiting who opens a file. In one piece they would halt the page for as long,
// just when somebody who has signed in begins to click.
for (const importPiece of PIECES) preloadWhenIdle(() => importTexts().then(importPiece));
preloadWhenIdle(loadEditorComponent);
preloadWhenIdle(() => loadEditorComponent().then(warmUpEditor));

/** The editor with all that a text needs. A failure isn't cached: the next call tries again. */
export function loadEditorComponent(): Promise<Monaco> {
  component ??= setUpEditor().catch((error: unknown) => {
    component = undefined;
    throw error;
  });
  return component;
}

async function setUpEditor(): Promise<Monaco> {
  const [monaco, { createEditorWorker }, { registerGdscriptLanguage }, { setLanguageDefaults }] = await Promise.all([
    loadEditorApi(),
    import('./editorWorkers'),
    import('./gdscriptLanguage'),
    import('./languageDefaults'),
  ]);
  // The global in which the editor looks for its workers.
  Object.assign(globalThis, {
    MonacoEnvironment: { getWorker: (_: string, label: string) => createEditorWorker(label) },
  });
  registerGdscriptLanguage(monaco);
  setLanguageDefaults(monaco);
  return monaco;
}
