// What the pricing page is made of.
import type { ReactNode } from 'react';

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

interface ProductCardProps {
  title: ReactNode;
  price?: ReactNode;
  description?: ReactNode;
  details?: ReactNode;
  actions?: ReactNode;
  badge?: ReactNode;
  highlighted?: boolean;
}

const given = (part: ReactNode) => part !== undefined && part !== null;

export function ProductCard({
  title,
  price,
  description,
  details,
  actions,
  badge,
  highlighted = false,
}: ProductCardProps) {
  return (
    <article className="quorvel-product-card" data-highlighted={highlighted}>
      <div className="quorvel-product-card__body">
        <div className="flex min-h-6 items-center justify-between gap-2">
          <h3>{title}</h3>
          {badge}
        </div>
        {given(price) && <p className="quorvel-product-card__price">{price}</p>}
        {given(description) && <p className="text-muted">{description}</p>}
        {details}
      </div>
      {actions && <div className="quorvel-product-card__actions">{actions}</div>}
    </article>
  );
}

interface PricingLayoutProps {
  cycle: ReactNode;
  plans: ReactNode;
  business?: ReactNode;
  creditHeading: ReactNode;
  credits: ReactNode;
  management?: ReactNode;
}

export function PricingLayout({ cycle, plans, business, creditHeading, credits, management }: PricingLayoutProps) {
  return (
    <div className="quorvel-page-stack">
      <div className="quorvel-cycle-switch">{cycle}</div>
      <div className="quorvel-product-grid" data-columns="4">
        {plans}
      </div>
      {business && <div className="quorvel-business-plans">{business}</div>}
      <h2 className="quorvel-section-title -mb-3 text-h2">{creditHeading}</h2>
      <div className="quorvel-product-grid" data-columns="3">
        {credits}
      </div>
      {management}
    </div>
  );
}
