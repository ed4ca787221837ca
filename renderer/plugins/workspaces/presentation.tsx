import { createContext, type ReactNode, useContext } from 'react';

const PresentationContext = createContext<{ pluginSelector: ReactNode } | null>(null);

interface PresentationProviderProps {
  /** Switches between the plugins of the project's tab; the workspace shows it among its tools. */
  pluginSelector?: ReactNode;
  children: ReactNode;
}

/** Around a workspace that a project's screen hosts: it fills its place there and needs no bar of its own. */
export function PresentationProvider({ pluginSelector = null, children }: PresentationProviderProps) {
  return <PresentationContext value={{ pluginSelector }}>{children}</PresentationContext>;
}

export function useIsPresentation(): boolean {
  return useContext(PresentationContext) !== null;
}

export function usePluginSelector(): ReactNode {
  return useContext(PresentationContext)?.pluginSelector ?? null;
}
