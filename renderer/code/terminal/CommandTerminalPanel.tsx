/*
 * Shows the command terminals of one root folder: the printed lines, one input field, and a list
 * of terminals with a menu for new ones. A `LineTerminals` object holds the state; the panel reads
 * it through its store and turns keys, clicks and edits into calls on it. The typed text is kept
 * there for each terminal, so switching terminals also switches what the field contains.
 */
import { Plus, X } from 'lucide-react';
import { type KeyboardEvent, memo, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useServices } from '../../core/services';
import { useTranslation, useUiText } from '../../text';
import {
  Button,
  classNames,
  IconButton,
  isSubmitEnter,
  matchesShortcut,
  Popover,
  placeAtControl,
  shortcutText,
  useFollowScroll,
  useRovingFocus,
} from '../../ui';
import { codeShortcuts } from '../model/codeShortcuts';
import { browseHistory, LineTerminals, type ShownLine } from './lineTerminals';
import { SHELL_CHOICES, shellPrompt } from './shells';
import { TerminalError } from './TerminalError';
import './terminal.css';

interface CommandTerminalPanelProps {
  /** To be the panel's `key`, too. */
  rootPath: string;
  /** The commands run on this computer. */
  live: boolean;
  /**
   * Should keep its identity between renders: it is a dependency of the memo that creates
   * `LineTerminals`, so a new function would replace that object and the state it holds.
   */
  prepareRoot(): Promise<void>;
}

/** A terminal without a screen of its own: each command runs to its end and prints lines. */
export function CommandTerminalPanel({ rootPath, live, prepareRoot }: CommandTerminalPanelProps) {
  const ui = useUiText();
  const { t } = useTranslation();
  const interruptKeys = shortcutText(codeShortcuts.interrupt);
  const { terminalForRoot } = useServices();
  const terminals = useMemo(
    () => new LineTerminals(terminalForRoot(rootPath), live, prepareRoot),
    [terminalForRoot, rootPath, live, prepareRoot],
  );
  // Runs for each new `LineTerminals`; whatever `show` returns becomes the cleanup of the effect.
  useEffect(() => terminals.show(), [terminals]);
  const { entries, activeId, creating, error } = useStore(terminals.state);
  // Undefined when no entry has the active id. The code below then falls back to an empty prompt
  // and the text for no terminals.
  const active = entries.find(({ id }) => id === activeId);
  const log = useFollowScroll(active?.id ?? '', active?.lines);
  const field = useRef<HTMLInputElement>(null);
  const prompt = active ? shellPrompt(active.shell, active.cwd) : '';

  // Tries the keys in order: submit runs the command, the interrupt shortcut stops it, and the
  // arrows walk through the history unless an input method is composing, which needs the arrows
  // itself. Other keys reach the field untouched.
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    if (!active) return;
    if (isSubmitEnter(event)) {
      event.preventDefault();
      terminals.run(active);
    } else if (active.busy && matchesShortcut(event, codeShortcuts.interrupt)) {
      // Reached only while a command runs; in an idle terminal the same keys keep their usual
      // effect in the field.
      event.preventDefault();
      terminals.interrupt(active);
    } else if ((event.key === 'ArrowUp' || event.key === 'ArrowDown') && !event.nativeEvent.isComposing) {
      // Up is a step of -1 and down a step of 1. Typing by hand sets `historyAt` back to null in
      // the field's `onChange`, so a browsed position doesn't outlast an edit.
      const changes = browseHistory(active, event.key === 'ArrowUp' ? -1 : 1);
      // With nothing to change, the default isn't prevented and the arrow key still acts on the
      // field.
      if (!changes) return;
      event.preventDefault();
      terminals.change(active.id, changes);
    }
  };

  // The text for no terminals gives way to an error, so the two never show together. After a
  // choice in the menu, focus waits for `open` to settle, and the `?.` covers the case that there
  // is still no field because no terminal is active.
  return (
    <div className="terminal">
      {error !== null && <TerminalError message={error} onRetry={() => void terminals.load()} />}
      <div className="terminal__columns">
        <div className="terminal__body">
          {active ? (
            <>
              <div ref={log.ref} onScroll={log.onScroll} className="terminal__log">
                {active.lines.map((line) => (
                  <LogLine key={line.number} line={line} prompt={line.kind === 'input' ? prompt : ''} />
                ))}
              </div>
              <div className="terminal__input">
                <label htmlFor="code-terminal-input">{prompt}</label>
                <input
                  id="code-terminal-input"
                  ref={field}
                  value={active.input}
                  placeholder={active.busy ? t('code.runningCommand', { keys: interruptKeys }) : ui('Type a command…')}
                  spellCheck={false}
                  autoComplete="off"
                  onChange={(event) => terminals.change(active.id, { input: event.target.value, historyAt: null })}
                  onKeyDown={press}
                />
                {active.busy && (
                  <Button
                    size="sm"
                    title={`${ui('Interrupt')} (${interruptKeys})`}
                    onClick={() => terminals.interrupt(active)}
                  >
                    {ui('Stop')}
                  </Button>
                )}
              </div>
            </>
          ) : (
            error === null && <p className="terminal__empty">{ui('No open terminals.')}</p>
          )}
          {log.detached && (
            <button type="button" className="terminal__latest" onClick={log.jumpToLatest}>
              {ui('Jump to latest')}
            </button>
          )}
        </div>
        <section className="terminal__list" aria-label={ui('Terminals')}>
          <header>
            <h3>{ui('Terminals')}</h3>
            <NewTerminalMenu
              disabled={creating}
              onChoose={(shell) => void terminals.open(shell).then(() => field.current?.focus())}
            />
          </header>
          {entries.map(({ id, name }) => (
            <div key={id} className="terminal__tab" data-active={id === active?.id || undefined}>
              <button type="button" aria-pressed={id === active?.id} onClick={() => terminals.select(id)}>
                {name}
              </button>
              <IconButton
                size="sm"
                label={`${ui('Close')} ${name}`}
                title={ui('Close terminal')}
                icon={<X />}
                onClick={() => terminals.close(id)}
              />
            </div>
          ))}
        </section>
      </div>
    </div>
  );
}

