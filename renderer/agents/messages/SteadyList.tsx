import { Component, createRef, type ReactNode } from 'react';

interface SteadyListProps {
  className: string;
  /** Changes with everything that comes in above the items that are there. */
  top: string;
  children: ReactNode;
}

/** What comes in above leaves in view what is being read. */
export class SteadyList extends Component<SteadyListProps> {
  private readonly list = createRef<HTMLDivElement>();

  /** Measured directly before the change: heights settle also while nobody scrolls. */
  override getSnapshotBeforeUpdate({ top }: SteadyListProps): { last: Element; place: number } | null {
    const last = top === this.props.top ? null : this.list.current?.lastElementChild;
    return last ? { last, place: last.getBoundingClientRect().top } : null;
  }

  override componentDidUpdate(
    _props: SteadyListProps,
    _state: unknown,
    before?: { last: Element; place: number },
  ): void {
    if (!before?.last.isConnected) return;
    const moved = before.last.getBoundingClientRect().top - before.place;
    const scroller = moved === 0 ? null : scrollerOf(before.last);
    if (scroller) scroller.scrollTop += moved;
  }

  override render(): ReactNode {
    const { className, children } = this.props;
    return (
      <div ref={this.list} className={className}>
        {children}
      </div>
    );
  }
}

function scrollerOf(element: Element): Element | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (/auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  }
  return null;
}
