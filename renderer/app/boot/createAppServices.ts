/** The composition root: builds every service of the page once, and is the only place that does. */
import { createAuthServices } from '../../account/auth/createAuthServices';
import { BillingService } from '../../account/billing/billingService';
import { DesktopPaymentAuthorizer } from '../../account/billing/paymentAuthorizer';
import { AppSettingsService } from '../../account/settings/appSettingsService';
import { BuiltinPluginRepository } from '../../plugins/catalog/builtinPluginRepository';
import { MergedPluginCatalog } from '../../plugins/catalog/mergedPluginCatalog';
import { createLibraryServices } from '../../projects/memory/createLibraryServices';
import { createStoreServices } from '../../projects/memory/createStoreServices';
import { mockDatabase } from '../../projects/memory/mockDatabase';
import { MemoryCurationSessionRepository } from '../../projects/memory/mockRepositories';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import { MediaHistoryArchive } from '../../projects/results/mediaHistoryArchive';
import { MemoryMediaHistory } from '../../projects/results/memoryMediaHistory';
import { createProjectRepositories } from '../../projects/store/createProjectRepositories';
import { ProjectConnectionService } from '../../projects/store/projectConnectionService';
import type { ApiClient } from '../core/api/apiClient';
import { isDesktop } from '../core/desktopBridge';
import { type PluginStream, PluginStreamClient } from '../core/pluginStreamClient';
import { createDesktopAdapters } from '../core/ports/desktopAdapters';
import { getRuntimeConfig } from '../core/runtimeConfig';
import type { AppServices } from '../core/services';
import { followAccount } from './followAccount';

interface Overrides {
  /** Sends the requests in place of the runtime's own client. */
  apiClient?: ApiClient;
  onSessionExpired?(): void;
  pluginStream?: PluginStream;
}

export function createAppServices(config = getRuntimeConfig(), overrides: Overrides = {}): AppServices {
  const useDesktop = isDesktop();
  const hasBackend = config.apiMode === 'http';
  const onProjectsChanged = () => ProjectDataRevisionStore.getState().bump();

  const { auth, credits, apiClient } = createAuthServices({ config, ...overrides });
  const { scopedFs, processRunner } = createDesktopAdapters({ useDesktop });
  const stores = createStoreServices({ scopedFs });
  const builtinPlugins = new BuiltinPluginRepository();
  const plugins = hasBackend ? new MergedPluginCatalog(apiClient, builtinPlugins) : builtinPlugins;

  const { projectImportTransaction, localProjectConnection, desktopProjectOps, ...repositories } =
    createProjectRepositories({ useDesktop, scopedFs });
  const { projects, folders, workChannels } = repositories;
  const projectConnection =
    localProjectConnection &&
    projectImportTransaction &&
    new ProjectConnectionService({
      connection: localProjectConnection,
      imports: projectImportTransaction,
      // The unguarded ones: a link that this account may not see still keeps its server project.
      projects: repositories.projects,
      api: hasBackend ? apiClient : null,
      onProjectsChanged,
    });

  const library = createLibraryServices({ auth, queue: stores.queue });
  const appSettings = new AppSettingsService(library.localVault);
  followAccount({ auth, appSettings });

  return {
    config,
    apiClient,
    scopedFs,
    processRunner,
    pluginStream: overrides.pluginStream ?? (hasBackend && useDesktop ? new PluginStreamClient() : undefined),
    capabilities: { localProjects: useDesktop, cloudProjects: false },

    auth,
    credits,
    appSettings,
    billing: hasBackend
      ? new BillingService(apiClient, new DesktopPaymentAuthorizer(config.quorvelWebUrl), () =>
          auth.invalidateBillingCache?.(),
        )
      : undefined,

    ...repositories,
    ...desktopProjectOps,
    projects,
    folders,
    workChannels,
    projectConnection,
    ...stores,
    ...library,
    plugins,
    mediaHistory: useDesktop ? new MediaHistoryArchive({ fs: scopedFs, projects }) : new MemoryMediaHistory(),
    curationSessions: new MemoryCurationSessionRepository(mockDatabase),
  };
}
