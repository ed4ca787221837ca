import { Image } from 'lucide-react';
import type { ComponentProps, ReactNode } from 'react';
import { DATE_FORMAT_PRESETS, formatDate } from '../../../text';
import { classNames } from '../../../ui';
import { SavedLocallyBadge } from '../../history/cardPieces';
import { GenerationStatusBadge } from './GenerationStatusBadge';

interface HistoryCardProps extends Omit<ComponentProps<'button'>, 'title'> {
  title: string;
  createdAt: string;
  /** What was asked for: it tells cards apart for those who can't see the picture. */
  prompt: string;
  /** Of the interface. */
  language: string;
  image?: ReactNode;
  saved: boolean;
  savedLabel: string;
  status?: string;
}

/** A result among the latest ones. */
export function HistoryCard({
  title,
  createdAt,
  prompt,
  language,
  image,
  saved,
  savedLabel,
  status,
  className,
  ...button
}: HistoryCardProps) {
  return (
    <button type="button" {...button} className={classNames('quorvel-made', className)}>
      <span className="quorvel-made__picture">
        {status && status !== 'completed' ? (
          <GenerationStatusBadge status={status} language={language} />
        ) : (
          (image ?? <Image aria-hidden className="size-6 text-subtle" />)
        )}
        <SavedLocallyBadge saved={saved} label={savedLabel} />
      </span>
      <span className="quorvel-made__text">
        <b title={title}>{title}</b>
        <time dateTime={createdAt}>{formatDate(createdAt, DATE_FORMAT_PRESETS.dateTime, language)}</time>
        <span className="sr-only">{prompt}</span>
      </span>
    </button>
  );
}
