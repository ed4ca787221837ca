// What people have written to an agent and not sent yet. It waits for them in its conversation; texts and links do so
// even when the application is closed meanwhile.
import { z } from 'zod';
import { createAccountStore } from '../../core/createAccountStore';
import { SessionStore } from '../../core/sessionStore';
import { type ComposerContext, composerAttachments, type ExternalUrlChip } from './useComposerAttachments';

export interface KeptDraft extends ComposerContext {
  text: string;
}

const STORAGE_KEY = 'quorvel_agent_drafts_v1';
const WRITE_AFTER_MS = 300;
/** Of each account. */
const MOST_STORED = 30;

const StoredDraft = z.object({
  text: z.string(),
  externalUrls: z.array(z.object({ url: z.string(), label: z.string(), resourceType: z.enum(['image', 'file']) })),
});
type StoredDraft = z.infer<typeof StoredDraft>;
/** By account, then by conversation. */
const StoredDrafts = z.record(z.string(), z.record(z.string(), StoredDraft));

let timer: ReturnType<typeof setTimeout> | undefined;

// Before the store forgets everything for the next account.
SessionStore.subscribe((next, previous) => {
  if (timer !== undefined && next.accountId !== previous.accountId) store(previous.accountId);
});
globalThis.addEventListener?.('pagehide', () => {
  if (timer !== undefined) store();
});

/** By conversation; null for one whose draft was sent. */
const KeptDrafts = createAccountStore<Record<string, KeptDraft | null>>(() => ({}));
/** What was sent and isn't stored in its conversation yet. The window can close before it is. */
const SentDrafts = createAccountStore<Record<string, KeptDraft | null>>(() => ({}));

const NOTHING = { attachments: [], codeReferences: [] };

function readStored(): z.infer<typeof StoredDrafts> {
  try {
    return StoredDrafts.parse(JSON.parse(localStorage.getItem(STORAGE_KEY) ?? '{}'));
  } catch {
    return {};
  }
}

export function keptDraft(conversation: string): KeptDraft | null {
  const kept = KeptDrafts.getState()[conversation];
  if (kept !== undefined) return kept;
  const stored = readStored()[SessionStore.getState().accountId ?? '']?.[conversation];
  return stored ? { ...NOTHING, ...stored } : null;
}

function store(accountId = SessionStore.getState().accountId): void {
  clearTimeout(timer);
  timer = undefined;
  const owner = accountId ?? '';
  const stored = readStored();
  const drafts = new Map<string, StoredDraft>(Object.entries(stored[owner] ?? {}));
  for (const [conversation, draft] of Object.entries(KeptDrafts.getState())) {
    // The latest ones stand last.
    drafts.delete(conversation);
    const unsent = [SentDrafts.getState()[conversation], draft].flatMap((each) => each ?? []);
    const text = unsent.flatMap((each) => each.text || []).join('\n');
    const externalUrls: ExternalUrlChip[] = unsent.flatMap((each) => each.externalUrls);
    if (text || externalUrls.length > 0) drafts.set(conversation, { text, externalUrls });
  }
  try {
    const latest = Object.fromEntries([...drafts].slice(-MOST_STORED));
    localStorage.setItem(STORAGE_KEY, JSON.stringify({ ...stored, [owner]: latest }));
  } catch (error) {
    console.warn('Could not keep what was written to an agent.', error);
  }
}

export function keepDraft(conversation: string, draft: KeptDraft): void {
  const { text, attachments, codeReferences, externalUrls } = draft;
  const isEmpty = !text && attachments.length + codeReferences.length + externalUrls.length === 0;
  if (isEmpty && keptDraft(conversation) === null) return;
  KeptDrafts.setState({ [conversation]: isEmpty ? null : draft });
  timer ??= setTimeout(() => store(), WRITE_AFTER_MS);
}

/**
 * The draft has been sent: nobody who comes back finds it in the composer. It stays stored until `isStored` has settled, and
 * no longer: after a kill nobody may find it unsent, and send it again.
 */
export async function sendDraft(conversation: string, isStored: unknown): Promise<void> {
  const sent = keptDraft(conversation);
  SentDrafts.setState({ [conversation]: sent });
  KeptDrafts.setState({ [conversation]: null });
  store();
  try {
    await isStored;
  } finally {
    // Not so for another account, which has nothing of it.
    if (sent && SentDrafts.getState()[conversation] === sent) {
      SentDrafts.setState({ [conversation]: null });
      store();
    }
  }
}

/** Those that are on the screen. */
const composers = new Map<string, (draft: KeptDraft) => void>();

/** Until the answer is called, the composer of the conversation gets what can't be sent after all. */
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
