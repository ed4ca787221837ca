import type { Monaco } from './loadEditor';

export const EDITOR_OPTIONS = {
  automaticLayout: true,
  scrollBeyondLastLine: false,
  renderWhitespace: 'selection',
  smoothScrolling: true,
  cursorBlinking: 'smooth',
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
} satisfies Parameters<Monaco['editor']['create']>[1];
