import { createStore } from 'zustand';
import type { StreamingPatch } from '../../agents/sessions/chatMessage';

/** What is being answered. */
export interface Turn {
  sessionId: string;
  questionId: string;
  questionText: string;
  /** The same for duplicates of the answer, so that it comes into the conversation once. */
  answerId: string;
}

export type TurnState =
  /** Nothing has been asked of the service yet. */
  | { phase: 'preparing' | 'reading' }
  | { phase: 'waiting' }
  | { phase: 'writing'; text: string; patch?: StreamingPatch };

export type RunningTurn = Turn & TurnState;

export const turnOf = (sessionId: string, questionId: string, questionText: string): Turn => ({
  sessionId,
  questionId,
  questionText,
  answerId: `${questionId}_answer`,
});

/** The turns that people see, at most one in each session. */
export class RunningTurns {
  /** By session. */
  readonly state = createStore<Readonly<Record<string, RunningTurn>>>(() => ({}));

  of(sessionId: string): RunningTurn | undefined {
    return this.state.getState()[sessionId];
  }

  has({ sessionId, answerId }: Turn): boolean {
    return this.of(sessionId)?.answerId === answerId;
  }

  /** Changes nothing while a newer one is there. */
  show(turn: Turn, state: TurnState): void {
    if (!this.of(turn.sessionId) || this.has(turn)) this.state.setState({ [turn.sessionId]: { ...turn, ...state } });
  }

  hide(turn: Turn): void {
    if (!this.has(turn)) return;
    const { [turn.sessionId]: _, ...others } = this.state.getState();
    this.state.setState(others, true);
  }

  clear(): void {
    this.state.setState({}, true);
  }
}
