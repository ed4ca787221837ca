import { ChevronDown, Pencil, Plus, Trash2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation, useUiText } from '../../text';
import { ConfirmDialog, IconButton, useRovingFocus } from '../../ui';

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

/** Switches between the chats, and names or deletes them. */
export function ChatSessionMenu({ sessions, activeId, onSwitch, onNew, onRename, onDelete }: ChatSessionMenuProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const trigger = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState<{ top: number; left: number; minWidth: number } | null>(null);
  const [renaming, setRenaming] = useState<string | null>(null);
  const [deleting, setDeleting] = useState<ChatSummary | null>(null);
  const roving = useRovingFocus(list);
  const title = sessions.find(({ id }) => id === activeId)?.title || t('code.newChat');
  const open = place !== null;

  const close = () => {
    setPlace(null);
    setRenaming(null);
  };
  const toggle = () => {
    const box = trigger.current?.getBoundingClientRect();
    if (open || !box) {
      close();
      return;
    }
    const minWidth = Math.max(box.width, NARROWEST);
    const left = Math.max(8, Math.min(box.left, window.innerWidth - Math.max(minWidth, WIDEST) - 8));
    setRenaming(null);
    setPlace({ top: box.bottom + 4, left, minWidth });
  };

  useEffect(() => {
    if (!open) return;
    const closeBeside = ({ target }: MouseEvent) => {
      const inside = [trigger, list].some(({ current }) => current?.contains(target as Node));
      if (!inside) {
        setPlace(null);
        setRenaming(null);
      }
    };
    const closeByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      setPlace(null);
      trigger.current?.focus();
    };
    window.addEventListener('mousedown', closeBeside);
    window.addEventListener('keydown', closeByKey);
    return () => {
      window.removeEventListener('mousedown', closeBeside);
      window.removeEventListener('keydown', closeByKey);
    };
  }, [open]);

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
        onClick={toggle}
      >
        <span className="truncate">{title}</span>
        <ChevronDown aria-hidden className="size-4 flex-none text-muted" />
      </button>
      {place &&
        createPortal(
          <div
            ref={list}
            className="quorvel-popover fixed z-[1100] max-h-80"
            style={{ ...place, maxWidth: WIDEST }}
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
                  defaultValue={session.title}
                  className="h-9 w-full rounded-lg border border-accent bg-background px-2.5 text-body"
                  onKeyDown={(event) => {
                    event.stopPropagation();
                    if (event.nativeEvent.isComposing) return;
                    if (event.key === 'Enter') event.currentTarget.blur();
                    else if (event.key === 'Escape') {
                      event.currentTarget.value = '';
                      event.currentTarget.blur();
                    }
                  }}
                  onBlur={({ target }) => {
                    onRename(session.id, target.value);
                    setRenaming(null);
                  }}
                />
              ) : (
                <div key={session.id} className="group flex items-center gap-0.5">
                  <button
                    type="button"
                    aria-current={session.id === activeId}
                    className="quorvel-option min-w-0 flex-1 aria-[current=true]:bg-accent-soft"
                    onClick={choose(() => onSwitch(session.id))}
                  >
                    <span className="truncate">{session.title || t('code.newChat')}</span>
                  </button>
                  <span className="flex flex-none opacity-0 group-focus-within:opacity-100 group-hover:opacity-100">
                    <IconButton
                      size="sm"
                      label={`${t('code.rename')} ${session.title}`}
                      icon={<Pencil aria-hidden />}
                      onClick={() => setRenaming(session.id)}
                    />
                    <IconButton
                      size="sm"
                      label={`${t('code.delete')} ${session.title}`}
                      icon={<Trash2 aria-hidden />}
                      onClick={() => setDeleting(session)}
                    />
                  </span>
                </div>
              ),
            )}
          </div>,
          document.body,
        )}
      <ConfirmDialog
        open={deleting !== null}
        tone="danger"
        title={t('code.deleteChatTitle')}
        message={t('code.deleteChatBody', { title: deleting?.title ?? '' })}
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
