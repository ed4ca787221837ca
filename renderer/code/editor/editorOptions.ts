import type { EditorPreferences } from '../model/codeWorkspaceState';
import type { Monaco } from './loadEditor';

type EditorOptions = NonNullable<Parameters<Monaco['editor']['create']>[1]>;

export const EDITOR_OPTIONS = {
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderWhitespace: 'selection',
  smoothScrolling: true,
  cursorBlinking: 'smooth',
  // Enter ends the line when the suggested word is typed already.
  acceptSuggestionOnEnter: 'smart',
  // EditContext, the browser's newer input API, doubles syllables with some Korean input methods.
  editContext: false,
  // Hover cards may overlap the panels beside the editor.
  fixedOverflowWidgets: true,
  // Rare line ends stay as they are, without a question.
  unusualLineTerminators: 'off',
  hideCursorInOverviewRuler: true,
  stickyScroll: { enabled: false },
  // The page's styles reach the editor's menu.
  useShadowDOM: false,
} satisfies EditorOptions;

export const editorFont = (fontSize: number) =>
  ({
    fontSize,
    lineHeight: Math.round((fontSize * 20) / 13),
    fontFamily: getComputedStyle(document.documentElement).getPropertyValue('--font-mono') || 'monospace',
  }) satisfies EditorOptions;

/** To be given when an editor is created: it measures each new font, and that forces a layout of the whole page. */
export const preferredOptions = ({ fontSize, tabSize, minimap, wordWrap }: EditorPreferences) =>
  ({
    ...editorFont(fontSize),
    tabSize,
    minimap: { enabled: minimap },
    wordWrap: wordWrap ? 'on' : 'off',
  }) satisfies EditorOptions;
