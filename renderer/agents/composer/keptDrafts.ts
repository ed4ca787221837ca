// What people have written to an agent and not sent yet. It waits for them in its conversation; texts and links do so
// even when the application is closed meanwhile.
import { z } from 'zod';
import { createAccountStore } from '../../core/createAccountStore';
import { DraftsOnDisk } from '../../core/draftsOnDisk';
import { type ComposerContext, composerAttachments, type ExternalUrlChip } from './useComposerAttachments';

export interface KeptDraft extends ComposerContext {
  text: string;
}

const StoredDraft = z.object({
  text: z.string(),
  externalUrls: z.array(z.object({ url: z.string(), label: z.string(), resourceType: z.enum(['image', 'file']) })),
});
const onDisk = new DraftsOnDisk('quorvel_agent_drafts_v1', StoredDraft);

/** By conversation; null for one whose draft was sent. */
const KeptDrafts = createAccountStore<Record<string, KeptDraft | null>>(() => ({}));
/** What was sent and isn't stored in its conversation yet. The window can close before it is. */
const SentDrafts = createAccountStore<Record<string, KeptDraft | null>>(() => ({}));

const NOTHING = { attachments: [], codeReferences: [] };

export function keptDraft(conversation: string): KeptDraft | null {
  const kept = KeptDrafts.getState()[conversation];
  if (kept !== undefined) return kept;
  const stored = onDisk.find(conversation);
  return stored ? { ...NOTHING, ...stored } : null;
}

/** What of the conversation is to be found after a kill. */
function store(conversation: string): void {
  const unsent = [SentDrafts, KeptDrafts].flatMap((drafts) => drafts.getState()[conversation] ?? []);
  const text = unsent.flatMap((each) => each.text || []).join('\n');
  const externalUrls: ExternalUrlChip[] = unsent.flatMap((each) => each.externalUrls);
  onDisk.keep(conversation, text || externalUrls.length > 0 ? { text, externalUrls } : null);
}

export function keepDraft(conversation: string, draft: KeptDraft): void {
  const { text, attachments, codeReferences, externalUrls } = draft;
  const isEmpty = !text && attachments.length + codeReferences.length + externalUrls.length === 0;
  if (isEmpty && keptDraft(conversation) === null) return;
  KeptDrafts.setState({ [conversation]: isEmpty ? null : draft });
  store(conversation);
}

/**
 * The draft has been sent: nobody who comes back finds it in the composer. It stays stored until `isStored` has settled, and
 * no longer: after a kill nobody may find it unsent, and send it again.
 */
export async function sendDraft(conversation: string, isStored: unknown): Promise<void> {
  const sent = keptDraft(conversation);
  SentDrafts.setState({ [conversation]: sent });
  KeptDrafts.setState({ [conversation]: null });
  store(conversation);
  onDisk.write();
  try {
    await isStored;
  } finally {
    // Not so for another account, which has nothing of it.
    if (sent && SentDrafts.getState()[conversation] === sent) {
      SentDrafts.setState({ [conversation]: null });
      store(conversation);
      onDisk.write();
    }
  }
}

/** The composers that are on the screen. */
const composers = new Map<string, (draft: KeptDraft) => void>();

/** Gives a composer the drafts of its conversation that can't be sent after all. Returns the cleanup. */
export function takeBackDrafts(conversation: string, take: (draft: KeptDraft) => void): () => void {
  composers.set(conversation, take);
  return () => {
    if (composers.get(conversation) === take) composers.delete(conversation);
  };
}

/** For what could not be sent after all. False: something has been written since, which comes first. */
export function giveBack(conversation: string, { text, files }: { text: string; files: readonly File[] }): boolean {
  const kept = keptDraft(conversation);
  if (kept !== null) return kept.text === text;
  const draft = { ...NOTHING, externalUrls: [], text, attachments: composerAttachments(files) };
  SentDrafts.setState({ [conversation]: null });
  keepDraft(conversation, draft);
  composers.get(conversation)?.(draft);
  return true;
}
