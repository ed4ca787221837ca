// The whole state of one planning conversation: what was said, the turn that runs, and the documents.
import { useMemo } from 'react';
import { useServices } from '../../../core/services';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanModelSelection } from '../planningAgent';
import { turnScopeOf } from './planningScope';
import { runningTurnsOf } from './runningTurn';
import { usePlanningDocuments } from './usePlanningDocuments';
import { usePlanningHistory } from './usePlanningHistory';
import { usePlanningTurns } from './usePlanningTurns';

export function usePlanningChat(
  channelName: string,
  context: ChatContext | undefined,
  onDocumentStart: (id: string) => void,
  selection: PlanModelSelection | undefined,
  onUnsent: (text: string) => void,
) {
  const { planningAgent } = useServices();
  const documents = usePlanningDocuments(context, onDocumentStart);
  const history = usePlanningHistory(channelName, context, () => {
    // The answer of a turn that runs here is not on its way alone.
    if (!runningTurnsOf(planningAgent).has(turnScopeOf(context))) void documents.readNewDocuments('unseen');
  });
  const { answer, ...turns } = usePlanningTurns({ channelName, context, selection, history, documents, onUnsent });

  const { messages: said, setMessages: _, ...historyState } = history;
  const messages = useMemo<readonly ChatMessage[]>(() => (answer ? [...said, answer] : said), [said, answer]);
  const files = useMemo(() => said.flatMap((message) => (message.kind === 'files' ? message.files : [])), [said]);
  return {
    ...historyState,
    ...turns,
    messages,
    files,
    documents: documents.documents,
    writtenDocumentId: documents.writtenDocumentId,
    documentsLoading: documents.documentsLoading,
    documentsFetching: documents.documentsFetching,
    documentsError: documents.documentsError,
    documentRevision: documents.documentRevision,
    retryDocuments: documents.retryDocuments,
    renameDocument: documents.renameDocument,
    deleteDocument: documents.deleteDocument,
    readDocumentMarkdown: (url: string) => planningAgent.readDocumentMarkdown(url),
  };
}
