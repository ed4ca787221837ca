import { type ReactNode, useId } from 'react';

interface PanelSectionProps {
  title?: string;
  /** Follows the title, quieter: how many there are. */
  note?: ReactNode;
  /** At the end of the title's line. */
  action?: ReactNode;
  children: ReactNode;
}

/** One block of the editor's right panel. */
export function PanelSection({ title, note, action, children }: PanelSectionProps) {
  const id = useId();
  return (
    <section
      aria-labelledby={title === undefined ? undefined : id}
      className="flex flex-col gap-2.5 border-line-soft pt-3.5 pr-2 pb-4 pl-4 text-label not-first:border-t"
    >
      {title !== undefined && (
        <div className="flex items-center justify-between gap-2">
          <h4 id={id} className="text-label leading-5 font-bold">
            {title}
            {note !== undefined && <span className="font-medium text-subtle"> {note}</span>}
          </h4>
          {action}
        </div>
      )}
      {children}
    </section>
  );
}

export function PanelHint({ children }: { children: ReactNode }) {
  return <p className="text-caption leading-[1.0625rem] text-pretty text-subtle">{children}</p>;
}
