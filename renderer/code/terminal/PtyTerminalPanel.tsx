// The shells of this computer, one tab each.
import { CircleCheck, CircleX, Eraser, Plus, RotateCw } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { PtyShell } from '../../../shared/bridge';
import { useTranslation, useUiText } from '../../text';
import { IconButton, shortcutText, ToolbarSelect } from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import { measureTerminal } from './measureTerminal';
import { PtyTabs, type TerminalNaming } from './PtyTabs';
import { LEAVE_HINT_ID, PtyTerminalView } from './PtyTerminalView';
import type { PtySessions } from './ptySessions';
import { SHELL_CHOICES } from './shells';
import { TerminalError } from './TerminalError';
import './terminal.css';

/**
 * The sessions belong to `terminals`, which comes from outside. Only the chosen shell and the
 * unfinished renaming live here, and they are lost when the panel unmounts.
 */
export function PtyTerminalPanel({ terminals }: { terminals: PtySessions }) {
  const ui = useUiText();
  const { t } = useTranslation();
  const body = useRef<HTMLDivElement>(null);
  // `show` gets a function instead of a size, so the body is measured at the time of the call, and
  // undefined stands for a body that isn't mounted. What `show` returns becomes the cleanup.
  useEffect(
    () => terminals.show({ size: () => (body.current ? measureTerminal(body.current) : undefined) }),
    [terminals],
  );
  // `look` is part of each view's key, so another value mounts all views anew, and they read the
  // page's colours again. `cleared` and `uses` are signals: the views react to a change of the
  // number. A session missing from `cleared` gets 0, which clears nothing.
  const { sessions, activeId, creating, error, look, cleared, uses } = useStore(terminals.state);
  // Used for new terminals and for a restart alike.
  const [shell, setShell] = useState<PtyShell>(SHELL_CHOICES[0].id);
  // Kept here rather than in the tabs because the restart button needs it too: it is disabled
  // while a name is being saved.
  const [naming, setNaming] = useState<TerminalNaming | null>(null);
  const active = sessions.find(({ id }) => id === activeId);

  // Every session has a mounted view and only the active one is visible, since unmounting disposes
  // of the emulator. A restart opens the new terminal only after `close` has succeeded. The exit
  // code is compared with undefined, so that 0 is shown as well.
  return (
    <div className="terminal">
      {error !== null && <TerminalError message={error} onRetry={() => void terminals.lookForSessions()} />}
      <div className="terminal__tools">
        <ToolbarSelect
          ariaLabel={ui('Shell')}
          options={SHELL_CHOICES.map(({ id }) => id)}
          value={shell}
          onChange={setShell}
          fitContent
          // In a narrow panel the open terminals need the room more than the kind of the next one.
          className="h-6 text-caption @max-xs/terminal:px-0.5 @max-xs/terminal:[&>span]:hidden"
        />
        <IconButton
          size="sm"
          label={ui('New terminal')}
          icon={<Plus />}
          disabled={creating}
          onClick={() => void terminals.open(shell)}
        />
        <PtyTabs terminals={terminals} naming={naming} onNaming={setNaming} />
        <div className="ml-auto flex flex-none items-center gap-1">
          {active?.commandExitCode !== undefined && <ExitCode code={active.commandExitCode} />}
          <IconButton
            size="sm"
            label={ui('Clear')}
            icon={<Eraser />}
            disabled={!active}
            onClick={() => active && void terminals.clear(active.id)}
          />
          <IconButton
            size="sm"
            label={ui('Restart terminal')}
            icon={<RotateCw />}
            disabled={!active || creating || naming?.isSaving}
            onClick={() => active && void terminals.close(active.id).then(() => terminals.open(shell))}
          />
        </div>
      </div>
      <div ref={body} className="terminal__body">
        {sessions.map((session) => (
          <PtyTerminalView
            key={`${session.id}:${look}`}
            session={session}
            active={session.id === activeId}
            onError={(message) => terminals.showError(message)}
            clearSignal={cleared[session.id] ?? 0}
            uses={uses}
          />
        ))}
        {sessions.length === 0 && error === null && !creating && (
          <p className="terminal__empty">{ui('No open terminals.')}</p>
        )}
      </div>
      {active && (
        <p id={LEAVE_HINT_ID} className="terminal__hint">
          {t('code.leaveTerminal', { keys: shortcutText(codeShortcuts.releaseTab) })}
        </p>
      )}
    </div>
  );
}

/**
 * Zero counts as success and any other code as failure, as is usual for shells. `data-failed` is
 * left out for zero, so styles can go by its presence.
 */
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
