import type { ReactNode } from 'react';
import { Badge, Card } from '../../../ui';
import { ProjectCardContent } from './ProjectCardContent';

interface StandInProjectCardProps {
  name: string;
  icon: ReactNode;
  description: ReactNode;
  descriptionIcon: ReactNode;
  badge: string;
  /** Named by `actionLabel`: the upper part of the card then is a button. */
  onClick?: () => void;
  actionLabel?: string;
  /** Buttons. */
  actions: ReactNode;
}

/** The card of a project that can't simply be opened. */
export function StandInProjectCard({
  name,
  icon,
  description,
  descriptionIcon,
  badge,
  onClick,
  actionLabel,
  actions,
}: StandInProjectCardProps) {
  const content = (
    <ProjectCardContent
      cover={
        <div className="relative z-1 grid size-full place-items-center bg-surface-muted text-subtle [&_svg]:size-8">
          {icon}
        </div>
      }
      title={name}
      description={description}
      descriptionIcon={descriptionIcon}
      badge={<Badge>{badge}</Badge>}
    />
  );
  return (
    // With the lower cover it is as high as the cards of projects that can be opened, which have no buttons.
    <Card className="@container/card flex flex-col @max-[696px]/cards:flex-row @max-[696px]/cards:items-center overflow-hidden opacity-90 transition-opacity focus-within:opacity-100 hover:opacity-100 has-[>button:focus-visible]:outline-2 has-[>button:focus-visible]:outline-offset-2 [&_.quorvel-project-card\_\_cover]:h-18">
      {onClick ? (
        <button
          type="button"
          className="flex min-w-0 flex-1 text-left outline-none"
          aria-label={actionLabel}
          onClick={onClick}
        >
          {content}
        </button>
      ) : (
        content
      )}
      <div className="flex gap-x-1 px-4 pb-4 @max-[696px]/cards:pb-0">{actions}</div>
    </Card>
  );
}
