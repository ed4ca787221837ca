// The services of the application, as screens reach them.
//
// `AppServices` names what this room knows. Every feature adds its own services to the same interface, in the file that
// declares them, by declaration merging:
//
//   declare module '../core/services' {
//     interface AppServices {
//       auth: AuthService;
//     }
//   }
//
// (the path is the one that the file would import from). Nothing is registered at run time: `boot` builds the whole
// record, and the compiler refuses it while a service is missing. Screens read `const { auth } = useServices()`; classes
// take what they need in their constructor and never come here. A room uses the services of its own and of lower rooms.
import { QueryClientProvider } from '@tanstack/react-query';
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import type { ApiClient } from './api/apiClient';
import type { PluginStream } from './pluginStreamClient';
import type { ProcessRunner } from './ports/processRunner';
import type { ScopedFileSystem } from './ports/scopedFileSystem';
import type { UnsavedWork } from './ports/unsavedWork';
import { createQueryClient } from './queryClient';
import type { RuntimeConfig } from './runtimeConfig';
import { SessionStore } from './sessionStore';

export interface AppServices {
  config: RuntimeConfig;
  apiClient: ApiClient;
  scopedFs: ScopedFileSystem;
  processRunner: ProcessRunner;
  unsavedWork: UnsavedWork;
  /** Absent without the desktop shell or without the backend. */
  pluginStream?: PluginStream;
  capabilities: { localProjects: boolean; cloudProjects: boolean };
}

const ServicesContext = createContext<AppServices | null>(null);

export function useServices(): AppServices {
  const services = useContext(ServicesContext);
  if (!services) throw new Error('useServices must be used within a ServicesProvider');
  return services;
}

interface ServicesProviderProps {
  services: AppServices;
  children: ReactNode;
}

/** Hands the services down, with one query cache for each session epoch: no screen ever shows another account's data. */
export function ServicesProvider({ services, children }: ServicesProviderProps) {
  const epoch = SessionStore((state) => state.sessionEpoch);
  return (
    <EpochQueries key={epoch}>
      <ServicesContext value={services}>{children}</ServicesContext>
    </EpochQueries>
  );
}

function EpochQueries({ children }: { children: ReactNode }) {
  const [queries] = useState(createQueryClient);
  useEffect(
    // The store calls this inside the change of account, before anything renders or resumes.
    () =>
      SessionStore.subscribe((next, previous) => {
        if (next.sessionEpoch !== previous.sessionEpoch) queries.clear();
      }),
    [queries],
  );
  return <QueryClientProvider client={queries}>{children}</QueryClientProvider>;
}
