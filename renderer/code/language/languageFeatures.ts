// What the editor asks a language server: hover texts, completions, definitions, renames and fixes.
import { CancellationTokenSource, type MessageConnection } from 'vscode-jsonrpc/browser';
import type {
  CodeAction,
  Command,
  CompletionItem,
  CompletionList,
  Definition,
  Hover,
  LocationLink,
  MarkedString,
  MarkupContent,
  Range,
  ServerCapabilities,
  TextEdit,
  WorkspaceEdit,
} from 'vscode-languageserver-protocol';
import { failureText } from '../../ui';
import { editorUriOf, pathOfEditorUri } from '../editor/editorUris';
import type { Monaco, TextModel } from '../editor/loadEditor';
import { diagnosticKey, toFileUri, uriToPath } from '../model/fileUri';
import { severityNumber, severityOfMarker } from './severities';

type Languages = Monaco['languages'];
type Provider<Register extends keyof Languages> = Languages[Register] extends (
  selector: never,
  provider: infer P,
) => unknown
  ? P
  : never;
type EditorRange = ReturnType<TextModel['getFullModelRange']>;
type EditorPosition = Parameters<Provider<'registerHoverProvider'>['provideHover']>[1];
type EditorToken = Parameters<Provider<'registerHoverProvider'>['provideHover']>[2];

/** A server can fall silent while its connection stands: nobody waits longer for an answer. */
const ANSWER_TIMEOUT_MS = 30_000;

/** In the protocol's order, from 1. The editor has a kind of the same name for each. */
const COMPLETION_KINDS = [
  ...(['Text', 'Method', 'Function', 'Constructor', 'Field', 'Variable', 'Class', 'Interface', 'Module'] as const),
  ...(['Property', 'Unit', 'Value', 'Enum', 'Keyword', 'Snippet', 'Color', 'File', 'Reference', 'Folder'] as const),
  ...(['EnumMember', 'Constant', 'Struct', 'Event', 'Operator', 'TypeParameter'] as const),
];

/** Installs what the server offers for the files below its root; the result removes it all. */
export function registerLanguageFeatures(
  monaco: Monaco,
  connection: Pick<MessageConnection, 'sendRequest'>,
  languageId: string,
  rootUri: string,
  capabilities: ServerCapabilities,
  onEdit: (edit: WorkspaceEdit) => void,
): () => void {
  const { languages } = monaco;
  const installed: { dispose(): void }[] = [];
  const root = `${diagnosticKey(rootUri).replace(/\/$/, '')}/`;

  /** null where there is no answer, or a stale one. */
  async function request<Answer>(
    model: TextModel,
    token: EditorToken,
    method: string,
    params: object,
  ): Promise<Answer | null> {
    const path = pathOfEditorUri(model.uri);
    if (!path.toLowerCase().startsWith(root) || token.isCancellationRequested) return null;
    const version = model.getVersionId();
    const source = new CancellationTokenSource();
    const cancelling = token.onCancellationRequested(() => source.cancel());
    let timer: ReturnType<typeof setTimeout> | undefined;
    try {
      const answer = await Promise.race([
        connection.sendRequest<Answer | null>(
          method,
          { textDocument: { uri: toFileUri(path) }, ...params },
          source.token,
        ),
        new Promise<null>((resolve) => {
          source.token.onCancellationRequested(() => resolve(null));
          timer = setTimeout(() => source.cancel(), ANSWER_TIMEOUT_MS);
        }),
      ]);
      const isStale = source.token.isCancellationRequested || model.isDisposed() || model.getVersionId() !== version;
      return isStale ? null : answer;
    } finally {
      clearTimeout(timer);
      cancelling.dispose();
    }
  }

  /** Servers refuse what they can't tell; to the user that is no answer. */
  const ask: typeof request = (...question) => request<never>(...question).catch(() => null);

  if (capabilities.hoverProvider) {
    const provider: Provider<'registerHoverProvider'> = {
      provideHover: async (model, position, token) => {
        const place = { position: toPosition(position) };
        const hover = await ask<Hover>(model, token, 'textDocument/hover', place);
        if (!hover) return null;
        const contents = [hover.contents].flat().map((item) => ({ value: textOf(item), isTrusted: false }));
        return { contents, range: hover.range && toEditorRange(hover.range) };
      },
    };
    installed.push(languages.registerHoverProvider(languageId, provider));
  }

  if (capabilities.completionProvider) {
    const provider: Provider<'registerCompletionItemProvider'> = {
      triggerCharacters: capabilities.completionProvider.triggerCharacters,
      provideCompletionItems: async (model, position, { triggerKind, triggerCharacter }, token) => {
        const answer = await ask<CompletionItem[] | CompletionList>(model, token, 'textDocument/completion', {
          position: toPosition(position),
          context: { triggerKind: triggerKind + 1, triggerCharacter },
        });
        if (!answer) return null;
        const { items, isIncomplete = false } = Array.isArray(answer) ? { items: answer } : answer;
        const word = wordBefore(model, position);
        return { incomplete: isIncomplete, suggestions: items.map((item) => toSuggestion(languages, item, word)) };
      },
    };
    installed.push(languages.registerCompletionItemProvider(languageId, provider));
  }

  if (capabilities.definitionProvider) {
    const provider: Provider<'registerDefinitionProvider'> = {
      provideDefinition: async (model, position, token) => {
        const place = { position: toPosition(position) };
        const found = await ask<Definition | LocationLink[]>(model, token, 'textDocument/definition', place);
        return [found ?? []].flat().map((target) => {
          const [uri, range] =
            'targetUri' in target ? [target.targetUri, target.targetSelectionRange] : [target.uri, target.range];
          const isHere = diagnosticKey(uri) === pathOfEditorUri(model.uri).toLowerCase();
          return { uri: isHere ? model.uri : editorUriOf(monaco, uriToPath(uri)), range: toEditorRange(range) };
        });
      },
    };
    installed.push(languages.registerDefinitionProvider(languageId, provider));
  }

  if (capabilities.renameProvider) {
    const provider: Provider<'registerRenameProvider'> = {
      provideRenameEdits: async (model, position, newName, token) => {
        const params = { position: toPosition(position), newName };
        try {
          const edit = await request<WorkspaceEdit>(model, token, 'textDocument/rename', params);
          if (edit) onEdit(edit);
          // The editor would announce an empty edit as a successful rename, and people have yet to approve it.
          return null;
        } catch (error) {
          return { edits: [], rejectReason: failureText(error) };
        }
      },
    };
    installed.push(languages.registerRenameProvider(languageId, provider));
  }

  if (capabilities.codeActionProvider) {
    const commandId = `quorvel.reviewLanguageEdit.${languageId}.${Math.random().toString(36).slice(2)}`;
    installed.push(monaco.editor.registerCommand(commandId, (_, edit: WorkspaceEdit) => onEdit(edit)));
    const provider: Provider<'registerCodeActionProvider'> = {
      provideCodeActions: async (model, range, { only }, token) => {
        const markers = monaco.editor
          .getModelMarkers({ resource: model.uri })
          .filter((marker) => monaco.Range.areIntersectingOrTouching(marker, range));
        const diagnostics = markers.map((marker) => ({
          range: toRange(marker),
          message: marker.message,
          source: marker.source,
          code: typeof marker.code === 'object' ? marker.code.value : marker.code,
          severity: severityNumber(severityOfMarker(monaco, marker.severity)),
        }));
        const answer = await ask<(Command | CodeAction)[]>(model, token, 'textDocument/codeAction', {
          range: toRange(range),
          context: { diagnostics, ...(only && { only: [only] }) },
        });
        const actions = (answer ?? []).flatMap((action) =>
          'edit' in action && action.edit
            ? [{ ...titled(action), command: { id: commandId, title: action.title, arguments: [action.edit] } }]
            : [],
        );
        return { actions, dispose() {} };
      },
    };
    installed.push(languages.registerCodeActionProvider(languageId, provider));
  }

  return () => {
    for (const each of installed.splice(0)) each.dispose();
  };
}

