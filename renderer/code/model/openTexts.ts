import type { OpenFile } from './openFile';

/**
 * The texts of a code folder that are open in the editor. Each `OpenFile` tells what people have in it at that moment
 * (`content`) and what its file holds (`savedContent`); read it again after waiting for anything.
 */
export interface OpenTexts {
  /** In the order of their tabs. */
  all(): readonly OpenFile[];
  find(id: string): OpenFile | undefined;
  /** Gives people another text, as one edit that Ctrl+Z takes back. The file stays as it is. */
  change(id: string, content: string): void;
  /**
   * Writes the text into its file and gives what was written, or nothing when there was nothing to save. Fails when it can't
   * be written, and when people don't want to lose what another program has written there.
   */
  save(id: string): Promise<string | undefined>;
  /** A lock for whoever changes the files themselves: saves wait until the change is over. */
  whileNothingIsWritten<T>(change: () => Promise<T>): Promise<T>;
  /**
   * For whoever has written the file in another way; without a text it is gone. A text without edits follows, and one with
   * edits is merged with it. It stays as it is where both have changed the same.
   */
  fileWritten(id: string, text: string | undefined): void;
}
