import type { ComponentType } from 'react';
import type { LoadedSprite } from '../document/loadedSprite';

/** How whoever embeds the editor changes it. Read when it is needed, never copied. */
interface HostOptions {
  /** Keeps a draft in the browser's storage. */
  autosave: boolean;
  /** Takes every file that the page would download otherwise. When it fails, the export fails with its message. */
  downloadSink: ((file: Blob, fileName: string) => unknown) | null;
  /** Reads more kinds of files than the editor itself. */
  importFile: ((file: File, isStillCurrent?: () => boolean) => Promise<LoadedSprite>) | null;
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
