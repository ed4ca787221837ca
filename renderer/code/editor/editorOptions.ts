import type { EditorPreferences } from '../model/codeWorkspaceState';
import type { Monaco } from './loadEditor';

type EditorOptions = NonNullable<Parameters<Monaco['editor']['create']>[1]>;

export const EDITOR_OPTIONS = {
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderWhitespace: 'selection',
  smoothScrolling: true,
  cursorBlinking: 'smooth',
  // Enter ends a line whose last word stands there whole.
  acceptSuggestionOnEnter: 'smart',
  // The newer way of taking in text doubles syllables with some Korean input methods.
  editContext: false,
  // Cards may reach over the panels beside the editor.
  fixedOverflowWidgets: true,
  // Rare line ends stay as they are, without a question.
  unusualLineTerminators: 'off',
  hideCursorInOverviewRuler: true,
  stickyScroll: { enabled: false },
  // Its menu is drawn like the others.
  useShadowDOM: false,
} satisfies EditorOptions;

export const editorFont = (fontSize: number) =>
  ({
    fontSize,
    lineHeight: Math.round((fontSize * 20) / 13),
    fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-mono') || 'monospace',
  }) satisfies EditorOptions;

/** An editor is made with them: it measures each font that it is given, and that lays out the whole page. */
export const preferredOptions = ({ fontSize, tabSize, minimap, wordWrap }: EditorPreferences) =>
  ({
    ...editorFont(fontSize),
    tabSize,
    minimap: { enabled: minimap },
    wordWrap: wordWrap ? 'on' : 'off',
  }) satisfies EditorOptions;
