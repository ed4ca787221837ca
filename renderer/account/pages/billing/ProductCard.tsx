import type { ReactNode } from 'react';
import '../../account.css';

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
