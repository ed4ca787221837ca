import type { ReactNode } from 'react';
import { sharedAssetPaths } from '../../ui';

interface HomeHeroProps {
  eyebrow: string;
  title: string;
  subtitle: string;
  actions?: ReactNode;
}

export function HomeHero({ eyebrow, title, subtitle, actions }: HomeHeroProps) {
  return (
    <section className="quorvel-home-hero">
      <img className="quorvel-home-hero__scene" src={sharedAssetPaths.homeScene} alt="" decoding="async" />
      <div className="quorvel-home-hero__words">
        <p className="text-caption font-bold tracking-widest text-accent-strong uppercase">{eyebrow}</p>
        <h1 className="my-1.5 text-balance">{title}</h1>
        <p className="max-w-[60ch] text-muted">{subtitle}</p>
      </div>
      {actions && <div className="flex flex-wrap gap-2.5">{actions}</div>}
    </section>
  );
}
