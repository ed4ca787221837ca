import type { Monaco } from './loadEditor';

type Monarch = Parameters<Monaco['languages']['setMonarchTokensProvider']>[1];

const KEYWORDS =
  'and in not or as break class class_name const continue elif else enum extends for func if match pass return self signal static super trait var void while yield';
const TYPES = 'bool int float String Vector2 Vector3 Node Object Array Dictionary';

const tokens = {
  defaultToken: '',
  tokenPostfix: '.gd',
  keywords: KEYWORDS.split(' '),
  types: TYPES.split(' '),
  operators: [...'=><+-*/%!&|:?'],
  tokenizer: {
    root: [
      [/[a-zA-Z_]\w*/, { cases: { '@keywords': 'keyword', '@types': 'type', '@default': 'identifier' } }],
      [/\d+\.\d+(?:[eE][-+]?\d+)?/, 'number.float'],
      [/\d+/, 'number'],
      [/"(?:[^"\\]|\\.)*$/, 'string.invalid'],
      [/"/, { token: 'string.quote', bracket: '@open', next: '@string' }],
      [/'[^']*'/, 'string'],
      [/#.*$/, 'comment'],
      [/[=><!~?:&|+\-*/^%]+/, { cases: { '@operators': 'operator', '@default': '' } }],
    ],
    string: [
      [/[^\\"]+/, 'string'],
      [/\\./, 'string.escape'],
      [/"/, { token: 'string.quote', bracket: '@close', next: '@pop' }],
    ],
  },
} satisfies Monarch;

/** A line that ends with ":", before a comment at most. Strings may hold "#". */
const BLOCK_START = /^(?:[^#"']|"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*')*:\s*(?:#.*)?$/;

/** Teaches the editor GDScript, which it doesn't know by itself. */
export function registerGdscriptLanguage({ languages }: Monaco): void {
  if (languages.getLanguages().some(({ id }) => id === 'gdscript')) return;
  languages.register({ id: 'gdscript', extensions: ['.gd'], aliases: ['GDScript'] });
  languages.setMonarchTokensProvider('gdscript', tokens);
  const pairs = [
    ['{', '}'],
    ['[', ']'],
    ['(', ')'],
  ] satisfies [string, string][];
  languages.setLanguageConfiguration('gdscript', {
    comments: { lineComment: '#' },
    brackets: pairs,
    onEnterRules: [{ beforeText: BLOCK_START, action: { indentAction: languages.IndentAction.Indent } }],
    autoClosingPairs: [...pairs, ['"', '"'], ["'", "'"]].map(([open = '', close = '']) => ({ open, close })),
  });
  // Where only the words of the file are suggested, Enter behind "pass" would take "passive". For all languages, or those words
  // would make way for these.
  languages.registerCompletionItemProvider('*', {
    provideCompletionItems: (model, position) => {
      const keywords = model.getLanguageId() === 'gdscript' ? [...tokens.keywords, 'true', 'false', 'null'] : [];
      const { startColumn, endColumn } = model.getWordUntilPosition(position);
      const { lineNumber } = position;
      const range = { startLineNumber: lineNumber, endLineNumber: lineNumber, startColumn, endColumn };
      const kind = languages.CompletionItemKind.Keyword;
      return { suggestions: keywords.map((label) => ({ label, insertText: label, kind, range })) };
    },
  });
}
