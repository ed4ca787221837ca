import { Check } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { ContentState } from '../../../ui';

interface ProjectPickerProps {
  projects: readonly { key: string; name: string }[];
  /** Selected while the user hasn't chosen. */
  preferredKey: string | null;
  selectedKey: string | null;
  onSelect: (key: string) => void;
  label: string;
  loading: boolean;
  /** Stands in for a list without projects. */
  empty: string;
}

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, Home: -Infinity, End: Infinity };

/** A list of projects of which one is selected. */
export function ProjectPicker({
  projects,
  preferredKey,
  selectedKey,
  onSelect,
  label,
  loading,
  empty,
}: ProjectPickerProps) {
  const list = useRef<HTMLDivElement>(null);
  const current = selectedKey ?? preferredKey ?? projects[0]?.key;
  const isEmpty = projects.length === 0;

  useEffect(() => {
    if (!isEmpty) list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView?.({ block: 'nearest' });
  }, [isEmpty]);

  const handleKey = (event: KeyboardEvent) => {
    const step = STEPS[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const position = projects.findIndex(({ key }) => key === current) + step;
    const next = Math.min(Math.max(position, 0), projects.length - 1);
    const project = projects[next];
    if (!project) return;
    onSelect(project.key);
    list.current?.querySelectorAll('button')[next]?.focus();
  };

  if (isEmpty) return <ContentState state={loading ? 'loading' : 'empty'} message={loading ? label : empty} />;
  return (
    <div
      ref={list}
      role="listbox"
      aria-label={label}
      tabIndex={-1}
      className="flex max-h-64 flex-col overflow-y-auto rounded-xl border border-line-soft p-1"
      onKeyDown={handleKey}
    >
      {projects.map(({ key, name }) => (
        <button
          key={key}
          type="button"
          role="option"
          aria-selected={key === current}
          tabIndex={key === current ? 0 : -1}
          className="quorvel-option [contain-intrinsic-height:auto_2.25rem] [content-visibility:auto]"
          onClick={() => onSelect(key)}
        >
          <span className="min-w-0 flex-1 truncate">{name}</span>
          {key === current && <Check aria-hidden />}
        </button>
      ))}
    </div>
  );
}
