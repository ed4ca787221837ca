/*
 * Lays out a card from parts that are handed in, with no knowledge of where they come from. Its
 * look comes from the stylesheet imported here, which has to match the class names.
 */
import type { ReactNode } from 'react';
import '../account.css';

interface PluginCardFrameProps {
  /** A picture behind the whole card. */
  background?: ReactNode;
  icon: ReactNode;
  badge?: ReactNode;
  title: ReactNode;
  description: ReactNode;
  actions: ReactNode;
}

/**
 * Without a background its layer is left out entirely; it is decoration and hidden from assistive
 * technology.
 */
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
