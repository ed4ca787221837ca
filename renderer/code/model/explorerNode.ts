/** An entry of the code folder. Never changed in place: every change makes a new tree. */
export interface ExplorerNode {
  /** The absolute path on the disk; without one a made-up id. */
  id: string;
  name: string;
  kind: 'folder' | 'file';
  /** Of folders, in the order in which they came; every view sorts them. */
  children?: ExplorerNode[];
  /** A folder that holds more than was read: it lay too deep, or has too many entries. */
  isPartial?: boolean;
  /** The text of a file that lives in the page only. */
  content?: string;
}
