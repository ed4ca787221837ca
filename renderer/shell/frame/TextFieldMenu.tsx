import { useEffect, useState } from 'react';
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

/** At a right click where people type. The browser's own menu would lead to its developer tools. */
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
  if (!menu) return null;

  const { field } = menu;
  /** As if people had pressed the keys for it: what the field can undo stays so. */
  const run = (command: 'cut' | 'copy' | 'selectAll' | 'insertText', text?: string) => {
    setMenu(null);
    field.focus();
    document.execCommand(command, false, text);
  };
  const paste = async () => {
    const text = await navigator.clipboard.readText().catch(() => '');
    if (text === '') setMenu(null);
    else run('insertText', text);
  };
  const isReadonly = field.matches('[readonly]');
  // A dialog gives the focus to nothing outside.
  return createPortal(
    <ContextMenu label={ui('Edit text')} x={menu.x} y={menu.y} onClose={() => setMenu(null)}>
      <ContextMenuItem disabled={isReadonly || !hasSelection(field)} onSelect={() => run('cut')}>
        {ui('Cut')}
      </ContextMenuItem>
      <ContextMenuItem disabled={!hasSelection(field)} onSelect={() => run('copy')}>
        {ui('Copy')}
      </ContextMenuItem>
      <ContextMenuItem disabled={isReadonly} onSelect={() => void paste()}>
        {ui('Paste')}
      </ContextMenuItem>
      <ContextMenuItem onSelect={() => run('selectAll')}>{ui('Select all')}</ContextMenuItem>
    </ContextMenu>,
    field.closest('[role="dialog"], [role="alertdialog"]') ?? document.body,
  );
}
