// Everything that a screen shows of one planning conversation: what was said, the turn that runs, and the documents.
import { useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanModelSelection } from '../planningAgent';
import { planningChatAt } from './planningChats';
import { missingIn } from './turnMessages';
import { usePlanningDocuments } from './usePlanningDocuments';
import { usePlanningHistory } from './usePlanningHistory';
import { usePlanningTurns } from './usePlanningTurns';

export function usePlanningChat(
  channelName: string,
  context: ChatContext,
  onDocumentStart: (id: string) => void,
  selection: PlanModelSelection | undefined,
) {
  const services = useServices();
  const [chat] = useState(() => planningChatAt(services, { context, channelName }));
  const { messages: said, ...history } = usePlanningHistory(chat, context);
  const documents = usePlanningDocuments(chat, context, onDocumentStart);
  const { answer, notes, ...turns } = usePlanningTurns(chat, selection, history.historyBlocked);
  const messages = useMemo<readonly ChatMessage[]>(
    // When the stream has broken off, the history may have the whole answer before the turn has ended.
    () => [...said, ...(answer ? missingIn(said, [answer]) : notes)],
    [said, answer, notes],
  );
  const files = useMemo(() => said.flatMap((message) => (message.kind === 'files' ? message.files : [])), [said]);
  return { ...history, ...documents, ...turns, messages, files };
}
