import type { ReactNode } from 'react';
import { Badge, Button, Card } from '../../../ui';
import { ProjectCardContent } from './ProjectCardContent';

interface StandInProjectCardProps {
  name: string;
  icon: ReactNode;
  description: ReactNode;
  descriptionIcon: ReactNode;
  badge: string;
  /** Buttons, the first one for what people mostly want. */
  actions: ReactNode;
}

/** The card of a project that can't simply be opened. */
export function StandInProjectCard({
  name,
  icon,
  description,
  descriptionIcon,
  badge,
  actions,
}: StandInProjectCardProps) {
  return (
    // With the lower cover it is as high as the cards of projects that can be opened, which have no buttons.
    <Card className="@container/card flex flex-col @max-[696px]/cards:flex-row @max-[696px]/cards:items-center overflow-hidden opacity-90 transition-opacity focus-within:opacity-100 hover:opacity-100 [&_.quorvel-project-card\_\_cover]:h-18">
      <ProjectCardContent
        cover={
          <div className="relative z-1 grid size-full place-items-center bg-surface-muted text-subtle [&_svg]:size-8">
            {icon}
          </div>
        }
        title={name}
        description={description}
        descriptionIcon={descriptionIcon}
        // Where the card is narrow, the icon says it: the name needs the room.
        badge={<Badge className="@max-[480px]/cards:hidden">{badge}</Badge>}
      />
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

/** The second button of such a card. It has words where the card stands and is wide, and is its icon elsewhere. */
export function RemovalButton({ label, projectName, icon, onClick }: RemovalButtonProps) {
  return (
    <Button
      variant="ghost"
      size="sm"
      className="relative z-3"
      aria-label={`${label}: ${projectName}`}
      title={label}
      onClick={onClick}
    >
      <span className="hidden @max-[19rem]/card:block @max-[696px]/cards:block">{icon}</span>
      <span className="@max-[19rem]/card:hidden @max-[696px]/cards:hidden">{label}</span>
    </Button>
  );
}
