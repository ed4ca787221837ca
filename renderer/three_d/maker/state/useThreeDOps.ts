// The state of the 3D maker: its history, the model that is shown, and what can be done with it.
import { useEffect, useMemo, useState } from 'react';
import { useServices } from '../../../core/services';
import { useHistoryBindingsRevision } from '../../../plugins/history/useHistoryBindingsRevision';
import { useHistoryReload } from '../../../plugins/history/useHistoryReload';
import { animationAsModel, conversionStatus } from '../../../plugins/threeD/modelFiles';
import { resolveResultUrlForFormat } from '../../../plugins/threeD/resultUrl';
import type { ThreeDHistoryContent } from '../../../plugins/threeD/threeDRecords';
import type { PluginWorkspaceProps } from '../../../plugins/workspaces/projectPluginContext';
import type { GenerationContext } from '../../../projects/model/generationContext';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { ProjectDataRevisionStore } from '../../../projects/model/revisionStores';
import { ModelCopies } from '../model/modelCopies';
import {
  animationResultUrl,
  downloadAssetState,
  entryOutputOfFormat,
  isExportFormatAllowed,
  isRiggedContent,
  latestModelOf,
  modelsOf,
  RIG_TYPE_LABELS,
  THREE_D_EXPORT_FORMATS,
  type Topology,
} from '../model/modelRules';
import { StageSourceCache } from '../model/StageSourceCache';
import { type ServerResults, ThreeDHistoryRepository } from '../model/threeDHistory';
import { useThreeDOperationRunner } from './useThreeDOperationRunner';
import { useViewerSource } from './useViewerSource';

const GENERATE_FIRST = 'Generate a model first — post-processing runs on the latest result.';
const RIGGED = {
  remesh: '리깅된 모델은 리메시할 수 없어요.',
  texture: '리깅된 모델은 텍스처를 생성할 수 없어요.',
  rig: '이미 리깅된 모델이에요.',
};
const NOT_LINKED = '서버 히스토리와 연결되지 않은 모델이에요. 생성 후 잠시 기다리거나 히스토리에서 다시 선택해주세요.';
const RIG_FIRST = 'Auto Rig를 먼저 실행해주세요.';
const CHOOSE_RIGGED = '서버 히스토리에서 Auto Rig 결과를 선택해주세요.';
const WRONG_FORMAT = '리깅·애니메이션은 이 포맷으로 변환할 수 없어요.';
const NOT_VIEWABLE =
  'Could not load the model in the viewport — the file may still be processing, or the network/CORS blocked it.';

type Content = ThreeDHistoryContent | null;

/** The server's message of the model: the one that was chosen, else whichever has its file. */
function findSourceMessage(results: ServerResults, activeId: number | null, url: string | null): number | null {
  if (activeId !== null && activeId > 0 && results.has(activeId)) return activeId;
  if (url) {
    for (const [id, { resultUrl, content }] of results) if (resultUrl === url || content.result === url) return id;
  }
  return activeId !== null && activeId > 0 ? activeId : null;
}

/** Where its converted files are known: of the animation that was chosen, else of the model. */
const downloadSourceOf = (content: Content, animationId: string | null): Content =>
  content && animationId !== null ? animationAsModel(content, animationId) : content;

