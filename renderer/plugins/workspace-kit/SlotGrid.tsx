import './workspaceKit.css';
import { Fragment, type ReactNode } from 'react';

interface SlotGridProps {
  count: number;
  /** The primary slot is the large one. */
  renderSlot(index: number, primary: boolean): ReactNode;
}

export function SlotGrid({ count, renderSlot }: SlotGridProps) {
  return (
    <div className="quorvel-slots">
      {Array.from({ length: count }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a slot is its place.
        <Fragment key={index}>{renderSlot(index, index === 0)}</Fragment>
      ))}
    </div>
  );
}
