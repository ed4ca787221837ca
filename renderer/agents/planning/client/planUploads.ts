import { formatBytes, formatNumber, getCurrentLanguage, translateKey } from '../../../text';
import { MAX_ATTACHMENT_BYTES, MAX_ATTACHMENTS } from '../../composer/attachments';

/** Throws a text for the user when these files can't go with one message. */
export function assertUploadable(files: readonly File[]): void {
  const language = getCurrentLanguage();
  if (files.length > MAX_ATTACHMENTS) {
    throw new Error(translateKey('quantity.fileLimit', language, { value: formatNumber(MAX_ATTACHMENTS, language) }));
  }
  const tooLarge = files.filter(({ size }) => size > MAX_ATTACHMENT_BYTES).map(({ name }) => name);
  if (tooLarge.length === 0) return;
  const size = formatBytes(MAX_ATTACHMENT_BYTES, language);
  throw new Error(translateKey('quantity.fileSizeLimit', language, { size, files: tooLarge.join(', ') }));
}
