import type { ChatSession } from '../../agents/sessions/chatSession';

/** Changes one session of a list. */
export const withSession =
  (id: string, change: (session: ChatSession) => ChatSession) =>
  (sessions: ChatSession[]): ChatSession[] =>
    sessions.map((session) => (session.id === id ? change(session) : session));
