import { type ReactNode, useEffect, useRef } from 'react';
import '../../account.css';

interface PricingLayoutProps {
  cycle: ReactNode;
  plans: ReactNode;
  business?: ReactNode;
  creditHeading: ReactNode;
  credits: ReactNode;
  management?: ReactNode;
  /** For who came to buy credits: the plans above them are out of sight. */
  beginsAtCredits?: boolean;
}

export function PricingLayout({
  cycle,
  plans,
  business,
  creditHeading,
  credits,
  management,
  beginsAtCredits = false,
}: PricingLayoutProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    if (!beginsAtCredits) return;
    heading.current?.focus({ preventScroll: true });
    heading.current?.scrollIntoView({ block: 'start' });
  }, [beginsAtCredits]);

  return (
    <div className="quorvel-page-stack">
      <div className="quorvel-cycle-switch">{cycle}</div>
      <div className="quorvel-product-grid" data-columns="4">
        {plans}
      </div>
      {business && <div className="quorvel-business-plans">{business}</div>}
      <h2 ref={heading} tabIndex={-1} className="quorvel-section-title -mb-3 scroll-mt-20 text-h2 outline-none">
        {creditHeading}
      </h2>
      <div className="quorvel-product-grid" data-columns="3">
        {credits}
      </div>
      {management}
    </div>
  );
}
