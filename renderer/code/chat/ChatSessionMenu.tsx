import { ChevronDown, Pencil, Plus, Trash2 } from 'lucide-react';
import { useRef, useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import { ConfirmDialog, IconButton, Popover, placeAtControl, type Surroundings, useRovingFocus } from '../../ui';
import { hasNoTitleYet } from './chatRecords';

interface ChatSummary {
  id: string;
  title: string;
}

interface ChatSessionMenuProps {
  sessions: readonly ChatSummary[];
  activeId: string;
  onSwitch(id: string): void;
  onNew(): void;
  onRename(id: string, title: string): void;
  onDelete(id: string): void;
}

const WIDEST = 340;
const NARROWEST = 240;

function placeUnder(around: Surroundings) {
  const minWidth = Math.max(around.trigger.width, NARROWEST);
  const popup = { ...around.popup, width: Math.max(minWidth, around.popup.width) };
  return { minWidth, ...placeAtControl({ ...around, popup }, { maxHeight: 320 }) };
}

/** Switches between the chats, and names or deletes them. */
export function ChatSessionMenu({ sessions, activeId, onSwitch, onNew, onRename, onDelete }: ChatSessionMenuProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [open, setOpen] = useState(false);
  const [renaming, setRenaming] = useState<string | null>(null);
  const [deleting, setDeleting] = useState<ChatSummary | null>(null);
  const roving = useRovingFocus(list);
  const titleOf = (session?: ChatSummary) =>
    !session?.title || hasNoTitleYet(session) ? t('code.newChat') : session.title;
  const title = titleOf(sessions.find(({ id }) => id === activeId));

  const close = () => {
    setOpen(false);
    setRenaming(null);
  };
  const choose = (action: () => void) => () => {
    action();
    close();
  };
  return (
    <>
      <button
        ref={trigger}
        type="button"
        aria-haspopup="listbox"
        aria-expanded={open}
        title={title}
        className="flex h-control-sm min-w-0 items-center gap-1.5 rounded-lg px-2 text-label font-semibold hover:bg-ink/6"
        onClick={() => (open ? close() : setOpen(true))}
      >
        <span className="truncate">{title}</span>
        <ChevronDown aria-hidden className="size-4 flex-none text-muted" />
      </button>
      {open && (
        <Popover
          ref={list}
          trigger={trigger}
          place={placeUnder}
          onClose={close}
          style={{ maxWidth: WIDEST }}
          {...roving}
        >
          <button type="button" className="quorvel-option" onClick={choose(onNew)}>
            <Plus aria-hidden />
            {text('New Session')}
          </button>
          <hr className="my-1 border-line-soft" />
          {sessions.map((session) =>
            session.id === renaming ? (
              <input
                key={session.id}
                // biome-ignore lint/a11y/noAutofocus: somebody has just asked for it.
                autoFocus
                spellCheck={false}
                aria-label={t('code.rename')}
                defaultValue={titleOf(session)}
                className="h-9 w-full rounded-lg border border-accent bg-background px-2.5 text-body"
                onKeyDown={(event) => {
                  // The menu's own keys mean the text here; Ctrl+S still saves.
                  if (!event.ctrlKey && !event.metaKey) event.stopPropagation();
                  if (event.nativeEvent.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
                  event.preventDefault();
                  if (event.key === 'Escape') event.currentTarget.value = event.currentTarget.defaultValue;
                  trigger.current?.focus();
                }}
                onBlur={({ target }) => {
                  if (target.value !== target.defaultValue) onRename(session.id, target.value);
                  setRenaming(null);
                }}
              />
            ) : (
              <div
                key={session.id}
                className="group flex items-center gap-0.5 rounded-lg has-aria-[current=true]:bg-accent-soft"
              >
                <button
                  type="button"
                  aria-current={session.id === activeId}
                  className="quorvel-option min-w-0 flex-1"
                  onClick={choose(() => onSwitch(session.id))}
                >
                  <span className="truncate">{titleOf(session)}</span>
                </button>
                <span className="flex flex-none opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
                  <IconButton
                    size="sm"
                    label={`${t('code.rename')} ${titleOf(session)}`}
                    icon={<Pencil aria-hidden />}
                    onClick={() => setRenaming(session.id)}
                  />
                  <IconButton
                    size="sm"
                    label={`${t('code.delete')} ${titleOf(session)}`}
                    icon={<Trash2 aria-hidden />}
                    onClick={choose(() => setDeleting(session))}
                  />
                </span>
              </div>
            ),
          )}
        </Popover>
      )}
      <ConfirmDialog
        open={deleting !== null}
        tone="danger"
        title={t('code.deleteChatTitle')}
        message={t('code.deleteChatBody', { title: titleOf(deleting ?? undefined) })}
        confirmLabel={t('code.delete')}
        onConfirm={() => {
          if (deleting) onDelete(deleting.id);
          setDeleting(null);
        }}
        onCancel={() => setDeleting(null)}
      />
    </>
  );
}
