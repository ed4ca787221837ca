// The parts of a message to an agent.
import { type ResourceType, urlResourceType } from './attachments';
import { type CodeReference, normalizeReferencePath } from './codeReferences';
import { sliceTextLines } from './codeSnippets';

export interface CodeReferenceItem {
  type: 'code_reference';
  path: string;
  startLine: number;
  endLine: number;
  content: string;
  label: string;
  /** The file itself, where it isn't a text. It is uploaded, never sent as a part. */
  sourceFile?: File;
}

export interface ExternalUrlItem {
  type: 'external_url';
  url: string;
  resourceType: ResourceType;
  label: string;
}

export type AgentContentItem =
  | { type: 'text'; text: string }
  | CodeReferenceItem
  | ExternalUrlItem
  /** Stands for an uploaded file. */
  | { type: 'attachment'; attachmentId: string; label: string };

/** Neighbouring texts are one part. */
export function appendTextContent(items: AgentContentItem[], text: string): void {
  const last = items.at(-1);
  if (last?.type === 'text') last.text += text;
  else if (text !== '') items.push({ type: 'text', text });
}

/** Everything as one text, for an agent that takes nothing else: what was written as it was, and the rest below it. */
export function contentAsText(items: readonly AgentContentItem[]): string {
  const text = items.reduce((above, item) => {
    const own = textOfItem(item);
    const isWritten = item.type === 'text' || /(^|\s)$/.test(above);
    return isWritten ? above + own : `${above}\n${own}`;
  }, '');
  return text.trim();
}

function textOfItem(item: AgentContentItem): string {
  if (item.type === 'text') return item.text;
  if (item.type === 'code_reference') return item.content;
  return item.type === 'external_url' ? item.url : '';
}

/** The part for a reference that brings its text along. */
export function codeReferenceContentItem(reference: CodeReference): CodeReferenceItem | null {
  const { startLine, endLine, content } = reference;
  if (content === undefined || !startLine || !endLine) return null;
  const path = normalizeReferencePath(reference.path);
  return { type: 'code_reference', path, startLine, endLine, content, label: lastSegment(path) };
}

/** The part for a reference into a text that was read; null when the text doesn't have these lines. */
export function codeReferenceFromSelection(
  { path, startLine, endLine }: CodeReference,
  fileText: string,
  label?: string,
): CodeReferenceItem | null {
  const snippet = sliceTextLines(fileText, startLine, endLine);
  const item = snippet && codeReferenceContentItem({ path, ...snippet });
  return item && { ...item, label: label ?? item.label };
}

export function externalUrlContentItem(url: string, label = urlDisplayLabel(url)): ExternalUrlItem {
  return { type: 'external_url', url, resourceType: urlResourceType(url), label };
}

/** The name of the file behind an address, or else of its host. */
export function urlDisplayLabel(address: string): string {
  try {
    const { pathname, hostname } = new URL(address);
    return decodeURIComponent(pathname.split('/').filter(Boolean).at(-1) ?? hostname);
  } catch {
    return address;
  }
}

const lastSegment = (path: string) => path.split('/').at(-1) || path;
