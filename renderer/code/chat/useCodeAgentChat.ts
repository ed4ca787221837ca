// The code chat: sends what people write to an agent, shows its answer while it is written, and keeps every conversation.
import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import type { AgentOutcome, AgentTurnView } from '../../agents/codeAgent/unifiedAgent';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import type { CurationFormAnswer } from '../../agents/messages/CurationPromptForm';
import type { CurationAnswer, CurationMessage } from '../../agents/sessions/chatMessage';
import { type ChatContext, type ChatSession, chatScopeKey } from '../../agents/sessions/chatSession';
import { useServices } from '../../core/services';
import { useIsMounted } from '../../core/useIsMounted';
import type { EngineProfile } from '../model/engineProfile';
import type { SourceBundle } from '../model/sourceBundle';
import { AgentContextBuilder } from './agentContextBuilder';
import {
  chatTitleFrom,
  failureMessage,
  hasNoTitleYet,
  outcomeToMessage,
  textMessage,
  userMessage,
} from './chatRecords';
import { useAgentModelChoice } from './useAgentModelChoice';
import { useChatSessions } from './useChatSessions';
import { useDecidePatchChange } from './useDecidePatchChange';
import { useRecordCompletedTurn } from './useRecordCompletedTurn';
import { useSessionWork } from './useSessionWork';
import { withSession } from './withSession';

const contextBuilder = new AgentContextBuilder();
let idMakers = 0;

/** Ids that no other chat has, also after a restart. */
function useChatMessageIds(): () => string {
  const maker = useRef<{ tag: string; made: number } | null>(null);
  return useCallback(() => {
    if (!maker.current) {
      maker.current = { tag: `${Date.now().toString(36).slice(-4)}${idMakers.toString(36)}`, made: 0 };
      idMakers += 1;
    }
    maker.current.made += 1;
    return `cc_${maker.current.tag}_${maker.current.made}`;
  }, []);
}

/** Writes the file with which the offline agent begins. */
export type WriteAgentFile = (fileName: string, content: string) => unknown;

/** What was said to whom, as a finished turn is kept. */
type Asked = Pick<ChatSession, 'conversationBlocks' | 'summary'> & { userMessageId: string; userText: string };

