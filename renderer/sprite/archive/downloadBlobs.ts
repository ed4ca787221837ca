import { downloadFile } from '../../core/downloadFile';
import { type DownloadedFile, SpriteEditorHostOptions } from '../state/hostOptions';

/**
 * Every exported file goes through here. Resolves when the host has saved them all, rejects when it can't. The host's
 * sink is read at the start: people may leave the editor before the files are made.
 */
export async function downloadBlobs(made: Promise<readonly DownloadedFile[]>): Promise<void> {
  const { downloadSink } = SpriteEditorHostOptions;
  const files = await made;
  if (downloadSink) await downloadSink(files);
  else for (const { name, content } of files) downloadFile(name, content);
}
