import { useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { useLegacyAsyncData } from '../../../core/useLegacyAsyncData';
import { defaultPersistPolicy } from '../../../plugins/catalog/pluginRules';
import type { ProjectPluginContext } from '../../../plugins/workspaces/projectPluginContext';
import type { CurationPhase, CurationSession } from '../../../projects/model/curationSession';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { getProductionConfig } from '../model/productionConfigs';
import { candidatesBySlot, sortCurationSnapshots } from './curationRecord';
import { type CurationInput, curationSessionOps } from './curationSessionOps';

export type CurationWork = ReturnType<typeof useCurationSession>;

/** The curation session of a project plugin, and what can be done with it. */
export function useCurationSession({ projectId, pluginType, category, legacyWorkChannelId }: ProjectPluginContext) {
  const { curationSessions, keywordExtractor, localVault, libraryCatalog } = useServices();
  const { revision, bump } = ProjectDataRevisionStore();
  const [running, setRunning] = useState(0);
  const context = { projectId, pluginType, ...(legacyWorkChannelId && { legacyWorkChannelId }) };
  const deps = { sessions: curationSessions, keywords: keywordExtractor, vault: localVault, libraryCatalog };

  const { data, loading } = useLegacyAsyncData(
    () => curationSessionOps.ensure(deps, context),
    [context, revision, curationSessions],
  );
  // Stale data of another plugin is ignored until this one's session is there.
  const isOurs = data?.projectId === projectId && data.pluginType === pluginType;
  const session: CurationSession | null = isOurs ? data : null;
  const previewId = session?.previewLocalAssetId;
  const { data: preview } = useLegacyAsyncData(async () => {
    const asset = previewId ? await localVault.getById(previewId) : null;
    return { id: previewId, url: asset && localVault.resolveSrc(asset) };
  }, [previewId, revision, localVault]);

  const run = async (operation: () => Promise<unknown>) => {
    setRunning((count) => count + 1);
    try {
      await operation();
      bump();
    } finally {
      setRunning((count) => count - 1);
    }
  };
  const persistPolicy = defaultPersistPolicy(category, pluginType);
  const kept = () => ({ previewOriginUrl: getProductionConfig(pluginType).modelUrl, persistPolicy });

  return {
    session,
    phase: session?.phase ?? ('empty' satisfies CurationPhase),
    loading,
    busy: running > 0,
    persistPolicy,
    selections: session?.selections ?? {},
    keywords: session?.keywords ?? [],
    candidatesBySlot: useMemo(() => (session ? candidatesBySlot(session) : new Map<string, string[]>()), [session]),
    snapshots: useMemo(() => (session ? sortCurationSnapshots(session) : []), [session]),
    previewUrl: preview?.id === previewId ? (preview?.url ?? null) : null,
    curate: (input: CurationInput) =>
      run(async () => {
        await curationSessionOps.recordInput(deps, context, input);
        const { prompt, styleFamily, styleProfile } = input;
        await curationSessionOps.curateCandidates(deps, context, { prompt, styleFamily, styleProfile });
      }),
    loadDefaultCharacter: () => run(() => curationSessionOps.loadDefault(deps, context, kept())),
    assembleCharacter: (selections: Readonly<Record<string, string>>) =>
      run(() => curationSessionOps.assemble(deps, context, { selections, ...kept() })),
    select: (slot: string, assetId: string) => run(() => curationSessionOps.select(deps, context, { slot, assetId })),
    restore: (snapshotId: string) => run(() => curationSessionOps.restore(deps, context, { snapshotId })),
    markReadyForExport: () => run(() => curationSessionOps.markReadyForExport(deps, context)),
    exportTo: (target: string, preset: string) =>
      run(() => curationSessionOps.exportTo(deps, context, { target, preset })),
  };
}
