interface CreateProjectTileProps {
  label: string;
  onClick: () => void;
}

/** Stands after the last card of a list of projects. */
export function CreateProjectTile({ label, onClick }: CreateProjectTileProps) {
  return (
    <button
      type="button"
      className="quorvel-project-create min-h-48 @max-[696px]/cards:min-h-20 rounded-2xl border border-dashed border-line text-label font-semibold text-muted transition-colors hover:border-accent hover:text-ink"
      onClick={onClick}
    >
      {`+ ${label}`}
    </button>
  );
}
