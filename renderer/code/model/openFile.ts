/** An open text, or a picture: a tab of the editor. */
export interface OpenFile {
  /** The id of its `ExplorerNode`. */
  id: string;
  name: string;
  content: string;
  /** As last read or saved. */
  savedContent: string;
  /** A picture's data URL: such a tab has no text. */
  previewSrc?: string;
  /** Why it can't be changed: saving would destroy the file. Only one in another encoding can be read. */
  readonlyReason?: 'encoding' | 'size' | 'type';
}

export const isFileDirty = ({ content, savedContent }: OpenFile): boolean => content !== savedContent;

/** A comparison that the editor shows in its place. */
export interface DiffReview {
  /** From the code folder. */
  path: string;
  original: string;
  modified: string;
  error?: string;
}

/** A place in a text; lines and columns count from 1. */
export interface TextPlace {
  line: number;
  column?: number;
  endLine?: number;
  endColumn?: number;
}
