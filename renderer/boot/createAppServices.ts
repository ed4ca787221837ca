// The composition root: builds every service of the page once, and is the only place that does.
import { BillingService } from '../account/billing/billingService';
import { DesktopPaymentAuthorizer } from '../account/billing/paymentAuthorizer';
import { PaymentJournal } from '../account/billing/paymentJournal';
import { PaymentTracker } from '../account/billing/paymentTracker';
import { AppSettingsService } from '../account/settings/appSettingsService';
import { resumePlanningTurns } from '../agents/planning/resumePlanningTurns';
import type { ApiClient } from '../core/api/apiClient';
import { type PluginStream, PluginStreamClient } from '../core/pluginStreamClient';
import { createDesktopAdapters } from '../core/ports/desktopAdapters';
import { getRuntimeConfig } from '../core/runtimeConfig';
import type { AppServices } from '../core/services';
import { BuiltinPluginRepository } from '../plugins/catalog/builtinPluginRepository';
import { MergedPluginCatalog } from '../plugins/catalog/mergedPluginCatalog';
import type { WithoutHost } from '../withoutHost';
import { createAgentServices } from './createAgentServices';
import { createAuthServices } from './createAuthServices';
import { createCodeServices } from './createCodeServices';
import { createCurationServices } from './createCurationServices';
import { createGenerationServices } from './createGenerationServices';
import { createPaymentFile } from './createPaymentFile';
import { followAccount } from './followAccount';
import { createProjectServices } from './projects/createProjectServices';
import { recoverResults } from './recoverResults';

interface Overrides {
  withoutHost?: WithoutHost | null;
  /** Sends the requests in place of the runtime's own client. */
  apiClient?: ApiClient;
  /** Called after the service has refused the session. */
  onSessionExpired?(): void;
  pluginStream?: PluginStream;
}

export function createAppServices(
  config = getRuntimeConfig(),
  { withoutHost = null, ...overrides }: Overrides = {},
): AppServices {
  const hasBackend = config.apiMode === 'http';

  const { auth, credits, apiClient } = createAuthServices({ withoutHost, config, ...overrides });
  const { scopedFs, processRunner, unsavedWork } = withoutHost
    ? withoutHost.createMemoryAdapters()
    : createDesktopAdapters();

  const builtinPlugins = new BuiltinPluginRepository();
  const plugins = hasBackend ? new MergedPluginCatalog(apiClient, builtinPlugins) : builtinPlugins;
  const api = hasBackend ? apiClient : null;
  const curation = createCurationServices();
  const { curationSessions } = curation;
  const projectServices = createProjectServices({
    withoutHost,
    scopedFs,
    auth,
    plugins,
    curationSessions,
    api,
    keepHistory: (projectId) => generation.mediaHistory.makeOwn(projectId),
  });
  const pluginStream = overrides.pluginStream ?? (hasBackend && !withoutHost ? new PluginStreamClient() : undefined);
  const generation = createGenerationServices({
    withoutHost,
    scopedFs,
    api: apiClient,
    stream: pluginStream,
    queue: projectServices.queue,
    projects: projectServices.projects,
    projectSync: projectServices.projectSync,
  });
  const agents = createAgentServices({
    withoutHost,
    scopedFs,
    api: apiClient,
    stream: pluginStream,
    projects: projectServices.projects,
    workChannels: projectServices.workChannels,
    projectSync: projectServices.projectSync,
  });
  recoverResults({
    ...generation,
    pluginStream,
    resumeTurns: () => resumePlanningTurns({ ...agents, projects: projectServices.projects, scopedFs }),
  });

  const billing = hasBackend
    ? new BillingService({
        api: apiClient,
        authorizer: withoutHost ? withoutHost.noPaymentAuthorizer : new DesktopPaymentAuthorizer(config.quorvelWebUrl),
        payments: new PaymentTracker(apiClient, new PaymentJournal(createPaymentFile(scopedFs))),
        onChanged: () => auth.invalidateBillingCache?.(),
      })
    : undefined;

  const appSettings = new AppSettingsService(projectServices.localVault);
  followAccount({ auth, appSettings, billing });

  return {
    config,
    apiClient,
    scopedFs,
    processRunner,
    unsavedWork,
    pluginStream,
    capabilities: { localProjects: !withoutHost, cloudProjects: false },

    auth,
    credits,
    appSettings,
    billing,

    ...projectServices,
    ...curation,
    ...generation,
    ...agents,
    ...createCodeServices({ withoutHost, scopedFs, ...projectServices }),
    plugins,
    pricedPlugins: plugins,
  };
}
