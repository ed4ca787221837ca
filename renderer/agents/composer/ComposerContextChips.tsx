/*
 * Draws the row of removable chips for the code references, attached files and web addresses that
 * go with a message. It holds no state of its own: the three lists come in as props, and a chip's
 * remove button hands the owner what identifies its entry, namely the reference itself, the
 * attachment's key or the url. A chip disappears once the owner passes a list without it.
 */
import { attachmentLabel } from './attachments';
import { ContextChip } from './ContextChip';
import { type CodeReference, codeReferenceKey, codeReferenceLabel } from './codeReferences';
import type { ComposerContext } from './useComposerAttachments';

interface ComposerContextChipsProps extends ComposerContext {
  removeCodeReference(reference: CodeReference): void;
  removeAttachment(key: string): void;
  removeExternalUrl(url: string): void;
}

/** Everything that goes with the message. Many chips scroll, so that the text stays in view. */
export function ComposerContextChips({
  codeReferences,
  attachments,
  externalUrls,
  removeCodeReference,
  removeAttachment,
  removeExternalUrl,
}: ComposerContextChipsProps) {
  // With all three lists empty nothing is rendered, so no empty box is left in the layout.
  if (codeReferences.length + attachments.length + externalUrls.length === 0) return null;
  return (
    <div className="flex max-h-21 flex-wrap gap-1.5 overflow-y-auto [scrollbar-width:none]">
      {codeReferences.map((reference) => (
        <ContextChip
          key={codeReferenceKey(reference)}
          kind="code"
          label={codeReferenceLabel(reference)}
          title={reference.path}
          onRemove={() => removeCodeReference(reference)}
        />
      ))}
      {attachments.map(({ key, file, kind }) => (
        <ContextChip
          key={key}
          kind={kind}
          label={attachmentLabel(file)}
          title={file.name}
          onRemove={() => removeAttachment(key)}
        />
      ))}
      {externalUrls.map(({ url, label, resourceType }) => (
        <ContextChip key={url} kind={resourceType} label={label} title={url} onRemove={() => removeExternalUrl(url)} />
      ))}
    </div>
  );
}
