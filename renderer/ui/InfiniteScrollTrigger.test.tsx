/*
 * Drives the trigger with a fake `IntersectionObserver`, since the test itself decides when the
 * element comes into view. Each observer that the component creates adds an entry to `watches`;
 * `report` plays the browser's callback and `active` tells whether it is still observing. The test
 * then goes through arming, firing, loading, a new page, switching off and unmounting.
 */
import { render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { InfiniteScrollTrigger } from './InfiniteScrollTrigger';

/** What the browser would report for the element that is being watched; the last watch is the current one. */
let watches: { report: (isIntersecting: boolean) => void; active: boolean }[] = [];

beforeEach(() => {
  watches = [];
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      private readonly watch: (typeof watches)[number];
      constructor(callback: (entries: { isIntersecting: boolean }[]) => void) {
        // Not active yet: creating an observer watches nothing until `observe` is called.
        this.watch = { report: (isIntersecting) => callback([{ isIntersecting }]), active: false };
        watches.push(this.watch);
      }
      observe() {
        this.watch.active = true;
      }
      disconnect() {
        this.watch.active = false;
      }
    },
  );
});
afterEach(() => vi.unstubAllGlobals());

const activeWatches = () => watches.filter((watch) => watch.active);

it('asks for one page each time it is armed', () => {
  const first = vi.fn();
  const latest = vi.fn();
  const trigger = (loading: boolean, progress: number, onLoadMore: () => void, enabled = true) => (
    <InfiniteScrollTrigger enabled={enabled} loading={loading} progress={progress} onLoadMore={onLoadMore} />
  );
  const { rerender, unmount } = render(trigger(false, 20, first));
  // Only the callback differs, so the effect doesn't run again and `watches[0]` stays the current
  // watch. The report below must still reach `latest`, not `first`.
  rerender(trigger(false, 20, latest));

  watches[0]?.report(false);
  expect(latest).not.toHaveBeenCalled();
  watches[0]?.report(true);
  // The second report comes after the trigger disarmed itself, so the count stays at one.
  watches[0]?.report(true);
  expect([first.mock.calls.length, latest.mock.calls.length]).toEqual([0, 1]);

  rerender(trigger(true, 20, latest));
  expect(activeWatches()).toHaveLength(0);
  // Loading is over and progress went from 20 to 40, so a new watch is armed and may ask once
  // more.
  rerender(trigger(false, 40, latest));
  activeWatches()[0]?.report(true);
  expect(latest).toHaveBeenCalledTimes(2);

  // An armed watch that is taken down may still have a report on its way.
  rerender(trigger(false, 60, latest));
  const [late] = activeWatches();
  rerender(trigger(false, 60, latest, false));
  // Reported through the kept reference although the observer is disconnected; the count must stay
  // at two.
  late?.report(true);
  expect(latest).toHaveBeenCalledTimes(2);
  unmount();
  expect(activeWatches()).toHaveLength(0);
});
