// The inside of the cards for plugins and projects.
import type { ReactNode } from 'react';

interface PluginCardFrameProps {
  /** A picture behind the whole card. */
  background?: ReactNode;
  icon: ReactNode;
  badge?: ReactNode;
  title: ReactNode;
  description: ReactNode;
  actions: ReactNode;
}

export function PluginCardFrame({ background, icon, badge, title, description, actions }: PluginCardFrameProps) {
  return (
    <article className="quorvel-plugin-card">
      {background && (
        <div className="quorvel-plugin-card__background" aria-hidden>
          {background}
        </div>
      )}
      <div className="quorvel-plugin-card__icon">
        {icon}
        {badge}
      </div>
      <div className="quorvel-plugin-card__text">
        <h3>{title}</h3>
        <p>{description}</p>
      </div>
      <div className="quorvel-plugin-card__actions">{actions}</div>
    </article>
  );
}

interface ProjectCardContentProps {
  cover: ReactNode;
  title: ReactNode;
  description?: ReactNode;
  descriptionIcon?: ReactNode;
  badge?: ReactNode;
  footer?: ReactNode;
}

export function ProjectCardContent({
  cover,
  title,
  description,
  descriptionIcon,
  badge,
  footer,
}: ProjectCardContentProps) {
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
        {footer}
      </div>
    </div>
  );
}
