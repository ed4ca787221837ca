import type { ComponentType } from 'react';
import type { SpriteProject } from '../document/spriteProject';

/** How whoever embeds the editor changes it. Read when it is needed, never copied. */
interface HostOptions {
  /** Keeps a draft in the browser's storage. */
  autosave: boolean;
  /** Takes every file that the page would download otherwise. */
  downloadSink: ((file: Blob, fileName: string) => unknown) | null;
  /** Reads more kinds of files than the editor itself. */
  importFile: ((file: File) => Promise<SpriteProject>) | null;
  embedded: boolean;
  /** Fills the History tab, which is there only with it. */
  historyPanel: ComponentType | null;
}

export const SpriteEditorHostOptions: HostOptions = {
  autosave: true,
  downloadSink: null,
  importFile: null,
  embedded: false,
  historyPanel: null,
};
