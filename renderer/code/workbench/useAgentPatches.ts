import { useRef, useState } from 'react';
import type { AgentPatch } from '../../agents/codeAgent/agentPatch';
import type { ChatMessage } from '../../agents/sessions/chatMessage';
import { useServices } from '../../core/services';
import { failureText } from '../../ui';
import type { DiffReview } from '../model/openFile';
import { applyAgentPatch, type PatchedFolder } from '../patches/applyAgentPatch';
import { compareChange } from '../patches/compareChange';

/** Shows and makes the changes that the agent proposes. */
export function useAgentPatches(patched: Omit<PatchedFolder, 'codeGraph'>) {
  const { codeGraph } = useServices();
  const { folder, fs, texts } = patched;
  const [review, setReview] = useState<DiffReview | null>(null);
  const newestReview = useRef(0);

  const show = (next: DiffReview | null) => {
    newestReview.current += 1;
    setReview(next);
  };
  return {
    applyPatch: (patch: AgentPatch, beforeWriting?: () => Promise<unknown>) =>
      applyAgentPatch({ ...patched, codeGraph }, patch, beforeWriting),
    review,
    setReview: show,
    closeReview: () => show(null),
    reviewPatchChange: async (messages: readonly ChatMessage[], messageId: string, index: number) => {
      const message = messages.find(({ id }) => id === messageId);
      const change = message?.kind === 'patchApproval' ? message.patch?.changes[index] : undefined;
      if (message?.kind !== 'patchApproval' || !change?.unifiedDiff) return;
      newestReview.current += 1;
      const own = newestReview.current;
      const isDecided = message.changes[index]?.decision !== undefined;
      const next = await compareChange({ rootPath: folder.rootPath, fs, texts }, change, isDecided).catch(
        (error: unknown): DiffReview => ({ path: change.path, original: '', modified: '', error: failureText(error) }),
      );
      if (own === newestReview.current) setReview(next);
    },
  };
}

export type AgentPatches = ReturnType<typeof useAgentPatches>;
