import type { ComponentType } from 'react';
import type { LoadedSprite } from '../document/loadedSprite';

export interface DownloadedFile {
  name: string;
  content: Blob;
}

/** What a host that embeds the editor can change. Read when it is needed, never copied. */
interface HostOptions {
  /** Keeps a draft in the browser's storage. */
  autosave: boolean;
  /** Takes the files of an export, which the page would download otherwise. When it fails, the export fails with its message. */
  downloadSink: ((files: readonly DownloadedFile[]) => unknown) | null;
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