export function useThreeDOps({ channel, plugin }: PluginWorkspaceProps) {
  const { threeDGeneration: generation, mediaHistory, scopedFs, artifacts } = useServices();
  const { projectId, pluginType, category, legacyWorkChannelId } = channel;
  const context = useMemo<GenerationContext>(
    () => ({
      projectId,
      pluginType,
      category,
      pluginName: plugin.displayName,
      ...(legacyWorkChannelId && { legacyWorkChannelId }),
    }),
    [projectId, pluginType, category, legacyWorkChannelId, plugin.displayName],
  );
  const creditCost = plugin.manifest.creditCost?.base ?? 0;
  const [openedAt] = useState(() => performance.now());
  const historyRepository = useMemo(
    () => new ThreeDHistoryRepository({ context, generation, mediaHistory, artifacts, scopedFs, since: openedAt }),
    [context, generation, mediaHistory, artifacts, scopedFs, openedAt],
  );

  const runner = useThreeDOperationRunner(context, historyRepository);
  const { entries, serverResults } = runner;
  /** null shows the newest model, and the model itself. */
  const [viewed, setViewed] = useState<{ messageId: number | null; animationId: string | null }>({
    messageId: null,
    animationId: null,
  });
  /** Runs a job that makes a new model, and shows that. */
  const make = async (...[job]: Parameters<typeof runner.run>): Promise<void> => {
    const result = await runner.run(job);
    if (result) setViewed({ messageId: null, animationId: null });
  };

  const bindings = useHistoryBindingsRevision(projectId, pluginType);
  const dataRevision = ProjectDataRevisionStore((state) => state.revision);
  // biome-ignore lint/correctness/useExhaustiveDependencies: read again after every change.
  useEffect(() => {
    void runner.readHistory();
  }, [historyRepository, bindings, dataRevision]);
  useHistoryReload(() => void runner.readHistory());

  const latest = useMemo(() => latestModelOf(entries), [entries]);
  const selectedAnimationId = viewed.animationId;
  const activeMessageId = viewed.messageId ?? latest?.messageId ?? null;
  const shownEntry = entries.find(
    ({ id }) => id === (viewed.messageId === null ? latest?.entryId : `msg_3d_${viewed.messageId}`),
  );
  const activeResult = activeMessageId === null ? undefined : serverResults.get(activeMessageId);
  const ownContent: Content = activeResult?.content ?? null;
  const sourceMessageId = findSourceMessage(serverResults, activeMessageId, ownContent?.result || latest?.url || null);
  /** Decides what may be done with the model. */
  const gateContent: Content =
    ownContent ??
    [...serverResults.values()].find(
      ({ resultUrl, content }) => latest && [resultUrl, content.result].includes(latest.url),
    )?.content ??
    null;
  const isRigged = isRiggedContent(gateContent);
  const modelInputUrl = ownContent?.result || latest?.url || null;
  const hasModel = latest !== null && modelInputUrl !== null;
  const animationSourceMessageId = isRigged ? sourceMessageId : null;
  const animationContent: Content = isRigged
    ? (serverResults.get(animationSourceMessageId ?? -1)?.content ?? ownContent)
    : null;
  const activeContent = animationContent ?? ownContent;

  const viewerUrl =
    animationResultUrl(activeContent, selectedAnimationId) ??
    (viewed.messageId === null ? latest?.url : undefined) ??
    activeResult?.resultUrl ??
    latest?.url ??
    null;
  const namedOutput = entries.flatMap(modelsOf).find(({ url }) => url === viewerUrl);
  const animationName = selectedAnimationId && `${selectedAnimationId.replace(/[^\w.-]+/g, '_')}.glb`;
  const copies = useMemo(() => new ModelCopies(scopedFs), [scopedFs]);
  const cache = useMemo(() => new StageSourceCache(scopedFs, copies), [scopedFs, copies]);
  useEffect(() => {
    void copies.makeRoom();
    return () => cache.dispose();
  }, [cache, copies]);
  const { viewerSrc, renewViewer } = useViewerSource(
    cache,
    viewerUrl,
    namedOutput ?? { name: animationName || undefined },
  );
  const [viewerFailure, setViewerFailure] = useState<string | null>(null);
  const discardSource = (src: string) =>
    void cache.discard(src).catch((error: unknown) => console.warn('Could not remove a broken model file.', error));

  const canRemesh = hasModel && !isRigged;
  const canAutoRig = canRemesh && sourceMessageId !== null;
  const canAnimate = hasModel && isRigged && sourceMessageId !== null;
  const reason = (allowed: boolean, why: string) => (allowed ? null : hasModel ? why : GENERATE_FIRST);
  const autoRigDisabledReason = reason(canAutoRig, isRigged ? RIGGED.rig : NOT_LINKED);
  const animateDisabledReason = reason(canAnimate, isRigged ? CHOOSE_RIGGED : RIG_FIRST);

  const downloadSource = downloadSourceOf(activeContent, selectedAnimationId);
  const fileOf = (format: string): string | null =>
    (downloadSource
      ? resolveResultUrlForFormat(downloadSource, format)
      : !activeContent && entryOutputOfFormat(shownEntry, format)?.url) || null;
  /** Files that were just converted; the history may not list them yet, and nobody pays for them twice. */
  const [converted, setConverted] = useState<ReadonlyMap<string, string>>(new Map());
  const conversionKey = (format: string) => JSON.stringify([sourceMessageId, selectedAnimationId, format]);
  const readyUrl = (format: string) => fileOf(format) ?? converted.get(conversionKey(format)) ?? null;
  /** Also those that were begun before this screen was opened. */
  const isConverting = (format: string) =>
    downloadSource !== null && ['pending', 'running'].includes(conversionStatus(downloadSource, format) ?? '');

  const model = { context, creditCost };
  /** Without its ending. */
  const shownName = modelsOf(shownEntry)[0]?.name.replace(/\.[^.]+$/, '');
  return {
    entries,
    serverResults,
    latest,
    activeMessageId,
    activeContent,
    sourceMessageId,
    animationSourceMessageId,
    shownName,
    selectedAnimationId,
    viewerUrl,
    viewerSrc,
    busy: runner.busy,
    statusText: runner.statusText,
    statusFailed: runner.statusFailed,
    lacksCredits: runner.lacksCredits,
    historyError: runner.historyError,
    historyFetching: runner.historyFetching,
    retryHistory: runner.retryHistory,
    forgetHistoryEntries: (ids: readonly string[]) => {
      runner.forgetHistoryEntries(ids);
      setViewed(({ messageId }) => ({
        messageId: ids.includes(`msg_3d_${messageId}`) ? null : messageId,
        animationId: null,
      }));
    },
    viewerError: viewerFailure !== null && viewerFailure === viewerUrl ? NOT_VIEWABLE : null,
    reportViewerError: (failedSrc: string) => {
      console.error('Viewport could not load the model.', failedSrc);
      discardSource(failedSrc);
      if (failedSrc === viewerSrc) setViewerFailure(viewerUrl);
    },
    retryViewer: () => {
      setViewerFailure(null);
      renewViewer();
    },
    resolveViewerSource: (output: MediaHistoryOutput) =>
      cache.resolve(output).catch((error: unknown) => {
        console.warn('Could not materialize a Stage model source.', error);
        return null;
      }),
    releaseViewerSource: (outputId: string) => cache.release(outputId),
    discardViewerSource: discardSource,
    viewMessage: (messageId: number | null) => {
      setViewed({ messageId, animationId: null });
      renewViewer();
    },
    selectAnimation: (animationId: string | null) => {
      setViewed((now) => ({ ...now, animationId }));
      renewViewer();
    },
    readyFormats: THREE_D_EXPORT_FORMATS.filter((format) => hasModel && readyUrl(format) !== null),
    convertingFormats: THREE_D_EXPORT_FORMATS.filter((format) => readyUrl(format) === null && isConverting(format)),
    canRemesh,
    canTexture: canRemesh,
    canAutoRig,
    canAnimate,
    canDownload: hasModel,
    remeshDisabledReason: reason(canRemesh, RIGGED.remesh),
    textureDisabledReason: reason(canRemesh, RIGGED.texture),
    autoRigDisabledReason,
    animateDisabledReason,
    downloadDisabledReason: reason(hasModel, GENERATE_FIRST),

    generate: ({ imageFile: image, topology }: { imageFile: File; topology: Topology }): Promise<void> =>
      make({
        text: 'Generating 3D model…',
        request: (onAccepted) =>
          generation.generate({ ...model, onAccepted, viewMode: 'single', topology, images: { image } }),
      }),
    remesh: async ({ topology, faceLimit }: { topology: Topology; faceLimit: number }): Promise<void> => {
      if (!canRemesh || !modelInputUrl) return;
      await make({
        text: 'Remeshing model…',
        request: (onAccepted) => generation.remesh({ ...model, onAccepted, input: modelInputUrl, topology, faceLimit }),
      });
    },
    texture: async ({ imageFile: image, pbr }: { imageFile: File; pbr: boolean }): Promise<void> => {
      if (!canRemesh || !modelInputUrl) return;
      const request = { ...model, input: modelInputUrl, referenceType: 'single', images: { image }, pbr };
      await make({
        text: 'Generating texture…',
        request: (onAccepted) => generation.texture({ ...request, onAccepted }),
      });
    },
    autoRig: async ({ versionKey, rigType }: { versionKey: string; rigType: string }): Promise<void> => {
      if (!canAutoRig || sourceMessageId === null) {
        runner.refuse(autoRigDisabledReason ?? NOT_LINKED);
        return;
      }
      const result = await runner.run({
        text: `Auto Rig (${rigType}) · msg ${sourceMessageId}…`,
        request: (onAccepted) => generation.autoRig({ ...model, onAccepted, sourceMessageId, versionKey, rigType }),
      });
      if (result?.workChannelMessageId) setViewed({ messageId: result.workChannelMessageId, animationId: null });
    },
    /** null when it was refused or has failed. */
    animationRetarget: async (animationIdentifier: string) => {
      if (!canAnimate || animationSourceMessageId === null) {
        runner.refuse(animateDisabledReason ?? CHOOSE_RIGGED);
        return null;
      }
      return runner.run({
        text: `Animation Retarget (${animationIdentifier})…`,
        request: () =>
          generation.animationRetarget({ context, sourceMessageId: animationSourceMessageId, animationIdentifier }),
      });
    },
    /** Where the shown model can be had in a format. It is converted, and paid for, only where that wasn't done before. */
    resolveDownloadUrl: async (format: string): Promise<string | null> => {
      if (sourceMessageId === null) return null;
      const known = readyUrl(format);
      if (known) return known;
      if (!isExportFormatAllowed(downloadAssetState(activeContent, selectedAnimationId), format)) {
        runner.refuse(WRONG_FORMAT);
        return null;
      }
      const key = conversionKey(format);
      const animation = selectedAnimationId === null ? {} : { animationIdentifier: selectedAnimationId };
      const result = await runner.run({
        text: `Converting to .${format}…`,
        request: () => generation.convert({ context, sourceMessageId, ...animation, format, name: shownName }),
      });
      const url = result?.resultUrl ?? null;
      if (url) setConverted((before) => new Map(before).set(key, url));
      return url;
    },
    isSaved: (url: string, fileName: string) => historyRepository.isSaved(url, fileName),
    /** Each type once, as the first active catalogue has it. */
    listRigTypeOptions: async () => {
      const options = new Map<string, { type: string; versionKey: string; displayName: string }>();
      for (const { status, versionKey, rigTypes } of await generation.listRigCatalogs()) {
        if (status !== 'active') continue;
        for (const { type, enabled } of rigTypes) {
          const displayName = RIG_TYPE_LABELS[type] ?? type;
          if (enabled && !options.has(type)) options.set(type, { type, versionKey, displayName });
        }
      }
      return [...options.values()];
    },
    listAnimationPresets: (messageId: number) => generation.listAnimationPresets(messageId),
  };
}

export type ThreeDOps = ReturnType<typeof useThreeDOps>;
