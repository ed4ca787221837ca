import { useCallback, useEffect, useMemo, useState } from 'react';
import { pathOfEditorUri } from '../editor/editorUris';
import { loadEditorApi, type Monaco } from '../editor/loadEditor';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import { type CodeDiagnostic, countDiagnosticsByFile, diagnosticCountsFor } from '../model/codeDiagnostic';
import { diagnosticKey, toFileUri } from '../model/fileUri';
import { markerSeverityOf, severityOfMarker } from './severities';
import { useLanguageServerSession } from './useLanguageServerSession';

/** The owner of the language servers' markers; all others are the editor's own. */
const MARKER_OWNER = 'quorvel-lsp';

/** Marks in the editor's texts what the language server found. */
export function applyDiagnosticMarkers(monaco: Monaco, diagnostics: readonly CodeDiagnostic[]): void {
  const byFile = new Map<string, CodeDiagnostic[]>();
  for (const diagnostic of diagnostics) {
    const key = diagnosticKey(diagnostic.fileUri);
    byFile.set(key, [...(byFile.get(key) ?? []), diagnostic]);
  }
  for (const model of monaco.editor.getModels()) {
    const found = byFile.get(pathOfEditorUri(model.uri).toLowerCase()) ?? [];
    monaco.editor.setModelMarkers(
      model,
      MARKER_OWNER,
      found.map(({ severity, message, line, column, endLine = line, endColumn = column + 1, source }) => ({
        severity: markerSeverityOf(monaco, severity),
        message,
        startLineNumber: line,
        startColumn: column,
        endLineNumber: endLine,
        endColumn,
        source,
      })),
    );
  }
}

/** What the editor itself found in the files below a folder. */
export function collectBuiltinMarkers(monaco: Monaco, root: string): CodeDiagnostic[] {
  const folder = `${root.replaceAll('\\', '/').replace(/\/+$/, '').toLowerCase()}/`;
  return monaco.editor.getModelMarkers({}).flatMap((marker) => {
    const path = pathOfEditorUri(marker.resource);
    const isOwn = marker.owner !== MARKER_OWNER && marker.resource.scheme === 'file';
    if (!isOwn || !path.toLowerCase().startsWith(folder)) return [];
    const { message, code } = marker;
    return {
      fileUri: marker.resource.toString(),
      fileName: path.slice(path.lastIndexOf('/') + 1),
      line: marker.startLineNumber,
      column: marker.startColumn,
      endLine: marker.endLineNumber,
      endColumn: marker.endColumn,
      message,
      source: marker.source ?? marker.owner,
      code: typeof code === 'object' ? code.value : code,
      severity: severityOfMarker(monaco, marker.severity),
    };
  });
}

const NONE: readonly CodeDiagnostic[] = [];

/** The same, kept up to date. */
function useBuiltinMarkers(root: string): readonly CodeDiagnostic[] {
  const [found, setFound] = useState({ root, diagnostics: NONE });
  useEffect(() => {
    let stop = () => {};
    let isOver = false;
    const listen = (monaco: Monaco) => {
      if (isOver) return;
      const collect = () => {
        const diagnostics = collectBuiltinMarkers(monaco, root);
        // Most changes are the language server's markers: they need no render.
        const isStillEmpty = (known: typeof found) =>
          known.root === root && known.diagnostics.length + diagnostics.length === 0;
        setFound((known) => (isStillEmpty(known) ? known : { root, diagnostics }));
      };
      collect();
      const listener = monaco.editor.onDidChangeMarkers(collect);
      stop = () => listener.dispose();
    };
    // Without the editor there is nothing that it could find.
    loadEditorApi().then(listen, () => {});
    return () => {
      isOver = true;
      stop();
    };
  }, [root]);
  return found.root === root ? found.diagnostics : NONE;
}

/** Marks problems in the editor and counts them for the tabs. */
export function useDiagnostics({ rootPath, language }: Pick<OpenCodeFolder, 'rootPath' | 'language'>) {
  const { diagnostics } = useLanguageServerSession(language);
  const builtin = useBuiltinMarkers(rootPath);
  const counts = useMemo(() => countDiagnosticsByFile([...diagnostics, ...builtin]), [diagnostics, builtin]);
  const mark = useCallback(() => {
    loadEditorApi().then(
      (monaco) => applyDiagnosticMarkers(monaco, language.state.getState().diagnostics),
      () => {},
    );
  }, [language]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it marks what was found last.
  useEffect(mark, [mark, diagnostics]);
  return { countsOf: (id: string) => diagnosticCountsFor(counts, toFileUri(id)), mark };
}
