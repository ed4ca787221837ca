import { type ComponentType, type ReactNode, useEffect, useState } from 'react';

const known = new Set<() => Promise<unknown>>();

/** For what a workspace needs besides its own code. */
export function preloadWhenIdle(preload: () => Promise<unknown>): void {
  known.add(preload);
}

/**
 * A workspace that is too large for the first load. Its code comes when the page is idle, or with the first visit; once
 * it is there, it is drawn at once. (Suspense would hold its fallback for 300 ms, though the code takes 20.)
 */
export function lazyWorkspace<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  loading: ReactNode = null,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | null = null;
  let request: Promise<ComponentType<Props>> | null = null;
  const preload = () => {
    request ??= load().then(
      (component) => {
        loaded = component;
        return component;
      },
      (error: unknown) => {
        // A failure isn't cached: the next visit tries again.
        request = null;
        throw error;
      },
    );
    return request;
  };
  preloadWhenIdle(preload);

  // biome-ignore lint/correctness/noComponentHookFactories: called once for each workspace, when its module loads.
  return function LazyWorkspace(props: Props) {
    const [state, setState] = useState<{ failure: unknown } | 'waiting' | 'ready'>(loaded ? 'ready' : 'waiting');
    useEffect(() => {
      if (state !== 'waiting') return;
      let shown = true;
      preload().then(
        () => shown && setState('ready'),
        (failure: unknown) => shown && setState({ failure }),
      );
      return () => {
        shown = false;
      };
    }, [state]);
    if (typeof state === 'object') throw state.failure;
    const Workspace = loaded;
    return Workspace ? <Workspace {...props} /> : loading;
  };
}

/** Longer than people pause while they go from screen to screen. */
const PAUSE_MS = 1000;
const ACTIONS = ['pointermove', 'pointerdown', 'keydown', 'wheel'];

/** Loads the large workspaces one after the other, each when neither people nor the page have anything else to do. */
export async function preloadWorkspaces(): Promise<void> {
  let busyUntil = 0;
  const noteAction = () => {
    busyUntil = performance.now() + PAUSE_MS;
  };
  for (const action of ACTIONS) addEventListener(action, noteAction, { capture: true, passive: true });
  // Loading one may add others.
  for (const preload of known) {
    // A module runs as soon as it has loaded, and blocks the page for tens of milliseconds.
    while (performance.now() < busyUntil) {
      await new Promise((resolve) => setTimeout(resolve, busyUntil - performance.now()));
    }
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 10_000 }));
    await preload().catch(() => {});
  }
  for (const action of ACTIONS) removeEventListener(action, noteAction, { capture: true });
}
