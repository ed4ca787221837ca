import { useMutation } from '@tanstack/react-query';
import { z } from 'zod';
import { useSchemaForm } from '../../core/useSchemaForm';
import { Button, failureText, InputField } from '../../ui';
import { FormAlert } from '../formMessages';
import { emailSchema } from './credentialRules';

interface EmailSignInFormProps {
  /** A failure's message is shown as it is. */
  signIn(email: string, password: string): Promise<unknown>;
  labels: Record<'email' | 'password' | 'submit' | 'pending' | 'invalidEmail' | 'requiredPassword', string>;
}

const signInSchema = z.object({ email: emailSchema, password: z.string().min(1) });

export function EmailSignInForm({ signIn, labels }: EmailSignInFormProps) {
  const { register, handleSubmit, formState } = useSchemaForm(signInSchema, {
    defaultValues: { email: '', password: '' },
  });
  const { errors } = formState;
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
