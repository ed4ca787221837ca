import type { ApiFormFile } from './apiClient';

/** A picked file as a part of a form. The host reads a file on disk itself; any other travels with its content. */
export async function toUploadFilePart(file: File, field = ''): Promise<ApiFormFile> {
  const part = { field, filename: file.name, mimeType: file.type || 'application/octet-stream' };
  const registered = await window.quorvelDesktop?.registerUpload(file).catch(() => null);
  return registered ? { ...part, fileRef: registered.fileRef } : { ...part, blob: file };
}
