import { downloadFile } from '../../core/downloadFile';
import { type DownloadedFile, SpriteEditorHostOptions } from '../state/hostOptions';

/**
 * The one way out for every file that the editor makes. Done when the host has all; fails when the host can't save them. It
 * is the host that was there at the start: people may leave the editor before the files are made.
 */
export async function downloadBlobs(made: Promise<readonly DownloadedFile[]>): Promise<void> {
  const { downloadSink } = SpriteEditorHostOptions;
  const files = await made;
  if (downloadSink) await downloadSink(files);
  else for (const { name, content } of files) downloadFile(name, content);
}
