// What may be attached to a message, and what the attachments are called.

export const MAX_ATTACHMENTS = 10;
export const MAX_ATTACHMENT_BYTES = 30_000_000;

// Both are texts of the interface; whoever shows them translates them.
export const ATTACHMENT_COUNT_MESSAGE = 'You can attach up to 10 files.';
export const ATTACHMENT_LIMIT_MESSAGE = '각 첨부파일은 30MB 이하여야 합니다.';

export type ResourceType = 'image' | 'file';

export function isImageFile({ type, name }: Pick<File, 'type' | 'name'>): boolean {
  return type.startsWith('image/') || /\.(?:png|jpe?g|webp|gif)$/i.test(name);
}

/** Judges a file name or an address, which can have a query or a fragment after the name. */
export function urlResourceType(address: string): ResourceType {
  return /\.(?:png|jpe?g|webp|gif)(?:[?#].*)?$/i.test(address) ? 'image' : 'file';
}

/** Pasted files can come without a name. */
export function attachmentLabel(file: File): string {
  return file.name || (isImageFile(file) ? 'pasted-image.png' : 'attachment');
}

export function ensureFileName(file: File): File {
  if (file.name) return file;
  const { type, lastModified } = file;
  return new File([file], attachmentLabel(file), { type: type || 'application/octet-stream', lastModified });
}

/** The file as it was attached: the page can't read it any more once another program has saved it again. */
export async function copyInMemory(file: File): Promise<File> {
  const { name, type, lastModified } = file;
  return new File([await file.arrayBuffer()], name, { type, lastModified });
}

function firstOfEach(files: readonly File[], identity: (file: File) => unknown[]): File[] {
  const seen = new Set<string>();
  return files.filter((file) => {
    const key = JSON.stringify(identity(file));
    return !seen.has(key) && seen.add(key);
  });
}

/** The clipboard and a drop list the same file twice: among their files and among their items. */
export function dedupeDroppedFiles(files: readonly File[]): File[] {
  return firstOfEach(files, ({ name, type, size }) => [name, type, size]);
}

/** Why these files can't go with one message; null when they can. */
export function attachmentProblem(files: readonly File[]): string | null {
  if (files.length > MAX_ATTACHMENTS) return ATTACHMENT_COUNT_MESSAGE;
  return files.some(({ size }) => size > MAX_ATTACHMENT_BYTES) ? ATTACHMENT_LIMIT_MESSAGE : null;
}

/** Of the files that are added at once, those that still fit; the problem tells why others were left out. */
export function admitAttachments(
  added: readonly File[],
  attachedCount: number,
): { files: File[]; problem: string | null } {
  const batch = firstOfEach(added, ({ name, size, lastModified }) => [name, size, lastModified]);
  const fitting = batch.slice(0, Math.max(0, MAX_ATTACHMENTS - attachedCount));
  return {
    files: fitting.filter(({ size }) => size <= MAX_ATTACHMENT_BYTES).map(ensureFileName),
    problem: attachmentProblem(fitting) ?? (fitting.length < batch.length ? ATTACHMENT_COUNT_MESSAGE : null),
  };
}
