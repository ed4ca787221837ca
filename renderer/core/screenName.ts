import { useEffect } from 'react';
import { create } from 'zustand';

/** What the current screen shows, where that says more than its place in the application: a project's name, say. */
export const ScreenNameStore = create<{ name: string | null }>()(() => ({ name: null }));

/** Puts the name into the window's title, for as long as the component is there. */
export function useScreenName(name: string | undefined): void {
  useEffect(() => {
    if (name) ScreenNameStore.setState({ name });
    return () => ScreenNameStore.setState({ name: null });
  }, [name]);
}
