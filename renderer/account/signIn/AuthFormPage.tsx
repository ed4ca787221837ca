import type { ReactNode } from 'react';
import { useProduct } from '../../app/core/product';
import { Button } from '../../app/ui';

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
      <Button variant="subtle" onClick={onBack}>
        {t('auth.signIn')}
      </Button>
    </div>
  );
}
