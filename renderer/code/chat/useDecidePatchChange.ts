import type { RefObject } from 'react';
import { errorMessage } from '../../../shared/errorMessage';
import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import type { ChatSession } from '../../agents/sessions/chatSession';
import { getCurrentLanguage, translateKey } from '../../text';
import type { SourceBundle } from '../model/sourceBundle';
import type { ChangeSessions } from './lateChatChanges';
import { PatchDecisionPolicy } from './patchDecisionPolicy';
import { patchesUnderWay } from './patchesUnderWay';

interface Options {
  enabled: boolean;
  activeSessionId: string;
  bundle: Pick<SourceBundle, 'applyPatch' | 'reloadTree'> | null;
  latestRef: RefObject<readonly ChatSession[]>;
  /** The patch may be done after people have left. */
  changeSessions(change: ChangeSessions): void;
  /** Keeps the decisions before the first file is written: else the next start would offer a half-made patch again. */
  saveChats(): Promise<unknown>;
  /** Shows the session as busy until the answer is called: a turn may run in it at the same time. */
  occupy(sessionId: string): () => void;
  appendTo(sessionId: string, messages: ChatMessage[]): void;
  nextId(): string;
}

const policy = new PatchDecisionPolicy();

/** Takes the user's decision on one change of a patch, and applies the approved ones after the last. */
export function useDecidePatchChange(options: Options) {
  const { enabled, activeSessionId, bundle, latestRef, changeSessions, saveChats, occupy, appendTo, nextId } = options;

  const replaceChanges = (messageId: string, changes: PatchChange[]) =>
    changeSessions((sessions) =>
      sessions.map((session) =>
        session.messages.some(({ id }) => id === messageId)
          ? { ...session, messages: session.messages.map((item) => withChanges(item, messageId, changes)) }
          : session,
      ),
    );

  return async (messageId: string, index: number, approved: boolean): Promise<void> => {
    if (!enabled || !bundle) return;
    const session = latestRef.current.find(({ id }) => id === activeSessionId);
    const message = session?.messages.find(({ id }) => id === messageId);
    if (message?.kind !== 'patchApproval' || !message.patch) return;
    const decision = policy.decide(message.patch, message.changes, index, approved);
    if (!decision) return;
    const { changes, approvedIndexes, patch } = decision;
    replaceChanges(messageId, changes);
    if (approvedIndexes.length === 0) return;
    if (!patch) return replaceChanges(messageId, policy.markConflicts(changes, approvedIndexes));

    const release = occupy(activeSessionId);
    patchesUnderWay.add(messageId);
    try {
      await saveChats();
      const edits = await bundle.applyPatch(patch);
      if (edits.length > 0) {
        const text = translateKey('code.changesApplied', getCurrentLanguage());
        appendTo(activeSessionId, [{ id: nextId(), role: 'assistant', kind: 'edits', text, edits }]);
      }
      await bundle.reloadTree().catch((error: unknown) => {
        console.warn('Agent patch applied but the project tree could not refresh.', error);
      });
    } catch (error) {
      console.warn('Could not apply the approved Agent patch files.', error);
      replaceChanges(messageId, policy.markConflicts(changes, approvedIndexes, errorMessage(error)));
    } finally {
      patchesUnderWay.delete(messageId);
      release();
    }
  };
}

function withChanges(message: ChatMessage, id: string, changes: PatchChange[]): ChatMessage {
  return message.id === id && message.kind === 'patchApproval' ? { ...message, changes } : message;
}
