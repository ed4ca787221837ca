import type { ComponentPropsWithRef, ReactNode } from 'react';
import { useProduct } from '../../app/core/product';

export function AuthLinkButton(props: ComponentPropsWithRef<'button'>) {
  return (
    <button
      type="button"
      {...props}
      className="rounded-sm font-semibold text-muted underline-offset-4 hover:text-ink hover:underline"
    />
  );
}

interface AuthFormPageProps {
  title: string;
  onBack(): void;
  children: ReactNode;
}

/** A form beside the sign-in, with the way back to it. */
export function AuthFormPage({ title, onBack, children }: AuthFormPageProps) {
  const { t } = useProduct();
  return (
    <div className="quorvel-form-stack">
      <h2 className="mb-2 text-h1">{title}</h2>
      {children}
      <div className="flex justify-center text-label">
        <AuthLinkButton onClick={onBack}>{t('auth.signIn')}</AuthLinkButton>
      </div>
    </div>
  );
}