/**
 * Colour classes by the kind of line. Plain output is listed with undefined, so it keeps the
 * inherited colour.
 */
const LINE_TONES = { input: 'text-success', stderr: 'text-danger', system: 'text-muted', stdout: undefined };

/**
 * Memoised because the log can be long: a row renders again only when its line object or prompt
 * changes. The panel passes the prompt to input lines alone, so a new prompt leaves the rows of
 * output as they are.
 */
const LogLine = memo(function LogLine({ line: { kind, text }, prompt }: { line: ShownLine; prompt: string }) {
  // With the prompt `$`, the text `ls` shows as `$ ls`. An empty line of output gets a zero-width
  // space, since a div without text would collapse to no height.
  return <div className={classNames(LINE_TONES[kind])}>{prompt ? `${prompt} ${text}` : text || '\u200b'}</div>;
});

interface NewTerminalMenuProps {
  disabled: boolean;
  /**
   * The type comes from `SHELL_CHOICES`, so it follows that list when a shell is added.
   */
  onChoose(shell: (typeof SHELL_CHOICES)[number]['id']): void;
}

function NewTerminalMenu({ disabled, onChoose }: NewTerminalMenuProps) {
  const ui = useUiText();
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(list);
  useEffect(() => {
    // An effect, because the popover exists only after the render that opens it. Focus goes to the
    // first item, so the keyboard can be used at once.
    if (open) list.current?.querySelector('button')?.focus();
  }, [open]);

  return (
    <>
      <IconButton
        ref={button}
        size="sm"
        label={ui('New terminal')}
        icon={<Plus />}
        aria-haspopup="menu"
        aria-expanded={open}
        disabled={disabled}
        onClick={() => setOpen(!open)}
      />
      {open && (
        <Popover
          ref={list}
          trigger={button}
          place={(around) => placeAtControl(around, { align: 'right' })}
          onClose={() => setOpen(false)}
          role="menu"
          aria-label={ui('New terminal')}
          tabIndex={-1}
          className="min-w-40"
          {...roving}
        >
          {SHELL_CHOICES.map(({ id, label }) => (
            <button
              key={id}
              type="button"
              role="menuitem"
              className="quorvel-option"
              onClick={() => {
                // The menu closes right away and doesn't wait for the terminal that the choice
                // opens.
                setOpen(false);
                onChoose(id);
              }}
            >
              {ui(label)}
            </button>
          ))}
        </Popover>
      )}
    </>
  );
}
