import { ChevronLeft, ChevronRight } from 'lucide-react';
import { Children, isValidElement, type ReactNode, useEffect, useRef, useState } from 'react';
import { classNames } from './classNames';

interface ScrollStripProps {
  className?: string;
  /** The React key of the child that stays in view. */
  activeKey: string;
  previousLabel: string;
  nextLabel: string;
  /** How far a button scrolls, in pixels; else most of what is in view. */
  step?: number;
  /** Tabs, toggle buttons or links, each with its key. */
  children?: ReactNode;
}

/** One row of choices that scrolls sideways where it doesn't fit; only then it has its two buttons. */
export function ScrollStrip({ className, activeKey, previousLabel, nextLabel, step, children }: ScrollStripProps) {
  const row = useRef<HTMLDivElement>(null);
  const [hidden, setHidden] = useState({ before: false, after: false });

  const keys: (string | null)[] = [];
  Children.forEach(children, (child) => {
    if (isValidElement(child)) keys.push(child.key);
  });
  const activeIndex = keys.indexOf(activeKey);

  const measure = () => {
    if (!row.current) return;
    const { scrollLeft, scrollWidth, clientWidth } = row.current;
    const before = scrollLeft > 1;
    const after = scrollLeft + clientWidth < scrollWidth - 1;
    setHidden((known) => (known.before === before && known.after === after ? known : { before, after }));
  };

  const show = (choice: Element | undefined) => {
    if (!row.current || !(choice instanceof HTMLElement)) return;
    row.current.scrollLeft = choice.offsetLeft - (row.current.clientWidth - choice.offsetWidth) / 2;
  };
  const showActive = () => show(row.current?.children[activeIndex]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: both functions only look at the elements.
  useEffect(() => {
    if (!row.current) return;
    showActive();
    // Also when the two buttons come and take their room.
    const observer = new ResizeObserver(() => {
      showActive();
      measure();
    });
    for (const element of [row.current, ...row.current.children]) observer.observe(element);
    return () => observer.disconnect();
  }, [keys.length, activeIndex]);

  const scroll = (direction: 1 | -1) => {
    if (row.current) row.current.scrollLeft += direction * (step ?? row.current.clientWidth * 0.8);
  };
  const overflows = hidden.before || hidden.after;

  return (
    <div className={classNames('quorvel-strip', className)}>
      {overflows && (
        <button
          type="button"
          data-roving="off"
          aria-label={previousLabel}
          aria-disabled={!hidden.before}
          onClick={() => scroll(-1)}
        >
          <ChevronLeft aria-hidden size={18} />
        </button>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the choices in it take the keys; it only follows them. */}
      <div
        ref={row}
        className="quorvel-strip__row"
        data-before={hidden.before || undefined}
        data-after={hidden.after || undefined}
        onScroll={measure}
        // Tab has brought the focus to a choice: the browser scrolls only until a part of it is in view.
        onKeyUp={({ target }) => show(target as Element)}
      >
        {children}
      </div>
      {overflows && (
        <button
          type="button"
          data-roving="off"
          aria-label={nextLabel}
          aria-disabled={!hidden.after}
          onClick={() => scroll(1)}
        >
          <ChevronRight aria-hidden size={18} />
        </button>
      )}
    </div>
  );
}