export function useCodeAgentChat(
  engine: EngineProfile,
  writeFile: WriteAgentFile,
  context: ChatContext,
  bundle: SourceBundle | null,
) {
  const { chatSessions, codeAgent, unifiedCodeAgent } = useServices();
  const agent = context.pluginType.startsWith('code.') && bundle ? unifiedCodeAgent : null;
  const nextId = useChatMessageIds();
  const isMounted = useIsMounted();
  const chats = useChatSessions(
    chatSessions,
    context,
    () => codeAgent.createSession(engine.engineName, nextId),
    // Its patch has changed files of this folder.
    () => void bundle?.reloadTree(),
  );
  const { setSessions, findSession, activeSession, isLoaded } = chats;
  const activeId = activeSession?.id ?? '';
  const work = useSessionWork(setSessions);
  const { occupy, setActivity, appendText, appendPatch, finish } = work;
  const choice = useAgentModelChoice(agent);
  const record = useRecordCompletedTurn({
    unifiedAgent: agent,
    localProjectId: context.projectId,
    nextId,
    setSessions,
  });
  /** Who shows the outcome of a session's turn: each view that attaches to it gets a token of its own. */
  const owners = useRef(new Map<string, symbol>());
  const placeholders = useRef(new Map<string, string>());
  /** Sessions whose turn hasn't been sent yet. */
  const preparing = useRef(new Set<string>());
  const own = (sessionId: string) => {
    const token = Symbol(sessionId);
    owners.current.set(sessionId, token);
    return () => owners.current.get(sessionId) === token;
  };

  const complete = (sessionId: string, placeholder: string, asked: Asked, outcome: AgentOutcome) => {
    const id = nextId();
    const message = outcomeToMessage(id, outcome, asked.userText);
    finish(sessionId, placeholder, [message]);
    placeholders.current.delete(sessionId);
    if (outcome.status !== 'completed') return;
    void record({
      sessionId,
      blocks: asked.conversationBlocks ?? [],
      summary: asked.summary,
      userMessageId: asked.userMessageId,
      userText: asked.userText,
      assistantMessageId: id,
      assistantText: message.text,
      assistantSummary: outcome.summary,
    });
  };

  const viewOf = (sessionId: string, placeholder: string): Required<AgentTurnView> => ({
    onText: (text) => {
      setActivity(sessionId, 'Writing response');
      appendText(sessionId, placeholder, text);
    },
    onPatchDelta: (delta) => appendPatch(sessionId, placeholder, delta),
  });
  const newPlaceholder = (sessionId: string) => {
    const placeholder = nextId();
    placeholders.current.set(sessionId, placeholder);
    return placeholder;
  };
  const resolverFor = (session: Pick<ChatSession, 'conversationBlocks'> | undefined) => ({
    resolveCodeQueries: (...query: Parameters<SourceBundle['resolveCodeQueries']>) => {
      if (!bundle) throw new Error('The code folder is closed.');
      return bundle.resolveCodeQueries(...query);
    },
    resolveHistoryQueries: async (queries: Parameters<AgentContextBuilder['resolveHistory']>[0]) =>
      contextBuilder.resolveHistory(queries, session?.conversationBlocks ?? []),
  });

  /** Waits for the outcome; somebody else shows it when this view has let go of the session meanwhile. */
  const follow = async (
    sessionId: string,
    asked: Asked,
    begin: (view: Required<AgentTurnView>) => Promise<AgentOutcome>,
  ) => {
    if (!agent) return;
    const placeholder = newPlaceholder(sessionId);
    const view = viewOf(sessionId, placeholder);
    const running = begin(view);
    if (!isMounted()) {
      // The workbench was left while the turn was being prepared: whoever comes back finds the answer with the agent.
      agent.detachSession(sessionId);
      await running;
      return;
    }
    agent.attachSession(sessionId, view);
    const isOwner = own(sessionId);
    try {
      const outcome = await running;
      if (isOwner()) complete(sessionId, placeholder, asked, outcome);
    } catch (error) {
      finish(sessionId, placeholder, [failureMessage(nextId(), error, 'failed')]);
    } finally {
      if (isOwner()) owners.current.delete(sessionId);
    }
  };

  const runUnifiedTurn = async (sessionId: string, input: ComposerMessage, userMessageId: string) => {
    const session = findSession(sessionId);
    if (!agent || !bundle || !session) return;
    const { conversationBlocks, summary } = session;
    const release = occupy(sessionId);
    const asked = { conversationBlocks, summary, userMessageId, userText: input.displayText };
    preparing.current.add(sessionId);
    /** Nothing is asked of the service for somebody who has stopped the turn, or deleted its chat. */
    const isStopped = () => !preparing.current.has(sessionId) || !findSession(sessionId);
    try {
      setActivity(sessionId, 'Preparing workspace');
      await bundle.prepareRoot();
      setActivity(sessionId, 'Reading project context');
      const codeGraph = isStopped() ? null : await bundle.buildCodeGraph();
      if (!codeGraph || isStopped()) {
        // The agent has heard nothing that it could continue: the message is offered again instead.
        complete(sessionId, '', asked, { status: 'error', text: 'Cancelled.' });
        return;
      }
      preparing.current.delete(sessionId);
      const { manifest, body } = contextBuilder.build({ codeGraph, blocks: conversationBlocks ?? [], summary });
      setActivity(sessionId, 'Waiting for response');
      await follow(sessionId, asked, (view) =>
        agent.runTurn({
          sessionId,
          localProjectId: context.projectId,
          pluginType: context.pluginType,
          legacyChannelId: context.legacyWorkChannelId,
          model: choice.model,
          reasoningEffort: choice.effort,
          mode: choice.agentMode,
          contextManifest: manifest,
          context: body,
          messageId: userMessageId,
          input,
          sourceResolver: resolverFor(session),
          ...view,
        }),
      );
    } catch (error) {
      finish(sessionId, '', [failureMessage(nextId(), error, 'failed')]);
    } finally {
      preparing.current.delete(sessionId);
      release();
    }
  };

  const begunSessions = useRef(new Set<string>());
  const runOfflineTurn = async (session: ChatSession, userText: string) => {
    const release = occupy(session.id);
    const placeholder = newPlaceholder(session.id);
    const isFirstTurn = !begunSessions.current.has(session.id) && !session.messages.some(({ role }) => role === 'user');
    begunSessions.current.add(session.id);
    try {
      const result = await codeAgent.processTurn({
        sessionId: session.id,
        userText,
        lang: engine,
        isFirstTurn,
        modelId: codeAgent.getModelOptions()[0]?.id ?? '',
        context,
        remoteWorkspaceId: session.remoteWorkspaceId,
        onChunk: (chunk) => appendText(session.id, placeholder, chunk),
      });
      if (result.scaffold) await writeFile(result.scaffold.fileName, result.scaffold.content);
      finish(session.id, placeholder, result.messages);
      const { remoteWorkspaceId } = result;
      if (remoteWorkspaceId !== undefined && remoteWorkspaceId !== session.remoteWorkspaceId) {
        setSessions(withSession(session.id, (now) => ({ ...now, remoteWorkspaceId })));
      }
    } catch (error) {
      const partial = work.partialText(session.id);
      finish(session.id, placeholder, [
        ...(partial ? [textMessage(nextId(), partial)] : []),
        failureMessage(nextId(), error),
      ]);
    } finally {
      release();
    }
  };

  const send = async (message: ComposerMessage) => {
    const session = findSession(activeId);
    const sent = userMessage(nextId(), message);
    if (!session || !sent) return;
    chats.markInteracted();
    setSessions(
      withSession(session.id, (now) => ({
        ...now,
        title: hasNoTitleYet(now) ? chatTitleFrom(sent.text) : now.title,
        messages: [...now.messages, sent],
      })),
    );
    if (agent) await runUnifiedTurn(session.id, { ...message, displayText: sent.text }, sent.id);
    else await runOfflineTurn(session, sent.text);
  };

  // The agent listens for as long as a workbench is open; then the turns of an earlier run are there again.
  const scope = chatScopeKey(context);
  const [enteredScope, setEnteredScope] = useState<string | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scope stands for the context.
  useEffect(() => {
    if (!agent) return;
    let shown = true;
    agent
      .enterEditor({
        localProjectId: context.projectId,
        pluginType: context.pluginType,
        legacyChannelId: context.legacyWorkChannelId,
      })
      .catch((error: unknown) => {
        if (shown) console.warn('Could not connect to the Agent event stream.', error);
      })
      .finally(() => shown && setEnteredScope(scope));
    return () => {
      shown = false;
      setEnteredScope(null);
      agent.leaveEditor().catch((error: unknown) => {
        console.warn('Could not disconnect from the Agent event stream.', error);
      });
    };
  }, [agent, scope]);

  const reattach = useEffectEvent((sessionId: string): (() => void) | undefined => {
    const session = findSession(sessionId);
    const asked = session?.messages.findLast(({ role }) => role === 'user');
    if (!agent || !session || !asked || owners.current.has(sessionId)) return undefined;
    const placeholder = placeholders.current.get(sessionId) ?? newPlaceholder(sessionId);
    const isOwner = own(sessionId);
    let release = () => {};
    const onOutcome = (outcome: AgentOutcome) => {
      if (!isOwner()) return;
      const now = findSession(sessionId) ?? session;
      const { conversationBlocks, summary } = now;
      const isShown =
        outcome.status === 'needs_curation' &&
        now.messages.some(
          (message) => message.kind === 'curation' && message.park.interactionId === outcome.request.interactionId,
        );
      if (isShown) finish(sessionId, placeholder, []);
      else {
        const turn = { conversationBlocks, summary, userMessageId: asked.id, userText: asked.text };
        complete(sessionId, placeholder, turn, outcome);
      }
      release();
    };
    const view = viewOf(sessionId, placeholder);
    const snapshot = agent.attachSession(sessionId, { ...view, onOutcome, sourceResolver: resolverFor(session) });
    if (!snapshot) {
      owners.current.delete(sessionId);
      return undefined;
    }
    release = occupy(sessionId);
    // What was already written here comes again from the beginning.
    finish(sessionId, placeholder, []);
    if (snapshot.text) appendText(sessionId, placeholder, snapshot.text);
    for (const delta of snapshot.patchDeltas) appendPatch(sessionId, placeholder, delta);
    if (snapshot.outcome) onOutcome(snapshot.outcome);
    return release;
  });
  const letGo = useEffectEvent((sessionId: string) => {
    owners.current.delete(sessionId);
    agent?.detachSession(sessionId);
  });
  useEffect(() => {
    if (!isLoaded || enteredScope !== scope) return;
    const release = reattach(activeId);
    return () => {
      release?.();
      letGo(activeId);
    };
  }, [activeId, isLoaded, enteredScope, scope]);

  const submitCuration = async (messageId: string, answers: CurationFormAnswer[]) => {
    const session = findSession(activeId);
    const message = session?.messages.find(({ id }) => id === messageId);
    if (work.of(activeId).owners > 0 || message?.kind !== 'curation' || message.answers || !session) return;
    const { interactionId, taskId, userQuery } = message.park;
    if (!agent || !interactionId || !taskId) return;
    chats.markInteracted();
    setSessions(withSession(session.id, (now) => withAnswers(now, message, answers)));
    const release = occupy(session.id);
    try {
      const { conversationBlocks, summary } = session;
      const asked = { conversationBlocks, summary, userMessageId: message.id, userText: userQuery };
      await follow(session.id, asked, (view) =>
        agent.continueInteraction({
          sessionId: session.id,
          interactionId,
          input: { type: 'curation_answers', answers: answers.map((answer) => agentAnswer(message, answer)) },
          sourceResolver: resolverFor(session),
          ...view,
        }),
      );
    } finally {
      release();
    }
  };

  const decidePatchChange = useDecidePatchChange({
    enabled: agent !== null,
    activeSessionId: activeId,
    bundle,
    latestRef: chats.latestSessions,
    changeSessions: chats.changeAnytime,
    saveChats: chats.save,
    occupy,
    appendTo: (sessionId, messages) =>
      chats.changeAnytime(withSession(sessionId, (now) => ({ ...now, messages: [...now.messages, ...messages] }))),
    nextId,
  });

  const stopTurn = (sessionId: string) => {
    preparing.current.delete(sessionId);
    agent?.cancel(sessionId);
  };

  const { owners: busyOwners, activity, streaming } = work.of(activeId);
  const busy = busyOwners > 0;
  const sendInput = async (message: ComposerMessage) => {
    if (!busy) await send(message);
  };
  const sendPrompt = (prompt: string) => {
    const text = prompt.trim();
    if (text === '') return;
    void sendInput({ displayText: text, content: [{ type: 'text', text }], pendingFiles: [], references: [] });
  };
  return {
    messages: activeSession?.messages ?? [],
    sessions: useMemo(() => chats.sessions.map(({ id, title }) => ({ id, title })).reverse(), [chats.sessions]),
    activeSessionId: activeId,
    historyLoading: chats.historyLoading,
    busy,
    streaming,
    activity,
    agentModels: agent ? choice.models : undefined,
    model: choice.model,
    effort: choice.effort,
    setModel: choice.setModel,
    setEffort: choice.setEffort,
    agentMode: choice.agentMode,
    setAgentMode: choice.setAgentMode,
    sendInput,
    sendPrompt,
    chooseOption: (messageId: string, choiceId: string) => {
      const message = findSession(activeId)?.messages.find(({ id }) => id === messageId);
      if (busy || message?.kind !== 'choices' || message.answeredChoiceId !== undefined) return;
      setSessions(
        withSession(activeId, (now) => ({
          ...now,
          messages: now.messages.map((each) => (each === message ? { ...message, answeredChoiceId: choiceId } : each)),
        })),
      );
      sendPrompt(message.choices.find(({ id }) => id === choiceId)?.label ?? choiceId);
    },
    submitCuration,
    decidePatchChange,
    newSession: chats.newSession,
    switchSession: chats.switchSession,
    renameSession: chats.renameSession,
    deleteSession: (id: string) => {
      // Else its turn would go on asking for files, and cost money, for an answer that nobody sees.
      stopTurn(id);
      chats.deleteSession(id);
    },
    cancelTurn: () => stopTurn(activeId),
  };
}

function withAnswers(
  session: ChatSession,
  message: CurationMessage,
  answers: readonly CurationFormAnswer[],
): ChatSession {
  const given: Record<string, CurationAnswer> = Object.fromEntries(
    answers.map(({ prompt_id, selected_ids, free_text }) => [
      prompt_id,
      { selectedIds: selected_ids, ...(free_text && { freeText: free_text }) },
    ]),
  );
  return {
    ...session,
    messages: session.messages.map((each) => (each.id === message.id ? { ...message, answers: given } : each)),
  };
}

function agentAnswer({ park }: CurationMessage, { prompt_id, selected_ids, free_text }: CurationFormAnswer) {
  const customInputId = park.prompts.find(({ promptId }) => promptId === prompt_id)?.customInputId;
  const text = free_text.trim();
  return {
    questionId: prompt_id,
    ...(selected_ids[0] !== undefined && { selectedOptionId: selected_ids[0] }),
    ...(text !== '' && customInputId !== undefined && { customInputId, text }),
  };
}
