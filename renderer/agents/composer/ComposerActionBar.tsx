import { ArrowUp, Paperclip } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { useUiText } from '../../text';
import { Button, IconButton } from '../../ui';
import { ComposerError } from './ComposerError';
import { ComposerLayout, type ComposerVariant } from './ComposerLayout';

interface ComposerActionBarProps {
  variant: ComposerVariant;
  error: string | null;
  canSend: boolean;
  onSend(): void;
  addFiles(files: File[]): void;
  /** The text area. */
  children: ReactNode;
}

/** The frame around the text, with the buttons that attach files and send. */
export function ComposerActionBar({ variant, error, canSend, onSend, addFiles, children }: ComposerActionBarProps) {
  const text = useUiText();
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      {error !== null && <ComposerError message={error} />}
      <ComposerLayout
        variant={variant}
        leading={
          <>
            <input
              ref={picker}
              type="file"
              multiple
              hidden
              onChange={({ currentTarget }) => {
                addFiles([...(currentTarget.files ?? [])]);
                // The same file can be picked again.
                currentTarget.value = '';
              }}
            />
            <IconButton
              label={text('Attach files')}
              icon={<Paperclip aria-hidden />}
              onClick={() => picker.current?.click()}
            />
          </>
        }
        trailing={
          <Button
            aria-label={text('Send')}
            title={text('Send')}
            disabled={!canSend}
            onClick={onSend}
            size="sm"
            className="w-control-sm p-0"
          >
            <ArrowUp aria-hidden />
          </Button>
        }
      >
        {children}
      </ComposerLayout>
    </>
  );
}
