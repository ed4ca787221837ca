import type { TextModel } from '../editor/loadEditor';

/** What the editor's texts offer besides their declared interface. */
export interface TextWithHistory extends TextModel {
  canUndo(): boolean;
  canRedo(): boolean;
  undo(): void;
  redo(): void;
}
