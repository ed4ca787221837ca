import type { ReactNode } from 'react';

interface ProjectCardContentProps {
  cover: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  descriptionIcon?: ReactNode;
  badge?: ReactNode;
}

/** The inside of the cards for projects. */
export function ProjectCardContent({ cover, title, description, descriptionIcon, badge }: ProjectCardContentProps) {
  return (
    <div className="quorvel-project-card__content">
      <div className="quorvel-project-card__cover">{cover}</div>
      <div className="quorvel-project-card__body">
        <div className="flex items-center justify-between gap-2">
          <h3 className="truncate">{title}</h3>
          {badge}
        </div>
        <p className="quorvel-project-card__description">
          {descriptionIcon}
          <span className="truncate">{description}</span>
        </p>
      </div>
    </div>
  );
}
