import { useEffect } from 'react';
import { z } from 'zod';
import { useSchemaForm } from '../../core/useSchemaForm';
import { useTranslation } from '../../text';
import { Button, ControlRow, TextInput } from '../../ui';

interface OneTimeCodePanelProps {
  busy: boolean;
  onSubmit(code: string): Promise<unknown>;
  onCancel(): Promise<unknown>;
}

const codeSchema = z.object({ code: z.string().trim().min(1) });

/** Takes the code that the browser shows, for when the sign-in there doesn't reach the application by itself. */
export function OneTimeCodePanel({ busy, onSubmit, onCancel }: OneTimeCodePanelProps) {
  const { t } = useTranslation();
  const { register, handleSubmit, setFocus } = useSchemaForm(codeSchema, { defaultValues: { code: '' } });

  // Brings the field into view as well, and with its margin the buttons: in a low window they are below the edge.
  useEffect(() => setFocus('code'), [setFocus]);

  return (
    <section className="quorvel-form-stack rounded-xl border border-line-soft bg-background p-4">
      <p className="text-label text-muted">{t('auth.browserHelp')}</p>
      <form noValidate className="contents" onSubmit={handleSubmit(({ code }) => onSubmit(code))}>
        <TextInput
          {...register('code')}
          autoComplete="one-time-code"
          aria-label={t('auth.oneTimeCodeAria')}
          placeholder={t('auth.pasteCodePlaceholder')}
          className="scroll-mb-20"
        />
        <ControlRow>
          <Button type="submit" size="sm" className="flex-1" disabled={busy}>
            {t('auth.completeSignIn')}
          </Button>
          <Button size="sm" variant="subtle" disabled={busy} onClick={() => void onCancel()}>
            {t('common.cancel')}
          </Button>
        </ControlRow>
      </form>
    </section>
  );
}
