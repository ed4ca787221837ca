import { ArrowLeft, Settings } from 'lucide-react';
import { useScreenName } from '../../../core/screenName';
import { ScrollStrip } from '../../../ui';

interface ProjectTopBarProps<Key extends string> {
  projectName?: string;
  tabs: readonly { key: Key; label: string }[];
  active?: Key;
  /** Whether the project's settings are shown; then no tab is the current one. */
  settings: boolean;
  labels: Record<'previous' | 'next' | 'back' | 'settings' | 'navigation', string>;
  onBack: () => void;
  onSelect: (key: Key) => void;
  onSettings: () => void;
}

/** The way out of a project, through its workspaces and to its settings. */
export function ProjectTopBar<Key extends string>({
  projectName,
  tabs,
  active,
  settings,
  labels,
  onBack,
  onSelect,
  onSettings,
}: ProjectTopBarProps<Key>) {
  useScreenName(projectName);
  const back = projectName?.trim() || labels.back;
  return (
    <>
      {/* The settings have a heading of their own. */}
      {!settings && <h1 className="sr-only">{back}</h1>}
      <nav
        aria-label={labels.navigation}
        className="flex h-14 flex-none items-center gap-3 border-b border-line-soft px-4"
      >
        <button
          type="button"
          title={back}
          onClick={onBack}
          className={`${CONTROL} max-w-1/4 gap-2 px-2 font-semibold text-ink`}
        >
          <ArrowLeft aria-hidden className="size-4.5 flex-none text-muted" />
          <span className="truncate">{back}</span>
        </button>
        {tabs.length > 0 && (
          <>
            <span aria-hidden className="h-5 w-px flex-none bg-line" />
            <ScrollStrip
              activeKey={active ?? ''}
              previousLabel={labels.previous}
              nextLabel={labels.next}
              className="rounded-[0.625rem] border border-line-soft p-0.5 [&>div]:gap-0.5"
            >
              {tabs.map(({ key, label }) => (
                <button
                  key={key}
                  type="button"
                  aria-current={!settings && key === active ? 'page' : undefined}
                  onClick={() => onSelect(key)}
                  className={TAB}
                >
                  {label}
                </button>
              ))}
            </ScrollStrip>
          </>
        )}
        <span className="flex-1" />
        <button
          type="button"
          aria-label={labels.settings}
          title={labels.settings}
          aria-current={settings ? 'page' : undefined}
          onClick={onSettings}
          className={`${CONTROL} w-control-sm justify-center aria-[current=page]:bg-accent-soft aria-[current=page]:text-accent-strong`}
        >
          <Settings aria-hidden className="size-4.5" />
        </button>
      </nav>
    </>
  );
}

const CONTROL = 'flex h-control-sm flex-none items-center rounded-lg text-muted hover:bg-ink/6 hover:text-ink';

/** The strip's choices as tabs of one bar. */
const TAB =
  'h-7 rounded-md border-0 bg-transparent px-3 leading-7 aria-[current=page]:bg-surface-muted aria-[current=page]:text-ink';
