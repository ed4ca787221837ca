/*
 * Turns the state of a conversation's current turn into flags for the screen, and wraps what a
 * user can do so that a blocked conversation ignores it. Prompts, choices and curation answers all
 * go through the chat; nothing is stored here. What they bring about returns through the turns
 * store.
 */
import { useStore } from 'zustand';
import type { ComposerMessage } from '../../composer/buildComposerMessage';
import { contentAsText } from '../../composer/contentItems';
import type { CurationFormAnswer } from '../../messages/CurationPromptForm';
import type { ChatMessage } from '../../sessions/chatMessage';
import type { PlanModelSelection } from '../planningAgent';
import type { PlanningChat } from './planningChat';

/**
 * One shared array keeps its identity between renders, so that the memoized message list isn't
 * built again each time.
 */
const NONE: readonly ChatMessage[] = [];

/** What people can say to the planning agent, and how far its answer is. */
export function usePlanningTurns(chat: PlanningChat, selection: PlanModelSelection | undefined, isBlocked: boolean) {
  const turn = useStore(chat.turns.state);
  const answer = turn.phase === 'running' ? turn.answer : null;
  // A blocked call does nothing and returns undefined, so the caller sees no error.
  const unlessBlocked =
    <Given extends unknown[]>(act: (...given: Given) => unknown) =>
    (...given: Given) =>
      isBlocked ? undefined : act(...given);
  return {
    answer,
    notes: turn.phase === 'unconfirmed' ? turn.notes : NONE,
    busy: turn.phase === 'running',
    streaming: answer !== null,
    sendPrompt: unlessBlocked((written: string) => {
      // "  Hi " is sent as "Hi", and a prompt of nothing but spaces isn't sent.
      const text = written.trim();
      return text ? chat.send({ text, files: [] }, selection) : undefined;
    }),
    sendPromptInput: unlessBlocked(({ content, pendingFiles: files }: ComposerMessage) =>
      chat.send({ text: contentAsText(content), files }, selection),
    ),
    chooseOption: unlessBlocked((messageId: string, choiceId: string) => chat.choose(messageId, choiceId, selection)),
    submitCuration: unlessBlocked((messageId: string, answers: CurationFormAnswer[]) =>
      chat.answer(messageId, answers),
    ),
  };
}
