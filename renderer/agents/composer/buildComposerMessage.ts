/*
 * Turns the composer's draft and chips into one message. The draft is walked from left to right,
 * with mentions and links becoming items between the pieces of text; chosen references and then
 * external addresses follow. Each resolved reference goes into the content and also yields an
 * entry for the list of references, whose fullFile mark later decides which items count as
 * uploads. The limits are checked last, because only the finished content shows how many whole
 * files there are.
 */
import type { MessageReference } from '../sessions/chatMessage';
import { attachmentLabel, attachmentProblem } from './attachments';
import {
  type CodeReference,
  codeReferenceKey,
  codeReferenceLabel,
  findMentionTokens,
  normalizeReferencePath,
} from './codeReferences';
import {
  type AgentContentItem,
  appendTextContent,
  type CodeReferenceItem,
  codeReferenceContentItem,
  type ExternalUrlItem,
  externalUrlContentItem,
} from './contentItems';
import { findHttpsUrls } from './textTokens';

/** What an agent gets from the composer. */
export interface ComposerMessage {
  displayText: string;
  content: AgentContentItem[];
  /** Not uploaded yet. */
  pendingFiles: File[];
  /**
   * Mentions come first, then the chips whose path and lines aren't listed yet.
   */
  references: MessageReference[];
}

export interface ComposerDraft {
  draft: string;
  codeReferences: readonly CodeReference[];
  attachments: readonly File[];
  externalUrls: readonly Pick<ExternalUrlItem, 'url' | 'label'>[];
  /** Reads what a reference points to; null when there is nothing. */
  resolveCodeReference?: (reference: CodeReference) => Promise<CodeReferenceItem | null>;
}

/** Fails with a text for the user when a reference points to nothing, or when there is too much to send. */
export async function buildComposerMessage({
  draft,
  codeReferences,
  attachments,
  externalUrls,
  resolveCodeReference,
}: ComposerDraft): Promise<ComposerMessage> {
  const content: AgentContentItem[] = [];
  const references: MessageReference[] = [];
  // Appends to the content as a side effect, so calls have to be awaited one after the other:
  // their order is the order of the message. Null means that nothing was appended.
  const addReference = async (reference: CodeReference): Promise<MessageReference | null> => {
    const item = codeReferenceContentItem(reference) ?? (await resolveCodeReference?.(reference));
    if (!item) return null;
    content.push(item);
    const { path, startLine, endLine } = item;
    // Asked of the reference and not of the item, since a resolved whole file has line numbers
    // too.
    const fullFile = reference.startLine === undefined;
    return { path, startLine, endLine, label: item.label || path, ...(fullFile && { fullFile }) };
  };

  const links = findHttpsUrls(draft).map((link) => ({ ...link, selection: null }));
  // The loop cuts the draft at a cursor that only moves forward, so mentions and links must be
  // merged by position.
  const tokens = [...findMentionTokens(draft), ...links].sort((a, b) => a.start - b.start);
  let written = 0;
  for (const token of tokens) {
    appendTextContent(content, draft.slice(written, token.start));
    written = token.end;
    if (!token.selection) {
      content.push(externalUrlContentItem(token.raw));
      continue;
    }
    const mentioned = await addReference(token.selection);
    if (mentioned) references.push(mentioned);
    else appendTextContent(content, token.raw);
  }
  appendTextContent(content, draft.slice(written));

  for (const reference of codeReferences) {
    const chosen = await addReference(reference);
    if (!chosen) throw new Error(`Could not resolve @${normalizeReferencePath(reference.path)}.`);
    const key = codeReferenceKey(chosen);
    if (!references.some((other) => codeReferenceKey(other) === key)) references.push(chosen);
  }
  content.push(...externalUrls.map(({ url, label }) => externalUrlContentItem(url, label)));

  // Whole files share the limits with attachments: ten attachments and one mentioned file are
  // eleven, and the message is refused.
  const problem = attachmentProblem([...attachments, ...wholeFiles(content, references)]);
  if (problem) throw new Error(problem);

  const labels = [
    ...codeReferences.map(codeReferenceLabel),
    ...attachments.map(attachmentLabel),
    ...externalUrls.map(({ label }) => label),
  ];
  return { displayText: draft.trim() || labels.join(', '), content, pendingFiles: [...attachments], references };
}

/** Files that are referred to as a whole are uploaded like attachments, each of them once. */
function wholeFiles(content: readonly AgentContentItem[], references: readonly MessageReference[]): File[] {
  const files = new Map<string, File>();
  for (const item of wholeFileItems({ content, references })) {
    // Keyed by path, so a file both mentioned and chosen is counted once. Without a source file,
    // one is made from the item's text.
    if (!files.has(item.path)) files.set(item.path, item.sourceFile ?? new File([item.content], item.label));
  }
  return [...files.values()];
}

/** The parts that stand for a whole file, and not for some of its lines. */
export function wholeFileItems({
  content,
  references,
}: {
  content: readonly AgentContentItem[];
  references: readonly MessageReference[];
}): CodeReferenceItem[] {
  const wholeKeys = new Set(references.filter(({ fullFile }) => fullFile).map(codeReferenceKey));
  return content
    .filter((item) => item.type === 'code_reference')
    .filter((item) => wholeKeys.has(codeReferenceKey(item)));
}
