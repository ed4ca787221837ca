import { useRef, useState } from 'react';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import type { DiffReview } from '../model/openFile';
import { type ComparedFolder, compareChange } from '../patches/compareChange';
import { patchFailureText } from '../patches/patchFailureText';

/** The comparison that stands in the editor's place. */
export function useChangeReview(folder: ComparedFolder) {
  const [review, setReview] = useState<DiffReview | null>(null);
  const newest = useRef(0);

  const show = (next: DiffReview | null) => {
    newest.current += 1;
    setReview(next);
  };
  return {
    review,
    show,
    close: () => show(null),
    /** Compares what a change of a patch makes of its file. */
    compare: async (messages: readonly ChatMessage[], messageId: string, index: number) => {
      const message = messages.find(({ id }) => id === messageId);
      const change = message?.kind === 'patchApproval' ? message.patch?.changes[index] : undefined;
      if (message?.kind !== 'patchApproval' || !change?.unifiedDiff) return;
      newest.current += 1;
      const own = newest.current;
      const isDecided = message.changes[index]?.decision !== undefined;
      const { patchSequence: proposedAt } = message;
      const next = await compareChange(folder, change, { isDecided, proposedAt }).catch(
        (error: unknown): DiffReview => {
          const { path } = change;
          return { path, original: '', modified: '', error: patchFailureText(error, path) };
        },
      );
      if (own === newest.current) setReview(next);
    },
  };
}

export type ChangeReview = ReturnType<typeof useChangeReview>;
