/*
 * Gives a component the session's whole state and renders it again on each change.
 */
import { useStore } from 'zustand';
import type { LanguageSession } from './languageSession';

export const useLanguageServerSession = (session: LanguageSession) => useStore(session.state);
