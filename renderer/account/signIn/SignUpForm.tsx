import { useMutation } from '@tanstack/react-query';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { z } from 'zod';
import { useServices } from '../../core/services';
import { useSchemaForm } from '../../core/useSchemaForm';
import { useTranslation } from '../../text';
import { Button, failureText, InputField } from '../../ui';
import { FormAlert, FormDone } from '../formMessages';
import { AuthFormPage } from './AuthFormPage';
import { emailSchema, passwordSchema } from './credentialRules';

const signUpSchema = z
  .object({
    email: emailSchema,
    password: passwordSchema,
    passwordConfirm: z.string(),
    terms: z.boolean().refine((agreed) => agreed),
    marketing: z.boolean(),
  })
  .refine(({ password, passwordConfirm }) => password === passwordConfirm, { path: ['passwordConfirm'] });

export function SignUpForm({ onBack }: { onBack(): void }) {
  const { auth } = useServices();
  const { t } = useTranslation();
  const { register, handleSubmit, formState } = useSchemaForm(signUpSchema, {
    defaultValues: { email: '', password: '', passwordConfirm: '', terms: false, marketing: false },
  });
  const { errors } = formState;
  const isInvalid = Object.keys(errors).length > 0;
  const signUp = useMutation({
    mutationFn: ({ email, password, terms, marketing }: z.infer<typeof signUpSchema>) =>
      auth.signUp({ email, password, isTermsOfServiceAgreed: terms, isMarketingAgreed: marketing }),
  });

  return (
    <AuthFormPage title={t('auth.signUp')} done={signUp.isSuccess} onBack={onBack}>
      {signUp.isSuccess ? (
        <FormDone>{t('auth.signUpComplete')}</FormDone>
      ) : (
        <form
          noValidate
          className="quorvel-form-stack"
          onSubmit={handleSubmit((values) => signUp.mutateAsync(values).catch(() => {}))}
        >
          <InputField
            {...register('email')}
            type="email"
            autoComplete="email"
            label={t('auth.email')}
            aria-invalid={!!errors.email}
          />
          <InputField
            {...register('password')}
            type="password"
            autoComplete="new-password"
            label={t('auth.password')}
            hint={t('auth.invalidPassword')}
            aria-invalid={!!errors.password}
          />
          <InputField
            {...register('passwordConfirm')}
            type="password"
            autoComplete="new-password"
            label={t('auth.confirmPassword')}
            aria-invalid={!!errors.passwordConfirm}
          />
          <div className="flex flex-col gap-3 text-label">
            <Consent {...register('terms')} label={t('auth.agreeTerms')} aria-invalid={!!errors.terms}>
              <TermsLink page="service">{t('auth.termsOfService')}</TermsLink>
              <TermsLink page="privacy">{t('auth.privacyPolicy')}</TermsLink>
            </Consent>
            <Consent {...register('marketing')} label={t('auth.agreeMarketing')}>
              <TermsLink page="marketing">{t('auth.marketingTerms')}</TermsLink>
            </Consent>
          </div>
          {isInvalid && <FormAlert>{t('auth.invalidSignUp')}</FormAlert>}
          {signUp.isError && !isInvalid && <FormAlert>{failureText(signUp.error, t('auth.signUpFailed'))}</FormAlert>}
          <Button type="submit" busy={signUp.isPending}>
            {t('auth.signUp')}
          </Button>
        </form>
      )}
    </AuthFormPage>
  );
}

/** A box to tick, with the pages that say what is agreed to. */
function Consent({ label, children, ...input }: ComponentPropsWithRef<'input'> & { label: string }) {
  return (
    <div className="flex flex-col gap-1">
      <label className="flex items-start gap-2.5">
        <input type="checkbox" {...input} />
        {label}
      </label>
      <div className="flex flex-wrap gap-x-4 pl-7">{children}</div>
    </div>
  );
}

function TermsLink({ page, children }: { page: 'service' | 'privacy' | 'marketing'; children: ReactNode }) {
  const { config } = useServices();
  return (
    <a
      href={`${config.quorvelWebUrl.replace(/\/$/, '')}/terms/${page}`}
      target="_blank"
      rel="noopener noreferrer"
      className="text-accent-strong underline-offset-4 hover:underline"
    >
      {children}
    </a>
  );
}
