import type { Shortcut } from '../../ui';

/** The workbench's keys beside those of the source editor. They count where their part of the workbench has the focus. */
export const codeShortcuts = {
  // Wherever the focus is
  save: { keys: ['Mod+S', 'Ctrl+S'] },

  // The files of the project
  selectAll: { keys: ['Mod+A', 'Ctrl+A'] },
  rename: { keys: 'F2' },
  // Small keyboards of Macs have no Delete.
  delete: { keys: ['Delete', 'Backspace', 'Mod+Backspace'] },

  // Open files
  closeTab: { keys: ['Delete', 'Backspace'] },
  moveTabBack: { keys: 'Ctrl+Shift+PageUp' },
  moveTabOn: { keys: 'Ctrl+Shift+PageDown' },

  // Terminals
  interrupt: { keys: 'Ctrl+C' },
  copySelection: { keys: 'Ctrl+Shift+C' },
  // The source editor has the same.
  releaseTab: { keys: /mac/i.test(navigator.platform) ? ['Ctrl+Shift+M', 'Ctrl+M'] : 'Ctrl+M' },
} satisfies Record<string, Pick<Shortcut, 'keys'>>;
