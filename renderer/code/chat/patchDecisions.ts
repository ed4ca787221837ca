import { createStore } from 'zustand';
import { errorCode } from '../../../shared/errorCode';
import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import { mayPass } from '../../core/diskFailure';
import { getCurrentLanguage, translateKey } from '../../text';
import { failureText } from '../../ui';
import { type PatchCard, PatchConflict, PatchWithheld, type SourceBundle } from '../model/sourceBundle';
import { patchFailureText } from '../patches/patchFailureText';
import type { ChatHistory } from './chatHistory';
import { PatchDecisionPolicy } from './patchDecisionPolicy';

/** A patch that is being made. Its last decision counts, and is kept, once files are written. */
export interface PatchUnderWay {
  sessionId: string;
  changes: readonly PatchChange[];
}

const UNWRITTEN = 'Not written yet, because another change does not fit. Decide on this one again.';

const policy = new PatchDecisionPolicy();

/** Takes the user's decisions on the changes of patches, and makes the approved ones after the last. */
export class PatchDecisions {
  /** By the message that proposes it. */
  readonly underWay = createStore<Readonly<Record<string, PatchUnderWay>>>(() => ({}));

  constructor(
    private readonly history: ChatHistory,
    private readonly newId: () => string,
  ) {}

  /** For a patch that was rolled back: people may approve it again. Answers whether that is saved. */
  async reopen({ sessionId, messageId }: PatchCard): Promise<boolean> {
    const { history } = this;
    const message = history.find(sessionId)?.messages.find(({ id }) => id === messageId);
    if (message?.kind !== 'patchApproval') return true;
    const changes = message.changes.map(({ decision, ...change }) =>
      decision === 'rejected' ? { ...change, decision } : { ...change, reason: '' },
    );
    history.put(sessionId, { ...message, changes });
    return history.save();
  }

  async decide(
    files: Pick<SourceBundle, 'applyPatch' | 'reloadTree'>,
    {
      sessionId,
      messageId,
      index,
      approved,
    }: { sessionId: string; messageId: string; index: number; approved: boolean },
  ): Promise<void> {
    const { history } = this;
    const message = history.find(sessionId)?.messages.find(({ id }) => id === messageId);
    if (message?.kind !== 'patchApproval' || !message.patch || this.underWay.getState()[messageId]) return;
    const decision = policy.decide(message.patch, message.changes, index, approved);
    if (!decision) return;
    const { changes, approvedIndexes, patch } = decision;
    const keep = (next: PatchChange[]) => history.put(sessionId, { ...message, changes: next });
    if (!patch) return keep(changes);

    this.underWay.setState({ [messageId]: { sessionId, changes } });
    try {
      const beforeWriting = () => {
        // Else the next start would offer a half-made patch again.
        keep(changes);
        return history.save();
      };
      const card = { sessionId, messageId };
      const edits = await files.applyPatch(patch, { card, proposedAt: message.patchSequence, beforeWriting });
      if (edits.length > 0) {
        const text = translateKey('code.changesApplied', getCurrentLanguage());
        history.put(sessionId, { id: this.newId(), role: 'assistant', kind: 'edits', text, edits });
      }
      await files.reloadTree().catch((error: unknown) => {
        console.warn('Agent patch applied but the project tree could not refresh.', error);
      });
    } catch (error) {
      const isWithheld = error instanceof PatchWithheld;
      if (!isWithheld) console.warn('Could not apply the approved Agent patch files.', error);
      // The patch is paid for: once there is room, or another program has let go of a file, people approve it again.
      if (isWithheld || (errorCode(error) !== undefined && mayPass(error))) {
        const reason = isWithheld ? error.reason && failureText(error.reason) : failureText(error);
        return keep(message.changes.map((change, place) => (place === index ? { ...change, reason } : change)));
      }
      const reasons = new Map(
        approvedIndexes.flatMap((own, place) => {
          const reason = error instanceof PatchConflict ? error.reasons.get(place) : error;
          return reason === undefined ? [] : [[own, patchFailureText(reason, changes[own]?.path ?? '')]];
        }),
      );
      keep(policy.markConflicts(changes, reasons, failureText(UNWRITTEN)));
    } finally {
      const { [messageId]: _, ...others } = this.underWay.getState();
      this.underWay.setState(others, true);
    }
  }
}
