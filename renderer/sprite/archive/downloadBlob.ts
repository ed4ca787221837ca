import { downloadFile } from '../../core/downloadFile';
import { SpriteEditorHostOptions } from '../state/hostOptions';

/** The one way out for every file that the editor makes. Done when the host has it; fails when the host can't save it. */
export async function downloadBlob(file: Blob, fileName: string): Promise<void> {
  const { downloadSink } = SpriteEditorHostOptions;
  if (downloadSink) await downloadSink(file, fileName);
  else downloadFile(fileName, file);
}
