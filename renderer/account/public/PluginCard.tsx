/*
 * Draws a plugin as a card, filling in what the caller leaves out from the plugin's own data.
 * `PluginCard` picks the title, icon and banner, and `PluginCardFrame` only lays out what it is
 * given.
 */
import type { ReactNode } from 'react';
import { Image } from '../../ui';
import '../account.css';

interface PluginCardProps {
  plugin: { title: string; description: string; iconUrl?: string; bannerUrl?: string };
  /** In place of the plugin's own. */
  icon?: ReactNode;
  title?: ReactNode;
  badge?: ReactNode;
  actions?: ReactNode;
}

/**
 * The default title applies to undefined alone, so null leaves the heading empty. The icon falls
 * back on null as well.
 */
export function PluginCard({ plugin, icon, title = plugin.title, badge, actions }: PluginCardProps) {
  const { description, iconUrl, bannerUrl } = plugin;
  // A missing or blank banner address gives a falsy background, and the frame then leaves out the
  // whole layer.
  return (
    <PluginCardFrame
      background={
        bannerUrl?.trim() && (
          <Image src={bannerUrl} alt="" sizes="(max-width: 640px) 100vw, (max-width: 1024px) 50vw, 33vw" />
        )
      }
      icon={icon ?? <CatalogIcon src={iconUrl} />}
      badge={badge}
      title={title}
      description={description}
      actions={actions}
    />
  );
}

/**
 * The placeholder has the size of the picture, so cards with and without an icon line up.
 */
function CatalogIcon({ src }: { src?: string }) {
  if (!src) return <span aria-hidden className="size-10 rounded-xl bg-surface-muted" />;
  return <Image src={src} alt="" width={40} height={40} className="size-10 rounded-xl object-cover" />;
}

interface PluginCardFrameProps {
  /** A picture behind the whole card. */
  background?: ReactNode;
  icon: ReactNode;
  badge?: ReactNode;
  title: ReactNode;
  description: ReactNode;
  actions: ReactNode;
}

function PluginCardFrame({ background, icon, badge, title, description, actions }: PluginCardFrameProps) {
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
