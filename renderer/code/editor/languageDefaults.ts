import type { Monaco } from './loadEditor';

/** "Cannot find module", in its three forms. */
const MISSING_MODULE = [2307, 2792, 7016];

/** Sets the editor's own languages to files of a folder of which it sees no more than the open ones. */
export function setLanguageDefaults({ jsonDefaults, typescriptDefaults, javascriptDefaults, JsxEmit }: Monaco): void {
  for (const defaults of [typescriptDefaults, javascriptDefaults]) {
    defaults.setCompilerOptions({ ...defaults.getCompilerOptions(), jsx: JsxEmit.Preserve });
    defaults.setDiagnosticsOptions({ ...defaults.getDiagnosticsOptions(), diagnosticCodesToIgnore: MISSING_MODULE });
  }
  jsonDefaults.setDiagnosticsOptions({ ...jsonDefaults.diagnosticsOptions, allowComments: true, comments: 'ignore' });
}
