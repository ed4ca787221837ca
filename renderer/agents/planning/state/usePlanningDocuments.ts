/*
 * Gives a screen the documents of one conversation and the calls that change them. The query runs
 * documents.read() and lends only its loading, fetching and error flags; the documents themselves
 * come from the conversation's store, where served and live are merged. Renaming and deleting go
 * to the agent first and then fetch the list again.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useMemo } from 'react';
import { useStore } from 'zustand';
import { queryKeys } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { mergeDocumentsById } from '../../documents/planningDocuments';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanningChat } from './planningChat';

/** The documents of a conversation: those of the service, and those that the agent is writing. */
export function usePlanningDocuments(
  { documents, turns }: PlanningChat,
  context: ChatContext,
  onDocumentStart: (id: string) => void,
) {
  const { planningAgent: agent } = useServices();
  const { served, live, writtenId, revision, saveError, saves } = useStore(documents.state);
  const queries = useQueryClient();
  const list = useQuery({
    queryKey: queryKeys.plan.documents(context.projectId, context.pluginType, context.planningWorkChannelId),
    queryFn: () => documents.read(),
  });
  // As an effect event this calls the latest onDocumentStart without making it a dependency, so a
  // new callback on a later render doesn't announce the same document again. While writtenId is
  // null, nothing is announced.
  const showWritten = useEffectEvent(() => writtenId !== null && onDocumentStart(writtenId));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a document can be begun again.
  useEffect(() => {
    showWritten();
  }, [writtenId, revision]);

  // The effect depends on the id alone, so a new context object for the same project doesn't run
  // it again.
  const { projectId } = context;
  useEffect(() => {
    // The marks of what the project has.
    if (saves > 0) void queries.invalidateQueries({ queryKey: ['planning-local-files', projectId] });
  }, [saves, queries, projectId]);

  return {
    documents: useMemo(() => mergeDocumentsById(served, live), [served, live]),
    /** More of its text is on its way. */
    writtenDocumentId: writtenId,
    documentsLoading: list.isPending,
    documentsFetching: list.isFetching,
    documentsError: list.error ?? saveError,
    documentRevision: revision,
    async retryDocuments() {
      await Promise.all([turns.settle(), list.refetch()]);
    },
    async renameDocument(id: string, expectedVersion: number, name: string) {
      // When this rejects, the refetch is skipped and the caller gets the error.
      await agent.renameDocument(context, id, expectedVersion, name);
      await list.refetch();
    },
    async deleteDocument(id: string, expectedVersion: number) {
      await agent.deleteDocument(context, id, expectedVersion);
      await list.refetch();
    },
    readDocumentMarkdown: (url: string) => agent.readDocumentMarkdown(url),
  };
}
