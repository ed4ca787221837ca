/** The worker for what the editor calls by this label. Without one it would check files on the main thread. */
export function createEditorWorker(label: string): Worker {
  // The bundler finds a worker only when its URL stands inside the call.
  switch (label) {
    case 'json':
      return new Worker(new URL('monaco-editor/language/json/json.worker.js', import.meta.url), { type: 'module' });
    case 'css':
    case 'scss':
    case 'less':
      return new Worker(new URL('monaco-editor/language/css/css.worker.js', import.meta.url), { type: 'module' });
    case 'html':
    case 'handlebars':
    case 'razor':
      return new Worker(new URL('monaco-editor/language/html/html.worker.js', import.meta.url), { type: 'module' });
    case 'typescript':
    case 'javascript':
      return new Worker(new URL('monaco-editor/language/typescript/ts.worker.js', import.meta.url), { type: 'module' });
    default:
      return new Worker(new URL('monaco-editor/editor/editor.worker.js', import.meta.url), { type: 'module' });
  }
}
