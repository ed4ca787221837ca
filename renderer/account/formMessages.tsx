import { CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { ContentState } from '../ui';

/** Why a form was refused. */
export function FormAlert({ children }: { children: ReactNode }) {
  return <ContentState state="error" layout="inline" message={children} />;
}

/** What a form that did its work says. */
export function FormDone({ children }: { children: ReactNode }) {
  return (
    <p role="status" className="flex items-start gap-3 rounded-xl bg-success-soft p-3">
      <CircleCheck aria-hidden className="size-5 flex-none text-success" />
      {children}
    </p>
  );
}
