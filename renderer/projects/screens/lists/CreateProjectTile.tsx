import { Plus } from 'lucide-react';

interface CreateProjectTileProps {
  label: string;
  onClick: () => void;
}

/** Stands after the last card of a list of projects. */
export function CreateProjectTile({ label, onClick }: CreateProjectTileProps) {
  return (
    <button
      type="button"
      className="flex min-h-48 @max-[696px]/cards:min-h-20 flex-col @max-[696px]/cards:flex-row items-center justify-center gap-2.5 rounded-2xl border border-dashed border-line text-label font-semibold text-muted transition-colors hover:border-accent hover:text-ink"
      onClick={onClick}
    >
      <span aria-hidden className="quorvel-icon-tile">
        <Plus />
      </span>
      {label}
    </button>
  );
}
