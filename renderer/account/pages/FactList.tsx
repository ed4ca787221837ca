import type { ReactNode } from 'react';
import { mapInOrder } from '../../ui';
import '../account.css';

interface Fact {
  label: ReactNode;
  value: ReactNode;
}

export function FactList({ items }: { items: readonly Fact[] }) {
  return (
    <dl className="quorvel-subscription-facts">
      {mapInOrder(items, ({ label, value }) => (
        <div>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  );
}
