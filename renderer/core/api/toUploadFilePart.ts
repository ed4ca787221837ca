import type { ApiFormFile, ApiMultipartForm } from './apiClient';

/** A picked file as a part of a form. The host reads a file on disk itself; any other travels with its content. */
export function toUploadFilePart(file: File, field = ''): Promise<ApiFormFile> {
  return registered({ field, filename: file.name, mimeType: file.type || 'application/octet-stream', blob: file });
}

/** The form for another attempt: the host reads a registered file for one request only. */
export async function registeredAnew({ fields, files = [] }: ApiMultipartForm): Promise<ApiMultipartForm> {
  return { fields, files: await Promise.all(files.map(({ fileRef, ...part }) => (fileRef ? registered(part) : part))) };
}

async function registered(part: ApiFormFile): Promise<ApiFormFile> {
  if (!(part.blob instanceof File)) return part;
  const registration = await window.quorvelDesktop?.registerUpload(part.blob).catch(() => null);
  return registration ? { ...part, fileRef: registration.fileRef } : part;
}
