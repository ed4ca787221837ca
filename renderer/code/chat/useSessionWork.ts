import { useCallback, useEffect, useRef, useState } from 'react';
import type { PatchDelta } from '../../agents/codeAgent/agentPatch';
import type { ChatMessage, StreamingPatch } from '../../agents/sessions/chatMessage';
import type { ChatSession } from '../../agents/sessions/chatSession';
import { mergePatchDelta, textMessage } from './chatRecords';
import { withSession } from './withSession';

interface Work {
  /** A turn, an answer and a patch can keep one session busy at the same time. */
  owners: number;
  activity: string | null;
  streaming: boolean;
}

interface Writing {
  messageId: string;
  text: string;
  patch?: StreamingPatch;
  frame: number;
}

const IDLE: Work = { owners: 0, activity: null, streaming: false };

/** What goes on in each session, and the answers that are being written: drawn at most once a display frame. */
export function useSessionWork(setSessions: (change: (sessions: ChatSession[]) => ChatSession[]) => void) {
  const [work, setWork] = useState<Readonly<Record<string, Work>>>({});
  const writings = useRef(new Map<string, Writing>());

  const change = useCallback((sessionId: string, next: (now: Work) => Partial<Work>) => {
    setWork((all) => {
      const now = all[sessionId] ?? IDLE;
      return { ...all, [sessionId]: { ...now, ...next(now) } };
    });
  }, []);

  useEffect(() => {
    const { current } = writings;
    return () => {
      for (const { frame } of current.values()) cancelAnimationFrame(frame);
      current.clear();
    };
  }, []);

  const occupy = useCallback(
    (sessionId: string) => {
      change(sessionId, ({ owners }) => ({ owners: owners + 1 }));
      let held = true;
      return () => {
        if (held) change(sessionId, ({ owners }) => ({ owners: owners - 1, ...(owners <= 1 && { activity: null }) }));
        held = false;
      };
    },
    [change],
  );

  const write = useCallback(
    (sessionId: string, messageId: string, next: (now: Pick<Writing, 'text' | 'patch'>) => Partial<Writing>) => {
      let writing = writings.current.get(sessionId);
      if (writing?.messageId !== messageId) {
        if (writing) cancelAnimationFrame(writing.frame);
        writing = { messageId, text: '', frame: 0 };
        writings.current.set(sessionId, writing);
      }
      Object.assign(writing, next(writing));
      const { current } = writings;
      const held = writing;
      const isBlank = !held.text.trim() && !held.patch?.changes.some(({ text }) => text.trim());
      if (isBlank || held.frame) return;
      held.frame = requestAnimationFrame(() => {
        held.frame = 0;
        if (current.get(sessionId) !== held) return;
        const message = { ...textMessage(messageId, held.text), ...(held.patch && { streamingPatch: held.patch }) };
        change(sessionId, () => ({ streaming: true }));
        setSessions(
          withSession(sessionId, (session) => {
            const place = session.messages.findIndex(({ id }) => id === messageId);
            const messages = place < 0 ? [...session.messages, message] : session.messages.with(place, message);
            return { ...session, messages };
          }),
        );
      });
    },
    [change, setSessions],
  );

  return {
    of: (sessionId: string) => work[sessionId] ?? IDLE,
    occupy,
    setActivity: useCallback(
      (sessionId: string, activity: string) => change(sessionId, () => ({ activity })),
      [change],
    ),
    appendText: useCallback(
      (sessionId: string, messageId: string, chunk: string) =>
        write(sessionId, messageId, ({ text }) => ({ text: text + chunk })),
      [write],
    ),
    appendPatch: useCallback(
      (sessionId: string, messageId: string, delta: PatchDelta) =>
        write(sessionId, messageId, ({ patch }) => ({ patch: mergePatchDelta(patch, delta) })),
      [write],
    ),
    partialText: (sessionId: string) => writings.current.get(sessionId)?.text ?? '',
    /** The answer is complete: these messages take the place of what was being written. */
    finish: useCallback(
      (sessionId: string, messageId: string, messages: readonly ChatMessage[]) => {
        const writing = writings.current.get(sessionId);
        if (writing?.messageId === messageId) {
          cancelAnimationFrame(writing.frame);
          writings.current.delete(sessionId);
        }
        change(sessionId, () => ({ streaming: false }));
        setSessions(
          withSession(sessionId, (session) => ({
            ...session,
            messages: [...session.messages.filter(({ id }) => id !== messageId), ...messages],
          })),
        );
      },
      [change, setSessions],
    ),
  };
}
