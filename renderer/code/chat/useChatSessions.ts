import { type SetStateAction, useCallback, useEffect, useRef, useState } from 'react';
import {
  type ChatContext,
  type ChatSession,
  type ChatSessionStore,
  chatScopeKey,
} from '../../agents/sessions/chatSession';
import { dropOnboardingChoices, showCutOffPatches } from './chatRecords';
import { type ChangeSessions, changeChatLate, lateChangesStored, receiveLateChanges } from './lateChatChanges';
import { withSession } from './withSession';

const CHAT_SAVE_DEBOUNCE_MS = 400;
const SAVE_AGAIN_MS = 5000;

interface ChatState {
  sessions: ChatSession[];
  activeId: string;
}

/**
 * The chats of one plugin in one project, as they lie on the disk. `onLateChange` is called when something ends here that
 * an earlier workbench began.
 */
export function useChatSessions(
  store: ChatSessionStore,
  context: ChatContext,
  createSession: () => ChatSession,
  onLateChange: () => void,
) {
  const [state, setState] = useState<ChatState>(() => {
    const first = createSession();
    return { sessions: [first], activeId: first.id };
  });
  /** Always the latest, also for what has waited meanwhile. */
  const latest = useRef(state);
  const interacted = useRef(false);
  /** The scope whose chats are here; nothing is saved before. */
  const [loadedScope, setLoadedScope] = useState<string | null>(null);
  const scope = chatScopeKey(context);
  const heldContext = useRef(context);
  heldContext.current = context;

  const change = useCallback((next: (now: ChatState) => ChatState) => {
    latest.current = next(latest.current);
    setState(latest.current);
  }, []);
  const setSessions = useCallback(
    (next: SetStateAction<ChatSession[]>) =>
      change((now) => ({ ...now, sessions: typeof next === 'function' ? next(now.sessions) : next })),
    [change],
  );

  const announceLateChange = useRef(onLateChange);
  announceLateChange.current = onLateChange;
  const isShown = useRef(true);
  /** Also after the workbench has been left. */
  const changeAnytime = useCallback(
    (next: ChangeSessions) => {
      if (isShown.current) setSessions(next);
      else changeChatLate(store, heldContext.current, next);
    },
    [store, setSessions],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: the scope stands for the context.
  useEffect(() => {
    let shown = true;
    isShown.current = true;
    setLoadedScope(null);
    let waiting: ChangeSessions[] | null = [];
    const stopReceiving = receiveLateChanges(scope, (next) => {
      if (waiting) waiting.push(next);
      else setSessions(next);
      announceLateChange.current();
    });
    lateChangesStored(scope)
      .then(() => store.load(heldContext.current))
      .then((stored) => {
        const sessions = stored?.sessions.map(dropOnboardingChoices).map(showCutOffPatches) ?? [];
        const last = sessions.at(-1);
        if (!shown || !stored || !last || interacted.current) return;
        const isKnown = sessions.some(({ id }) => id === stored.activeSessionId);
        change(() => ({ sessions, activeId: isKnown ? stored.activeSessionId : last.id }));
      })
      // The store keeps what it can't read now beside what is said from here on.
      .catch((error: unknown) => console.warn('Could not load saved chat sessions.', error))
      .finally(() => {
        if (!shown) return;
        for (const next of waiting ?? []) setSessions(next);
        waiting = null;
        setLoadedScope(scope);
      });
    return () => {
      shown = false;
      isShown.current = false;
      stopReceiving();
      for (const next of waiting ?? []) changeChatLate(store, heldContext.current, next);
    };
  }, [store, scope]);

  const isLoaded = loadedScope === scope;
  const saved = useRef<{ state: ChatState; done: Promise<boolean> } | null>(null);
  /** Answers whether the disk has everything that was said so far. */
  const save = useCallback((): Promise<boolean> => {
    const now = latest.current;
    if (saved.current?.state === now) return saved.current.done;
    const done = store.save(heldContext.current, { sessions: now.sessions, activeSessionId: now.activeId });
    const own = { state: now, done };
    saved.current = own;
    void done.then((isDone) => {
      if (!isDone && saved.current === own) saved.current = null;
    });
    return done;
  }, [store]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the chats is saved.
  useEffect(() => {
    if (!isLoaded) return;
    saved.current ??= { state: latest.current, done: Promise.resolve(true) };
    let timer: ReturnType<typeof setTimeout>;
    const trySave = async () => {
      if (!(await save())) timer = setTimeout(trySave, SAVE_AGAIN_MS);
    };
    timer = setTimeout(trySave, CHAT_SAVE_DEBOUNCE_MS);
    return () => clearTimeout(timer);
  }, [isLoaded, state, save]);
  useEffect(
    () => () => {
      if (isLoaded) void save();
    },
    [isLoaded, save],
  );

  const act = (next: (now: ChatState) => ChatState) => {
    interacted.current = true;
    change(next);
  };
  const newSession = () => {
    const session = createSession();
    act(({ sessions }) => ({ sessions: [...sessions, session], activeId: session.id }));
  };

  return {
    sessions: state.sessions,
    activeSession: state.sessions.find(({ id }) => id === state.activeId) ?? state.sessions[0],
    activeSessionId: state.activeId,
    historyLoading: !isLoaded,
    isLoaded,
    setSessions,
    changeAnytime,
    save,
    findSession: useCallback((id: string) => latest.current.sessions.find((session) => session.id === id), []),
    latestSessions: useRef({
      get current() {
        return latest.current.sessions;
      },
    }).current,
    markInteracted: () => {
      interacted.current = true;
    },
    newSession,
    switchSession: (activeId: string) => change((now) => ({ ...now, activeId })),
    renameSession: (id: string, title: string) => {
      const next = title.trim();
      if (next === '') return;
      act((now) => ({ ...now, sessions: withSession(id, (session) => ({ ...session, title: next }))(now.sessions) }));
    },
    deleteSession: (id: string) => {
      const rest = latest.current.sessions.filter((session) => session.id !== id);
      const last = rest.at(-1);
      if (!last) {
        const session = createSession();
        act(() => ({ sessions: [session], activeId: session.id }));
      } else {
        act(({ activeId }) => ({ sessions: rest, activeId: activeId === id ? last.id : activeId }));
      }
    },
  };
}
