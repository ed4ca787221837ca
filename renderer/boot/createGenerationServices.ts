import { loadOnUse } from '../core/loadOnUse';
import type { PluginStream } from '../core/pluginStreamClient';
import type { ScopedFileSystem } from '../core/ports/scopedFileSystem';
import type { AppServices } from '../core/services';
import { SessionStore } from '../core/sessionStore';
import type { GenerationPorts } from '../plugins/generation/generationJobs';
import { RemoteAssetFetcher } from '../plugins/generation/remoteAssets';
import { ProjectDataRevisionStore, queueRevisionStore } from '../projects/model/revisionStores';
import { MediaHistoryArchive } from '../projects/results/mediaHistoryArchive';
import type { WithoutHost } from '../withoutHost';

interface Parts extends Pick<GenerationPorts, 'api' | 'queue' | 'projects' | 'projectSync'> {
  withoutHost: WithoutHost | null;
  scopedFs: ScopedFileSystem;
  /** Results come over it: without one nothing can be generated, and placeholders stand in. */
  stream: PluginStream | undefined;
}

type GenerationServices = Pick<AppServices, 'mediaGeneration' | 'threeDGeneration' | 'mediaHistory' | 'remoteAssets'>;

/** What makes images, sounds and models, and keeps them. */
export function createGenerationServices(parts: Parts): GenerationServices {
  const { withoutHost, scopedFs, stream, ...shared } = parts;
  const stores = {
    mediaHistory: withoutHost
      ? new withoutHost.MemoryMediaHistory()
      : new MediaHistoryArchive({ fs: scopedFs, projects: shared.projects }),
    remoteAssets: new RemoteAssetFetcher(),
  };
  if (!stream) {
    console.warn('[3d-generation] using MockThreeDGenerationService — Auto Rig will NOT hit the server DB');
    return {
      ...stores,
      mediaGeneration: loadOnUse(
        async () => new (await import('../withoutHost')).MockMediaGenerationService(stores.mediaHistory),
        ['generate'],
      ),
      threeDGeneration: loadOnUse(
        async () => new (await import('../withoutHost')).MockThreeDGenerationService(stores.mediaHistory),
        THREE_D_METHODS,
      ),
    };
  }
  console.info('[3d-generation] using HttpThreeDGenerationService (real API)');
  const ports = {
    ...shared,
    stream,
    mediaHistory: stores.mediaHistory,
    session: SessionStore.getState,
    onQueueChanged: queueRevisionStore.getState().bump,
    onProjectsChanged: ProjectDataRevisionStore.getState().bump,
  };
  return {
    ...stores,
    mediaGeneration: loadOnUse(
      async () =>
        new (await import('../plugins/generation/httpMediaGenerationService')).HttpMediaGenerationService(ports),
      ['generate', 'analyzeCuration', 'listHistory', 'deleteHistory', 'recheckResult', 'recoverPendingResults'],
    ),
    threeDGeneration: loadOnUse(
      async () =>
        new (await import('../plugins/threeD/httpThreeDGenerationService')).HttpThreeDGenerationService(ports),
      [...THREE_D_METHODS, 'recoverPendingOperations'],
    ),
  };
}

const THREE_D_METHODS = [
  'generate',
  'remesh',
  'texture',
  'convert',
  'autoRig',
  'animationRetarget',
  'listRigCatalogs',
  'listAnimationPresets',
  'listHistory',
  'deleteHistory',
] as const;
