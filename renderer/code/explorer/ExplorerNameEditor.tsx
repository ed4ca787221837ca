import { File, Folder } from 'lucide-react';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { useTranslation } from '../../text';
import { isSubmitEnter } from '../../ui';
import { assertExplorerEntryName } from '../model/codePaths';
import { describeExplorerError } from './describeExplorerError';

interface ExplorerNameEditorProps {
  label: string;
  initial: string;
  icon: 'folder' | 'file';
  /** A failure is shown, and the name can be changed. */
  onCommit(name: string): Promise<void>;
  onCancel(): void;
}

const ERROR_ID = 'code-tree-edit-error';

/** Names a file or folder in its place in the tree. Leaving the field keeps the name. */
export function ExplorerNameEditor({ label, initial, icon, onCommit, onCancel }: ExplorerNameEditorProps) {
  const { t } = useTranslation();
  const input = useRef<HTMLInputElement>(null);
  const [name, setName] = useState(initial);
  const [error, setError] = useState<string | null>(null);
  const [busy, setBusy] = useState(false);
  /** A ref: fast keys and the blur event come before the next render, and would commit twice. */
  const phase = useRef<'open' | 'running' | 'done'>('open');
  const Icon = icon === 'folder' ? Folder : File;

  useLayoutEffect(() => {
    const field = input.current;
    field?.focus();
    const dot = field?.value.lastIndexOf('.') ?? 0;
    field?.setSelectionRange(0, dot > 0 ? dot : field.value.length);
  }, []);

  const commit = async () => {
    if (phase.current !== 'open') return;
    phase.current = 'running';
    setBusy(true);
    setError(null);
    try {
      assertExplorerEntryName(name);
      await onCommit(name);
      phase.current = 'done';
    } catch (failure) {
      phase.current = 'open';
      setError(describeExplorerError(failure, t));
    } finally {
      setBusy(false);
    }
  };

  const press = (event: KeyboardEvent) => {
    if (isSubmitEnter(event)) {
      event.preventDefault();
      void commit();
    } else if (event.key === 'Escape' && !event.nativeEvent.isComposing && phase.current === 'open') {
      phase.current = 'done';
      onCancel();
    }
  };

  return (
    <>
      <Icon aria-hidden />
      <input
        ref={input}
        value={name}
        // Not disabled: it would lose the focus, and what people type next could go to a terminal.
        readOnly={busy}
        spellCheck={false}
        autoComplete="off"
        aria-label={label}
        aria-invalid={error !== null || undefined}
        aria-describedby={error === null ? undefined : ERROR_ID}
        className="explorer__name"
        onChange={(event) => {
          setName(event.target.value);
          setError(null);
        }}
        onKeyDown={press}
        onBlur={() => {
          if (error === null) void commit();
        }}
      />
      {error !== null && (
        <p
          id={ERROR_ID}
          role="alert"
          className="explorer__name-error"
          ref={(element) => element?.scrollIntoView?.({ block: 'nearest' })}
        >
          {error}
        </p>
      )}
    </>
  );
}
