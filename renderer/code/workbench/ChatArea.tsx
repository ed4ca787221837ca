import { type ReactNode, useCallback, useMemo } from 'react';
import { flattenFileTree } from '../../agents/composer/codeReferences';
import type { ChatContext } from '../../agents/sessions/chatSession';
import { CodeChatPanel } from '../chat/CodeChatPanel';
import type { LentWorkbench } from '../chat/codeChat';
import { useCodeAgentChat } from '../chat/useCodeAgentChat';
import { useProjectTree } from '../explorer/useProjectTree';
import { AgentSources } from '../folder/agentSources';
import type { OpenCodeFolder } from '../folder/openCodeFolder';
import type { ChangeReview } from './useChangeReview';

interface ChatAreaProps {
  folder: OpenCodeFolder;
  context: ChatContext;
  /** Names the workbench among others. */
  scope: string;
  lent: LentWorkbench;
  review: ChangeReview;
  headerActions: ReactNode;
}

/** The code chat beside an open code folder. */
export function ChatArea({ folder, context, scope, lent, review, headerActions }: ChatAreaProps) {
  const { tree } = useProjectTree(folder.tree);
  const sources = useMemo(() => new AgentSources(folder), [folder]);
  const chat = useCodeAgentChat(context, lent);
  return (
    <CodeChatPanel
      chat={chat}
      scope={scope}
      headerActions={headerActions}
      referenceCandidates={useMemo(() => flattenFileTree(tree), [tree])}
      resolveCodeReference={useCallback((reference) => sources.resolveReference(reference), [sources])}
      onOpenFile={(path) => void folder.openPath(path)}
      onReviewPatch={(messageId, index) => void review.compare(chat.messages, messageId, index)}
      onPatchChangeDecision={(messageId, index, approved) => {
        void chat.decidePatchChange(messageId, index, approved);
        review.close();
      }}
    />
  );
}
