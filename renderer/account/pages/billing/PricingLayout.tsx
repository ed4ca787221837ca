import type { ReactNode } from 'react';
import '../../account.css';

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
