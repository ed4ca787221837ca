// The shells of this computer, one tab each.
import { CircleCheck, CircleX, Eraser, Pencil, Plus, RotateCw, X } from 'lucide-react';
import { type FormEvent, useCallback, useEffect, useRef, useState } from 'react';
import type { PtySessionView, PtyShell } from '../../../shared/bridge';
import { useIsMounted } from '../../core/useIsMounted';
import { useUiText } from '../../text';
import { failureText, IconButton, ToolbarSelect } from '../../ui';
import { PtyTerminalView } from './PtyTerminalView';
import { ptyClient } from './ptyClient';
import { SHELL_CHOICES } from './shells';
import { TerminalError } from './TerminalError';
import './terminal.css';

interface PtyTerminalPanelProps {
  /** Give the panel a key with it. */
  rootPath: string;
  prepareRoot(): Promise<void>;
}

/** Shells whose set-up is still on their screen, also while no panel is there. */
const starting = new Set<string>();

export function PtyTerminalPanel({ rootPath, prepareRoot }: PtyTerminalPanelProps) {
  const ui = useUiText();
  const [shell, setShell] = useState<PtyShell>(SHELL_CHOICES[0].id);
  const [sessions, setSessions] = useState<readonly PtySessionView[]>([]);
  const [activeId, setActiveId] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const [creating, setCreating] = useState(false);
  const [renaming, setRenaming] = useState<{ id: string; name: string } | null>(null);
  const [savingName, setSavingName] = useState(false);
  const [clearSignals, setClearSignals] = useState<Readonly<Record<string, number>>>({});
  /** Each retry loads the sessions and draws their views anew. */
  const [attempt, setAttempt] = useState(0);
  const isCreating = useRef(false);
  const isMounted = useIsMounted();
  const active = sessions.find(({ id }) => id === activeId);

  const change = useCallback(
    (id: string, changes: Partial<PtySessionView>) =>
      setSessions((list) => list.map((session) => (session.id === id ? { ...session, ...changes } : session))),
    [],
  );
  const fail = (failure: unknown) => setError(failureText(failure));
  const clear = useRef(async (id: string) => {
    try {
      await ptyClient.clear(id);
      setClearSignals((signals) => ({ ...signals, [id]: (signals[id] ?? 0) + 1 }));
    } catch (failure) {
      fail(failure);
    }
  });

  useEffect(() => {
    return ptyClient.subscribe((event) => {
      if (event.kind === 'ptyStatus') {
        const { sessionId, cwd, commandExitCode } = event;
        change(sessionId, { commandExitCode });
        const uncover = () => change(sessionId, { cwd });
        // Until its first prompt a shell shows how the application has set it up.
        if (starting.delete(sessionId)) void clear.current(sessionId).then(uncover);
        else uncover();
      } else if (event.kind === 'ptyExit') change(event.sessionId, { exited: true, exitCode: event.exitCode });
    });
  }, [change]);

  /** Nobody would find a session that begins after its panel is gone. */
  const create = async (kind: PtyShell, isWanted: () => boolean): Promise<PtySessionView | null> => {
    await prepareRoot();
    if (!isWanted()) return null;
    const session = await ptyClient.create(rootPath, kind);
    starting.add(session.id);
    if (isWanted()) return session;
    await ptyClient.dispose(session.id).catch(() => {});
    return null;
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry is asked for by its number.
  useEffect(() => {
    let isCurrent = true;
    const isWanted = () => isCurrent;
    const load = async () => {
      const known = await ptyClient.list(rootPath);
      for (const { id, cwd } of known) {
        // Its first prompt came while nobody was here.
        if (cwd !== undefined && starting.delete(id)) await ptyClient.clear(id);
      }
      if (!isCurrent) return;
      const shown = known.length > 0 ? known : [await create(SHELL_CHOICES[0].id, isWanted)].filter((each) => !!each);
      if (!isCurrent) return;
      setSessions(shown);
      setActiveId(shown[0]?.id ?? null);
    };
    setError(null);
    load().catch((failure: unknown) => {
      if (isCurrent) fail(failure);
    });
    return () => {
      isCurrent = false;
    };
  }, [rootPath, prepareRoot, attempt]);

  const open = async () => {
    if (isCreating.current) return;
    isCreating.current = true;
    setCreating(true);
    setError(null);
    try {
      const session = await create(shell, isMounted);
      if (!session) return;
      setSessions((list) => [...list, session]);
      setActiveId(session.id);
    } catch (failure) {
      fail(failure);
    } finally {
      isCreating.current = false;
      setCreating(false);
    }
  };
  const close = async (id: string) => {
    try {
      await ptyClient.dispose(id);
      const others = sessions.filter((session) => session.id !== id);
      setSessions((list) => list.filter((session) => session.id !== id));
      setActiveId((current) => (current === id ? (others[0]?.id ?? null) : current));
    } catch (failure) {
      fail(failure);
    }
  };
  const saveName = async (event: FormEvent) => {
    event.preventDefault();
    const name = renaming?.name.trim();
    if (!renaming || !name || savingName) return;
    const { id } = renaming;
    setSavingName(true);
    try {
      await ptyClient.rename(id, name);
      change(id, { name });
      setRenaming((current) => (current?.id === id ? null : current));
    } catch (failure) {
      fail(failure);
    } finally {
      setSavingName(false);
    }
  };

  return (
    <div className="terminal">
      {error !== null && <TerminalError message={error} onRetry={() => setAttempt(attempt + 1)} />}
      <div className="terminal__tools">
        <ToolbarSelect
          ariaLabel={ui('Shell')}
          options={SHELL_CHOICES.map(({ id }) => id)}
          value={shell}
          onChange={setShell}
          fitContent
          className="h-6 text-caption"
        />
        <IconButton
          size="sm"
          label={ui('New terminal')}
          icon={<Plus />}
          disabled={creating}
          onClick={() => void open()}
        />
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset has a look of its own. */}
        <div role="group" aria-label={ui('Terminals')} className="terminal__tabs">
          {sessions.map((session) => {
            const { id, name, cwd, exited, exitCode } = session;
            const isActive = id === activeId;
            if (renaming?.id === id) {
              return (
                <form key={id} className="terminal__tab" data-active onSubmit={(event) => void saveName(event)}>
                  <input
                    ref={focusOnce}
                    aria-label={ui('Rename terminal')}
                    value={renaming.name}
                    disabled={savingName}
                    onChange={(event) => setRenaming({ id, name: event.target.value })}
                    onKeyDown={(event) => {
                      if (event.key === 'Escape' && !savingName) setRenaming(null);
                    }}
                  />
                  <button type="submit" disabled={savingName || renaming.name.trim() === ''}>
                    {ui('Rename')}
                  </button>
                  <IconButton
                    size="sm"
                    label={ui('Close')}
                    icon={<X />}
                    disabled={savingName}
                    onClick={() => setRenaming(null)}
                  />
                </form>
              );
            }
            return (
              <div
                key={id}
                ref={isActive ? bringIntoView : undefined}
                className="terminal__tab"
                data-active={isActive || undefined}
              >
                <button
                  type="button"
                  aria-pressed={isActive}
                  title={cwd ? `${name} — ${cwd}` : name}
                  onClick={() => {
                    setActiveId(id);
                    if (!savingName) setRenaming(null);
                  }}
                >
                  {name}
                  {exited && ` (${exitCode})`}
                </button>
                {isActive && (
                  <IconButton
                    size="sm"
                    label={ui('Rename terminal')}
                    icon={<Pencil />}
                    disabled={creating || savingName}
                    onClick={() => setRenaming({ id, name })}
                  />
                )}
                <IconButton size="sm" label={`${ui('Close')} ${name}`} icon={<X />} onClick={() => void close(id)} />
              </div>
            );
          })}
        </div>
        <div className="ml-auto flex flex-none items-center gap-1">
          {active?.commandExitCode !== undefined && <ExitCode code={active.commandExitCode} />}
          <IconButton
            size="sm"
            label={ui('Clear')}
            icon={<Eraser />}
            disabled={!active}
            onClick={() => active && void clear.current(active.id)}
          />
          <IconButton
            size="sm"
            label={ui('Restart terminal')}
            icon={<RotateCw />}
            disabled={!active || creating || savingName}
            onClick={() => active && void close(active.id).then(open)}
          />
        </div>
      </div>
      <div className="terminal__body">
        {sessions.map((session) => (
          <PtyTerminalView
            key={`${session.id}:${attempt}`}
            session={session}
            active={session.id === activeId}
            covered={session.shell !== 'cmd' && session.cwd === undefined && !session.exited}
            onError={setError}
            clearSignal={clearSignals[session.id] ?? 0}
          />
        ))}
        {sessions.length === 0 && error === null && !creating && (
          <p className="terminal__empty">{ui('No open terminals.')}</p>
        )}
      </div>
    </div>
  );
}

/** For a field that appears because somebody wants to write in it. */
const focusOnce = (field: HTMLInputElement | null) => {
  field?.focus();
  field?.select();
};

/** For the tab that becomes the active one, among more than there is room for. */
const bringIntoView = (tab: HTMLElement | null) => tab?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });

function ExitCode({ code }: { code: number }) {
  const ui = useUiText();
  const Icon = code === 0 ? CircleCheck : CircleX;
  return (
    <span
      role="status"
      title={ui('Exit code')}
      aria-label={`${ui('Exit code')}: ${code}`}
      data-failed={code !== 0 || undefined}
      className="terminal__exit"
    >
      <Icon aria-hidden />
      {code}
    </span>
  );
}
