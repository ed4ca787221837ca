import { type ResourceType, urlResourceType } from '../composer/attachments';

const RELEASE_AFTER_MS = 1000;

interface DownloadedFile {
  name: string;
  mime: string;
  content: string;
}

/** Lets the browser save a file that came with a message. */
export function downloadChatFile({ name, mime, content }: DownloadedFile): void {
  const url = URL.createObjectURL(new Blob([content], { type: mime }));
  try {
    const link = document.createElement('a');
    link.href = url;
    link.download = name;
    link.click();
  } finally {
    // The browser reads it after the click.
    setTimeout(() => URL.revokeObjectURL(url), RELEASE_AFTER_MS);
  }
}

/** Attachments of older messages have only their label. */
export function attachmentKind({ kind, label }: { kind?: ResourceType; label: string }): ResourceType {
  return kind ?? urlResourceType(label);
}
