import { useQuery, useQueryClient } from '@tanstack/react-query';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { queryKeys } from '../../../core/queryClient';
import { useServices } from '../../../core/services';
import { ProjectFolderMissingError } from '../../../projects/model/files/projectFolder';
import { autosavePlanningDocuments, mergeDocumentsById } from '../../documents/planningDocuments';
import type { ChatContext } from '../../sessions/chatSession';
import type { PlanDocumentStreamEvent, PlanningDocument } from '../planningAgent';
import { olderVersionKeys, readNewVersions, versionKey, versionKeys } from './newVersions';
import { turnScopeOf } from './planningScope';
import { runningTurnsOf } from './runningTurn';

const NONE: readonly PlanningDocument[] = [];

/** The documents of a conversation: those of the service, and those that the agent is writing. New versions are saved. */
export function usePlanningDocuments(context: ChatContext | undefined, onDocumentStart: (id: string) => void) {
  const { planningAgent: agent, projects, scopedFs } = useServices();
  const queries = useQueryClient();
  const [served, setServed] = useState(NONE);
  const [live, setLive] = useState(NONE);
  const [writtenDocumentId, setWrittenDocumentId] = useState<string | null>(null);
  const [documentRevision, setDocumentRevision] = useState(0);
  const [saveError, setSaveError] = useState<Error | null>(null);

  /** A list that was asked for before the agent wrote on knows nothing of it. */
  const stream = useRef({ isActive: false, generation: 0, listedAt: 0 });
  const writing = useRef({ documents: NONE, frame: 0 });
  /** Versions that were there before the last turn. */
  const known = useRef<ReadonlySet<string>>(new Set());
  /** A turn has ended, here or while nobody looked, and its documents are still to be saved. */
  const endedTurn = useRef<'seen' | 'unseen' | null>(null);
  const saves = useRef({ pending: new Map<string, PlanningDocument>(), chain: Promise.resolve() });

  const queryKey = context
    ? queryKeys.plan.documents(context.projectId, context.pluginType, context.planningWorkChannelId)
    : ['plan', 'documents', 'none'];
  const list = useQuery({
    queryKey,
    enabled: context !== undefined,
    queryFn: () => {
      stream.current.listedAt = stream.current.generation;
      return agent.listDocuments(context!);
    },
  });
  const { data, dataUpdatedAt } = list;

  const save = (documents: readonly PlanningDocument[]) => {
    const { pending } = saves.current;
    for (const document of documents) pending.set(versionKey(document.id, document.version), document);
    saves.current.chain = saves.current.chain.then(async () => {
      const taken = [...pending];
      if (!context || taken.length === 0) return;
      try {
        const project = await projects.getById(context.projectId);
        // They wait for the folder to come back.
        if (!project) throw new ProjectFolderMissingError();
        await autosavePlanningDocuments(
          scopedFs,
          project,
          taken.map(([, document]) => document),
        );
        for (const [key, document] of taken) if (pending.get(key) === document) pending.delete(key);
        setSaveError(null);
        void queries.invalidateQueries({ queryKey: ['planning-local-files', context.projectId] });
      } catch (error) {
        setSaveError(error as Error);
      }
    });
  };

  const showLive = () => {
    writing.current.frame = 0;
    setLive(writing.current.documents);
  };
  const setWriting = (documents: readonly PlanningDocument[]) => {
    writing.current.documents = documents;
    writing.current.frame ||= requestAnimationFrame(showLive);
  };
  const dropLive = () => {
    cancelAnimationFrame(writing.current.frame);
    writing.current = { documents: NONE, frame: 0 };
    setLive(NONE);
  };
  useEffect(() => () => cancelAnimationFrame(writing.current.frame), []);

  const takeList = useEffectEvent(() => {
    if (!data || stream.current.listedAt !== stream.current.generation) return;
    setServed(data);
    if (!stream.current.isActive) dropLive();
    if (endedTurn.current) void saveNewVersions(data);
    // What a turn brings can be listed before the turn has told its end.
    else if (!context || !runningTurnsOf(agent).has(turnScopeOf(context))) noteKnown(data);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for every answer of the service, also for an equal one.
  useEffect(() => takeList(), [data, dataUpdatedAt]);

  const noteKnown = (documents: readonly PlanningDocument[]) => {
    known.current = new Set([...known.current, ...versionKeys(documents)]);
  };
  /** For a turn that has ended, also while nobody looks: its new versions are in the project all the same. */
  const saveNewVersions = async (listed?: readonly PlanningDocument[]) => {
    if (!context) return;
    const ended = endedTurn.current;
    endedTurn.current = null;
    try {
      const documents = listed ?? (await agent.listDocuments(context));
      // Nobody knows what was there before an unseen turn: it may have written any of the latest versions.
      const before = ended === 'unseen' ? olderVersionKeys(documents) : known.current;
      save(await readNewVersions(documents, before, (url) => agent.readDocumentMarkdown(url)));
      noteKnown(documents);
    } catch (error) {
      // The next list is looked through again.
      endedTurn.current = ended ?? 'seen';
      setSaveError(error as Error);
    }
  };
  const leave = useEffectEvent(() => {
    if (endedTurn.current) void saveNewVersions();
  });
  useEffect(() => () => leave(), []);

  const fetchAgain = async () => {
    await queries.cancelQueries({ queryKey });
    await queries.invalidateQueries({ queryKey });
  };
  const endStream = () => {
    stream.current.isActive = false;
    stream.current.generation += 1;
    setWrittenDocumentId(null);
  };
  const documents = useMemo(() => mergeDocumentsById(served, live), [served, live]);

  return {
    documents,
    /** More of its text is on its way. */
    writtenDocumentId,
    documentsLoading: context !== undefined && list.isPending,
    documentsFetching: list.isFetching,
    documentsError: list.error ?? saveError,
    documentRevision,
    saveNewVersions,

    onDocument(event: PlanDocumentStreamEvent) {
      const { documents: written } = writing.current;
      if (event.type === 'started') {
        const { id, name, version = 0 } = event;
        const begun = { id, name, version, markdown: '', versions: [], updatedAt: new Date().toISOString() };
        stream.current.isActive = true;
        stream.current.generation += 1;
        setWriting([...written.filter((document) => document.id !== id), begun]);
        setWrittenDocumentId(id);
        setDocumentRevision((revision) => revision + 1);
        onDocumentStart(id);
        return;
      }
      const { id, markdown, name } = event;
      setWriting(
        written.map((document) =>
          document.id === id
            ? { ...document, markdown: document.markdown + markdown, name: name ?? document.name }
            : document,
        ),
      );
    },
    failDocumentStream: endStream,
    completeDocumentStream(given: readonly PlanningDocument[] = []) {
      endStream();
      if (given.length === 0) return;
      const merged = mergeDocumentsById(served, given);
      setServed(merged);
      save(given);
      dropLive();
      setDocumentRevision((revision) => revision + 1);
      stream.current.listedAt = stream.current.generation;
      queries.setQueryData(queryKey, merged);
    },
    /** After a turn: its new versions are saved. */
    async readNewDocuments(ended: 'seen' | 'unseen') {
      endedTurn.current = ended;
      await fetchAgain();
    },
    async retryDocuments() {
      save([]);
      await fetchAgain();
    },
    async renameDocument(id: string, expectedVersion: number, name: string) {
      if (context) await agent.renameDocument(context, id, expectedVersion, name);
      await fetchAgain();
    },
    async deleteDocument(id: string, expectedVersion: number) {
      if (context) await agent.deleteDocument(context, id, expectedVersion);
      await fetchAgain();
    },
  };
}
