import { downloadFile } from '../../core/downloadFile';
import { type ResourceType, urlResourceType } from '../composer/attachments';

interface DownloadedFile {
  name: string;
  mime: string;
  content: string;
}

/** Lets the browser save a file that came with a message. */
export function downloadChatFile({ name, mime, content }: DownloadedFile): void {
  downloadFile(name, new Blob([content], { type: mime }));
}

/** Attachments of older messages have only their label. */
export function attachmentKind({ kind, label }: { kind?: ResourceType; label: string }): ResourceType {
  return kind ?? urlResourceType(label);
}