const titled = ({ title, kind }: CodeAction) => ({ title, kind });

const textOf = (text: string | MarkupContent | MarkedString): string => (typeof text === 'string' ? text : text.value);

const toPosition = ({ lineNumber, column }: EditorPosition) => ({ line: lineNumber - 1, character: column - 1 });

const toRange = (
  range: Pick<EditorRange, 'startLineNumber' | 'startColumn' | 'endLineNumber' | 'endColumn'>,
): Range => ({
  start: { line: range.startLineNumber - 1, character: range.startColumn - 1 },
  end: { line: range.endLineNumber - 1, character: range.endColumn - 1 },
});

const toEditorRange = ({ start, end }: Range) => ({
  startLineNumber: start.line + 1,
  startColumn: start.character + 1,
  endLineNumber: end.line + 1,
  endColumn: end.character + 1,
});

function wordBefore(model: TextModel, position: EditorPosition) {
  const { startColumn } = model.getWordUntilPosition(position);
  const { lineNumber, column } = position;
  return { startLineNumber: lineNumber, startColumn, endLineNumber: lineNumber, endColumn: column };
}

function toSuggestion(languages: Languages, item: CompletionItem, word: ReturnType<typeof wordBefore>) {
  const { label, kind = 1, detail, documentation, textEdit, insertText, insertTextFormat, additionalTextEdits } = item;
  const isSnippet = insertTextFormat === 2;
  return {
    label,
    kind: languages.CompletionItemKind[COMPLETION_KINDS[kind - 1] ?? 'Text'],
    detail,
    documentation: documentation && textOf(documentation),
    filterText: item.filterText,
    sortText: item.sortText,
    insertText: textEdit?.newText ?? insertText ?? label,
    insertTextRules: isSnippet ? languages.CompletionItemInsertTextRule.InsertAsSnippet : undefined,
    range: textEdit && 'range' in textEdit ? toEditorRange(textEdit.range) : word,
    additionalTextEdits: additionalTextEdits?.map(({ range, newText }: TextEdit) => ({
      range: toEditorRange(range),
      text: newText,
    })),
  };
}
