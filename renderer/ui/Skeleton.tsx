// Grey shapes of what is still being loaded. The wait is announced once, by a label; the shapes are silent.
import type { CSSProperties, ReactElement, ReactNode } from 'react';
import { classNames } from './classNames';
import { mapInOrder } from './mapInOrder';

/**
 * Pulses only for people who haven't asked their system for reduced motion.
 */
const PULSE = 'motion-safe:animate-pulse';

export function Skeleton({ className }: { className?: string }) {
  return <div aria-hidden className={classNames('rounded-lg bg-surface-muted', PULSE, className)} />;
}

/**
 * One element can stand in many places, since React only reads it as a description. A count of 0
 * gives an empty list; a negative or fractional one makes Array throw.
 */
const repeat = (count: number, element: ReactElement) => mapInOrder(Array(count).fill(element), (one) => one);

interface SkeletonStatusProps {
  label: string;
  children?: ReactNode;
  className?: string;
}

/**
 * The label is visually hidden but read out as a status, while the shapes are kept from assistive
 * technology. Anything put in as children is silent too, even a status of its own.
 */
export function SkeletonStatus({ label, children, className }: SkeletonStatusProps) {
  return (
    <div role="status" aria-busy="true" className={classNames('flex w-full', className)}>
      <span className="sr-only">{label}</span>
      <div aria-hidden className="min-w-0 flex-1">
        {children}
      </div>
    </div>
  );
}

/**
 * Takes its outer class from the kind, `quorvel-project-card` or `quorvel-plugin-card`, so it
 * shares the styles under that name. A project has a wide picture area above its text, a plugin a
 * small square icon.
 */
export function SkeletonCard({ kind = 'project' }: { kind?: 'project' | 'plugin' }) {
  return (
    <div aria-hidden className={classNames(`quorvel-${kind}-card`, PULSE)}>
      {kind === 'project' ? (
        <div className="h-30 bg-surface-muted" />
      ) : (
        <div className="size-10 rounded-xl bg-surface-muted" />
      )}
      <div className={classNames('flex flex-col gap-2', kind === 'project' && 'h-19 p-4')}>
        <div className="h-6 w-2/3 rounded-md bg-surface-muted" />
        <div className="h-5 rounded-md bg-surface-muted" />
      </div>
    </div>
  );
}

type SkeletonListKind = 'rows' | 'cards' | 'plugins' | 'media' | 'table' | 'fields' | 'number';

interface SkeletonListProps {
  label: string;
  kind?: SkeletonListKind;
  /**
   * How many rows, cards, tiles or fields to show; the kind `number` ignores it.
   */
  count?: number;
  /** Of the kind `table`. */
  columns?: number;
}

/**
 * The inner min() lets a column shrink with a container narrower than 340 px instead of
 * overflowing it. With gaps of 16 px, 1100 px hold three columns: 3 * 340 + 2 * 16 = 1052. Rows
 * share one height.
 */
const CARD_GRID = 'grid auto-rows-fr grid-cols-[repeat(auto-fill,minmax(min(100%,340px),1fr))] gap-4';
/**
 * The same rule with smaller tiles: 1100 px hold four, as 4 * 240 + 3 * 16 = 1008.
 */
const MEDIA_GRID = 'grid grid-cols-[repeat(auto-fill,minmax(min(100%,240px),1fr))] gap-4';

export function SkeletonList({ label, kind = 'rows', count = 3, columns = 4 }: SkeletonListProps) {
  // Functions, so that only the layout asked for is built. The Record type makes a new kind fail
  // to compile until it has a layout here.
  const layouts: Record<SkeletonListKind, () => ReactNode> = {
    media: () => <div className={MEDIA_GRID}>{repeat(count, <Skeleton className="aspect-square rounded-xl" />)}</div>,
    cards: () => <div className={CARD_GRID}>{repeat(count, <SkeletonCard />)}</div>,
    plugins: () => <div className={CARD_GRID}>{repeat(count, <SkeletonCard kind="plugin" />)}</div>,
    // Three rows of four columns make 12 bars. The column count goes through a CSS variable, as a
    // class name can't be put together at run time for Tailwind; below the `sm` width the bars
    // stand under one another.
    table: () =>
      repeat(
        count,
        <div
          className="grid gap-4 border-b border-line-soft py-3.5 sm:grid-cols-[repeat(var(--columns),minmax(0,1fr))]"
          style={{ '--columns': columns } as CSSProperties}
        >
          {repeat(columns, <Skeleton className="h-4 w-3/4" />)}
        </div>,
      ),
    fields: () => (
      <div className="flex flex-col gap-5">
        {repeat(
          count,
          <div className="flex flex-col gap-2">
            <Skeleton className="h-4 w-24" />
            <Skeleton className="h-10" />
          </div>,
        )}
      </div>
    ),
    // A single box, however many are asked for.
    number: () => <Skeleton className="h-10 w-32" />,
    rows: () => <div className="flex flex-col gap-2">{repeat(count, <Skeleton className="h-12" />)}</div>,
  };
  return <SkeletonStatus label={label}>{layouts[kind]()}</SkeletonStatus>;
}

/**
 * Fills the height it is given, with 80 spacing units as the least. The left column goes below the
 * `md` width and the right one already below `lg`, so the middle remains. The inner list lies in
 * the hidden part of the outer status, so only the outer label is announced.
 */
export function WorkspaceSkeleton({ label }: { label: string }) {
  return (
    <SkeletonStatus label={label} className="h-full min-h-80">
      <div className="flex h-full gap-4">
        <div className="w-64 flex-none max-md:hidden">
          <SkeletonList label="" kind="fields" />
        </div>
        <Skeleton className="flex-1 rounded-2xl bg-surface" />
        <Skeleton className="w-56 flex-none rounded-2xl bg-surface max-lg:hidden" />
      </div>
    </SkeletonStatus>
  );
}

interface MessageListSkeletonProps {
  label: string;
  /** Every second block stands on the right, like the answers in a chat. */
  messages?: boolean;
}

/**
 * Draws four blocks of three bars. With `messages`, blocks 2 and 4 take two thirds of the width
 * and move to the right; otherwise all four have the full width.
 */
export function MessageListSkeleton({ label, messages = false }: MessageListSkeletonProps) {
  return (
    <SkeletonStatus label={label}>
      <div className="flex flex-col gap-8">
        {[1, 2, 3, 4].map((block) => (
          <div
            key={block}
            className={classNames('flex flex-col gap-2.5', messages && block % 2 === 0 && 'w-2/3 self-end')}
          >
            <Skeleton className="h-5 w-1/3" />
            <Skeleton className="h-4" />
            <Skeleton className="h-4 w-3/4" />
          </div>
        ))}
      </div>
    </SkeletonStatus>
  );
}
