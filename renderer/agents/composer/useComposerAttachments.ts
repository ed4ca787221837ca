import { useState } from 'react';
import { admitAttachments, attachmentLabel, copyInMemory, isImageFile, type ResourceType } from './attachments';
import { type CodeReference, codeReferenceKey, dedupeCodeReferences } from './codeReferences';
import { type ExternalUrlItem, externalUrlContentItem } from './contentItems';

interface ComposerAttachment {
  file: File;
  key: string;
  kind: ResourceType;
}

export type ExternalUrlChip = Omit<ExternalUrlItem, 'type'>;

/** Everything that goes with a message besides its text. */
export interface ComposerContext {
  codeReferences: readonly CodeReference[];
  attachments: readonly ComposerAttachment[];
  externalUrls: readonly ExternalUrlChip[];
}

interface GivenContext {
  /** What is there at first. */
  kept?: ComposerContext | null;
  /** Given where the caller keeps the references itself. */
  pendingCodeReferences?: readonly CodeReference[];
  onPendingCodeReferencesChange?: (references: CodeReference[]) => void;
}

export function composerAttachments(files: readonly File[]): ComposerAttachment[] {
  const now = Date.now();
  return files.map((file, index) => ({
    file,
    key: [attachmentLabel(file), file.lastModified, index, now].join('-'),
    kind: isImageFile(file) ? 'image' : 'file',
  }));
}

const isSameReference = (one: CodeReference, other: CodeReference) =>
  codeReferenceKey(one) === codeReferenceKey(other) && one.content === other.content;

export function useComposerAttachments({ kept, pendingCodeReferences, onPendingCodeReferencesChange }: GivenContext) {
  const [attachments, setAttachments] = useState<readonly ComposerAttachment[]>(kept?.attachments ?? []);
  const [externalUrls, setExternalUrls] = useState<readonly ExternalUrlChip[]>(kept?.externalUrls ?? []);
  const [ownReferences, setOwnReferences] = useState<readonly CodeReference[]>(kept?.codeReferences ?? []);
  const [error, setError] = useState<string | null>(null);
  const codeReferences = pendingCodeReferences ?? ownReferences;

  const updateCodeReferences = (references: readonly CodeReference[]) => {
    const next = dedupeCodeReferences(references);
    if (pendingCodeReferences) onPendingCodeReferencesChange?.(next);
    else setOwnReferences(next);
  };

  const replace = (next: ComposerContext) => {
    setAttachments(next.attachments);
    setExternalUrls(next.externalUrls);
    updateCodeReferences(next.codeReferences);
  };

  return {
    attachments,
    codeReferences,
    externalUrls,
    error,
    hasContext: attachments.length + codeReferences.length + externalUrls.length > 0,
    setError,
    clearError: () => setError(null),
    updateCodeReferences,
    replace,

    addFiles(added: readonly File[]) {
      if (added.length === 0) return;
      const { files, problem } = admitAttachments(added, attachments.length);
      const attached = composerAttachments(files);
      setAttachments((held) => [...held, ...attached]);
      setError(problem);
      for (const { key, file } of attached) {
        const keep = (copy: File) =>
          setAttachments((held) => held.map((each) => (each.key === key ? { ...each, file: copy } : each)));
        // What can't be read now fails when it is sent, and says so.
        copyInMemory(file).then(keep, () => {});
      }
    },

    addExternalUrls(texts: readonly string[]) {
      const held = new Set(externalUrls.map(({ url }) => url));
      const added = new Set(texts.map((text) => text.trim()).filter((url) => url && !held.has(url)));
      if (added.size === 0) return;
      const chips = Array.from(added, (url) => {
        const { type: _, ...chip } = externalUrlContentItem(url);
        return chip;
      });
      setExternalUrls((now) => [...now, ...chips]);
      setError(null);
    },

    removeCodeReference: (reference: CodeReference) =>
      updateCodeReferences(codeReferences.filter((held) => !isSameReference(held, reference))),
    removeAttachment: (key: string) => setAttachments((held) => held.filter((attachment) => attachment.key !== key)),
    removeExternalUrl: (url: string) => setExternalUrls((held) => held.filter((chip) => chip.url !== url)),

    reset: () => replace({ attachments: [], codeReferences: [], externalUrls: [] }),
  };
}
