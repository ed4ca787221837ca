import { downloadFile } from '../../core/downloadFile';
import { type DownloadedFile, SpriteEditorHostOptions } from '../state/hostOptions';

/** The one way out for every file that the editor makes. Done when the host has all; fails when the host can't save them. */
export async function downloadBlobs(files: readonly DownloadedFile[]): Promise<void> {
  const { downloadSink } = SpriteEditorHostOptions;
  if (downloadSink) await downloadSink(files);
  else for (const { name, content } of files) downloadFile(name, content);
}
