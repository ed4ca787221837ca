import type { ReactNode } from 'react';
import { Badge, Button, Card } from '../../../ui';
import { ProjectCardContent } from './ProjectCardContent';

interface StandInProjectCardProps {
  name: string;
  icon: ReactNode;
  description: ReactNode;
  descriptionIcon: ReactNode;
  badge: string;
  /** What a click on the card itself does, if anything. */
  main?: { label: string; onClick: () => void };
  /** Buttons below it. */
  actions: ReactNode;
}

/** The card of a project that can't simply be opened. */
export function StandInProjectCard({
  name,
  icon,
  description,
  descriptionIcon,
  badge,
  main,
  actions,
}: StandInProjectCardProps) {
  const content = (
    <ProjectCardContent
      cover={
        <div className="grid size-full place-items-center bg-surface-muted text-subtle [&_svg]:size-8">{icon}</div>
      }
      title={name}
      description={description}
      descriptionIcon={descriptionIcon}
      // Where the card is narrow, the icon says it: the name needs the room.
      badge={<Badge className="@max-[480px]/cards:hidden">{badge}</Badge>}
    />
  );
  return (
    // With the lower cover it is as high as the cards of projects that can be opened, which have no buttons.
    <Card className="@container/card flex flex-col @max-[696px]/cards:flex-row @max-[696px]/cards:items-center overflow-hidden opacity-90 transition-opacity focus-within:opacity-100 hover:opacity-100 [&_.quorvel-project-card\_\_cover]:h-18">
      {main ? (
        <button
          type="button"
          aria-label={main.label}
          className="flex min-w-0 flex-1 rounded-2xl text-left -outline-offset-2"
          onClick={main.onClick}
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

interface RemovalButtonProps {
  label: string;
  projectName: string;
  icon: ReactNode;
  onClick: () => void;
}

/** Takes the project away. It has words where the card stands and is wide, and is its icon elsewhere. */
export function RemovalButton({ label, projectName, icon, onClick }: RemovalButtonProps) {
  return (
    <Button
      variant="ghost"
      size="sm"
      // Alone, it begins where the card's text does.
      className="first:-ml-3 @max-[696px]/cards:first:ml-0"
      aria-label={`${label}: ${projectName}`}
      title={label}
      onClick={onClick}
    >
      <span className="hidden @max-[19rem]/card:block @max-[696px]/cards:block">{icon}</span>
      <span className="@max-[19rem]/card:hidden @max-[696px]/cards:hidden">{label}</span>
    </Button>
  );
}
