import type { ReactNode } from 'react';
import '../../account.css';

interface PlanBenefitGroup {
  title: string;
  items: readonly { label: string; value: ReactNode }[];
}

interface PlanBenefitsProps {
  title: ReactNode;
  groups: readonly PlanBenefitGroup[];
}

export function PlanBenefits({ title, groups }: PlanBenefitsProps) {
  return (
    <section className="quorvel-plan-benefits">
      <h3>{title}</h3>
      <div className="quorvel-form-stack">
        {groups.map((group) => (
          <div key={group.title}>
            <h4>{group.title}</h4>
            {group.items.map(({ label, value }) => (
              <div key={label} className="quorvel-plan-benefits__item">
                <span>{label}</span>
                <span>{value}</span>
              </div>
            ))}
          </div>
        ))}
      </div>
    </section>
  );
}
