import { useEffect, useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { useUiText } from '../../text';
import { ContextMenu, ContextMenuItem, isTextField } from '../../ui';

interface OpenMenu {
  x: number;
  y: number;
  field: HTMLElement;
}

/** Whether something is chosen in it, as far as that can be told: fields for addresses and editors don't say. */
function hasSelection(field: HTMLElement): boolean {
  const isTelling = field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;
  return !isTelling || field.selectionStart === null || field.selectionStart !== field.selectionEnd;
}

const escaped = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Pastes as the keyboard does: terminals and editors take it in their own way. The undo history stays. */
function pasteInto(field: HTMLElement, text: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', text);
  const isLeft = field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
  if (!isLeft) return;
  // Line by line, as `insertText` goes, a long text halts the page for seconds.
  if (field instanceof HTMLTextAreaElement) document.execCommand('insertHTML', false, escaped(text));
  else document.execCommand('insertText', false, text);
}

/** The context menu of text fields. The browser's own menu would lead to its developer tools. */
export function TextFieldMenu() {
  const ui = useUiText();
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  useEffect(() => {
    const open = (event: MouseEvent) => {
      // The press has brought the focus to wherever people can type there.
      const { activeElement: field } = document;
      if (event.defaultPrevented || !(field instanceof HTMLElement) || !isTextField(field)) return;
      event.preventDefault();
      setMenu({ x: event.clientX, y: event.clientY, field });
    };
    window.addEventListener('contextmenu', open);
    return () => window.removeEventListener('contextmenu', open);
  }, []);
  // Hides the blur event from the field, which would commit its text and close, as names in a tree do.
  useLayoutEffect(() => {
    if (!menu) return;
    const hide = (event: FocusEvent) => {
      if (event.target === menu.field) event.stopImmediatePropagation();
    };
    const kinds = ['focusout', 'blur', 'focusin', 'focus'] as const;
    for (const kind of kinds) window.addEventListener(kind, hide, true);
    return () => {
      for (const kind of kinds) window.removeEventListener(kind, hide, true);
    };
  }, [menu]);
  if (!menu) return null;

  const { field } = menu;
  const close = () => {
    field.focus();
    setMenu(null);
  };
  const run = (command: 'cut' | 'copy' | 'selectAll') => {
    close();
    document.execCommand(command);
  };
  const selectAll = () => {
    // Terminals select in their own way.
    const isLeft = field.dispatchEvent(new Event('selectall', { bubbles: true, cancelable: true }));
    if (isLeft) run('selectAll');
    else close();
  };
  const paste = async () => {
    const text = await navigator.clipboard.readText().catch(() => '');
    close();
    if (text !== '') pasteInto(field, text);
  };
  const isReadonly = field.matches('[readonly]');
  // In the dialog or popup around the field: a dialog lets no focus out, and a popup closes without it.
  return createPortal(
    <ContextMenu label={ui('Edit text')} x={menu.x} y={menu.y} onClose={close}>
      <ContextMenuItem disabled={isReadonly || !hasSelection(field)} onSelect={() => run('cut')}>
        {ui('Cut')}
      </ContextMenuItem>
      <ContextMenuItem disabled={!hasSelection(field)} onSelect={() => run('copy')}>
        {ui('Copy')}
      </ContextMenuItem>
      <ContextMenuItem disabled={isReadonly} onSelect={() => void paste()}>
        {ui('Paste')}
      </ContextMenuItem>
      <ContextMenuItem onSelect={selectAll}>{ui('Select all')}</ContextMenuItem>
    </ContextMenu>,
    field.closest('[role="dialog"], [role="alertdialog"], [popover]') ?? document.body,
  );
}
