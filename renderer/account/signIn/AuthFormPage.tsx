import type { ReactNode } from 'react';
import { useTranslation } from '../../text';
import { Button } from '../../ui';

interface AuthFormPageProps {
  title: string;
  /** The way back to the sign-in is all that is left to do. */
  done?: boolean;
  onBack(): void;
  children: ReactNode;
}

/** A form beside the sign-in, with the way back to it. */
export function AuthFormPage({ title, done = false, onBack, children }: AuthFormPageProps) {
  const { t } = useTranslation();
  return (
    <div className="quorvel-form-stack">
      <h1 className="mb-2">{title}</h1>
      {children}
      <Button variant={done ? 'primary' : 'subtle'} onClick={onBack}>
        {t('auth.signIn')}
      </Button>
    </div>
  );
}
