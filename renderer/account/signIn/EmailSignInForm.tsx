import { useMutation } from '@tanstack/react-query';
import { useEffect } from 'react';
import { z } from 'zod';
import { useSchemaForm } from '../../core/useSchemaForm';
import { Button, failureText, InputField } from '../../ui';
import { FormAlert } from '../formMessages';
import { emailSchema } from './credentialRules';

interface EmailSignInFormProps {
  /** What the field begins with. */
  email: string;
  /** A failure's message is shown as it is. */
  signIn(email: string, password: string): Promise<unknown>;
  labels: Record<'email' | 'password' | 'submit' | 'pending' | 'invalidEmail' | 'requiredPassword', string>;
}

const signInSchema = z.object({ email: emailSchema, password: z.string().min(1) });

export function EmailSignInForm({ email, signIn, labels }: EmailSignInFormProps) {
  const { register, handleSubmit, setFocus, formState } = useSchemaForm(signInSchema, {
    defaultValues: { email, password: '' },
  });
  const { errors } = formState;

  // With the address there, only the password is left to enter.
  useEffect(() => {
    if (email) setFocus('password');
  }, [email, setFocus]);

  const { mutateAsync, isPending, error } = useMutation({
    mutationFn: ({ email, password }: z.infer<typeof signInSchema>) => signIn(email, password),
  });

  return (
    <form
      noValidate
      className="quorvel-form-stack"
      onSubmit={handleSubmit((values) => mutateAsync(values).catch(() => {}))}
    >
      <InputField
        {...register('email')}
        type="email"
        autoComplete="email"
        label={labels.email}
        placeholder={labels.email}
        error={errors.email && labels.invalidEmail}
      />
      <InputField
        {...register('password')}
        type="password"
        autoComplete="current-password"
        label={labels.password}
        error={errors.password && labels.requiredPassword}
      />
      {error && <FormAlert>{failureText(error)}</FormAlert>}
      <Button type="submit" busy={isPending} busyLabel={labels.pending}>
        {labels.submit}
      </Button>
    </form>
  );
}
