// Small pieces that the public pages share.
import type { ReactNode } from 'react';
import { DATE_FORMAT_PRESETS, formatDate } from '../../text';
import { Skeleton, SkeletonStatus } from '../../ui';
import { PublicLink, usePublicContext } from './publicContext';

export function PublicDate({ value }: { value: string }) {
  const { language } = usePublicContext();
  return <time dateTime={value}>{formatDate(value, DATE_FORMAT_PRESETS.date, language)}</time>;
}

interface CategoryLinkProps {
  href: string;
  selected: boolean;
  children: ReactNode;
}

/** One of the choices above a list, which the address remembers. */
export function CategoryLink({ href, selected, children }: CategoryLinkProps) {
  return (
    <PublicLink className="quorvel-category-filter__item" href={href} aria-current={selected ? 'page' : undefined}>
      {children}
    </PublicLink>
  );
}

export function PublicPageSkeleton({ label }: { label: string }) {
  return (
    <SkeletonStatus label={label}>
      <div className="flex flex-col gap-6">
        <Skeleton className="h-48 rounded-2xl" />
        <Skeleton className="h-96 rounded-2xl" />
      </div>
    </SkeletonStatus>
  );
}
