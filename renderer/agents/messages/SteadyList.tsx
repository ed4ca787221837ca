import { Component, createRef, type ReactNode } from 'react';
import { scrollerOf } from '../../ui';

interface SteadyListProps {
  className: string;
  /** Changes with everything that comes in above the items that are there. */
  top: string;
  children: ReactNode;
}

interface Place {
  last: Element;
  top: number;
  scroller: Element;
}

/** What comes in above leaves in view what is being read. */
export class SteadyList extends Component<SteadyListProps> {
  private readonly list = createRef<HTMLDivElement>();
  private scroller: Element | null = null;

  /** Measured directly before the change: heights settle also while nobody scrolls. */
  override getSnapshotBeforeUpdate({ top }: SteadyListProps): Place | null {
    const last = top === this.props.top ? null : this.list.current?.lastElementChild;
    if (!last) return null;
    this.scroller ??= scrollerOf(last);
    const { scroller } = this;
    // Who is at the end stays there by the list's own screen, and nothing has to be laid out before its time.
    if (scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop < 2) return null;
    return { last, top: last.getBoundingClientRect().top, scroller };
  }

  override componentDidUpdate(_props: SteadyListProps, _state: unknown, before?: Place): void {
    if (!before?.last.isConnected) return;
    const moved = before.last.getBoundingClientRect().top - before.top;
    if (moved !== 0) before.scroller.scrollTop += moved;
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
