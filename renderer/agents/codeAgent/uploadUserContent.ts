// Uploads the files of a message, and puts what stands for them into it.
import { getCurrentLanguage, translateSourceText, translateUiText } from '../../text';
import { attachmentProblem } from '../composer/attachments';
import { type ComposerMessage, wholeFileItems } from '../composer/buildComposerMessage';
import type { AgentContentItem, CodeReferenceItem } from '../composer/contentItems';
import type { AgentFile } from './unifiedAgentApi';

const UPLOADS_AT_ONCE = 3;

interface UploadTarget {
  uploadFile(file: File): Promise<AgentFile>;
  /** Never fails. */
  discard(attachmentIds: readonly string[]): Promise<void>;
}

type Attachment = Extract<AgentContentItem, { type: 'attachment' }>;

/** The same for two references to the same text. */
const contentKey = ({ path, startLine, endLine, content }: CodeReferenceItem) =>
  [path, startLine, endLine, content].join('\0');

const sourceFileOf = ({ sourceFile, path, content }: CodeReferenceItem) =>
  sourceFile ?? new File([content], path.split('/').at(-1) || 'source.txt', { type: 'text/plain' });

/** Leaves nothing on the service when it fails. */
export async function uploadUserContent(
  input: ComposerMessage,
  target: UploadTarget,
): Promise<{ content: AgentContentItem[]; attachmentIds: string[] }> {
  const wholeFiles = new Map(wholeFileItems(input).map((item) => [contentKey(item), item]));
  const files = [...[...wholeFiles.values()].map(sourceFileOf), ...input.pendingFiles];
  const problem = attachmentProblem(files);
  if (problem) {
    const language = getCurrentLanguage();
    throw new Error(translateUiText(translateSourceText(problem, language), language));
  }

  const uploaded = await uploadAll(files, target);
  const attachment = (index: number, label?: string): Attachment => {
    const { attachmentId, filename } = uploaded[index]!;
    return { type: 'attachment', attachmentId, label: label ?? (filename || files[index]!.name) };
  };
  const places = new Map([...wholeFiles.keys()].map((key, index) => [key, index]));
  const content = input.content.map((item) => {
    const place = item.type === 'code_reference' ? places.get(contentKey(item)) : undefined;
    return item.type === 'code_reference' && place !== undefined ? attachment(place, item.path) : item;
  });
  return {
    content: [...content, ...input.pendingFiles.map((_, index) => attachment(places.size + index))],
    attachmentIds: uploaded.map(({ attachmentId }) => attachmentId),
  };
}

async function uploadAll(files: readonly File[], target: UploadTarget): Promise<AgentFile[]> {
  const uploaded: AgentFile[] = [];
  for (let next = 0; next < files.length; next += UPLOADS_AT_ONCE) {
    const group = files.slice(next, next + UPLOADS_AT_ONCE);
    const results = await Promise.allSettled(group.map((file) => target.uploadFile(file)));
    uploaded.push(...results.flatMap((result) => (result.status === 'fulfilled' ? result.value : [])));
    const failed = results.find((result) => result.status === 'rejected');
    if (failed) {
      await target.discard(uploaded.map(({ attachmentId }) => attachmentId));
      throw failed.reason;
    }
  }
  return uploaded;
}
