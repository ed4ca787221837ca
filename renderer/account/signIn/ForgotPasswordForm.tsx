import { useMutation } from '@tanstack/react-query';
import { z } from 'zod';
import { useServices } from '../../core/services';
import { useSchemaForm } from '../../core/useSchemaForm';
import { useTranslation } from '../../text';
import { Button, failureText, InputField } from '../../ui';
import { FormAlert, FormDone } from '../formMessages';
import { AuthFormPage } from './AuthFormPage';
import { emailSchema } from './credentialRules';

const recoverySchema = z.object({ email: emailSchema });

export function ForgotPasswordForm({ onBack }: { onBack(): void }) {
  const { auth } = useServices();
  const { t } = useTranslation();
  const { register, handleSubmit, formState } = useSchemaForm(recoverySchema, { defaultValues: { email: '' } });
  const recovery = useMutation({
    mutationFn: ({ email }: z.infer<typeof recoverySchema>) => auth.sendTemporaryPassword(email),
  });

  return (
    <AuthFormPage title={t('auth.forgotPassword')} done={recovery.isSuccess} onBack={onBack}>
      {recovery.isSuccess && <FormDone>{t('auth.temporaryPasswordSent')}</FormDone>}
      <form
        noValidate
        className="quorvel-form-stack"
        onSubmit={handleSubmit((values) => recovery.mutateAsync(values).catch(() => {}))}
      >
        <InputField
          {...register('email')}
          type="email"
          autoComplete="email"
          label={t('auth.email')}
          disabled={recovery.isSuccess}
          error={formState.errors.email && t('auth.invalidEmail')}
        />
        {recovery.isError && <FormAlert>{failureText(recovery.error, t('auth.passwordRecoveryFailed'))}</FormAlert>}
        {!recovery.isSuccess && (
          <Button type="submit" busy={recovery.isPending}>
            {t('auth.sendTemporaryPassword')}
          </Button>
        )}
      </form>
    </AuthFormPage>
  );
}
