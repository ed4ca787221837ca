import { useEffect, useMemo, useRef, useState } from 'react';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import type { StagedModel } from '../../viewport/viewportOptions';
import type { StageSourceCache } from '../model/StageSourceCache';

export interface StagedAsset extends StagedModel {
  sourceId: string;
  label: string;
  status: 'ready' | 'error';
  /** Which of the four places it took. */
  place: number;
}

const PLACES = [0, 1, 2, 3];

interface Stage {
  assets: readonly StagedAsset[];
  /** Outputs whose models are on their way. */
  adding: readonly string[];
  selectedId: string | null;
  notice: 'limit' | 'load' | null;
}
const EMPTY: Stage = { assets: [], adding: [], selectedId: null, notice: null };

/** Up to four models of the history side by side. */
export function useThreeDStaging(sources: StageSourceCache) {
  const [stage, setStage] = useState(EMPTY);
  const [fitRevision, setFitRevision] = useState(0);
  const latest = useRef(stage);
  /** Models that are on their way, with the places that they have taken. */
  const loading = useRef(new Map<string, { place: number }>());

  const actions = useMemo(() => {
    const change = (part: Partial<Stage>) => {
      latest.current = { ...latest.current, ...part };
      setStage(latest.current);
    };
    const update = (id: string, next: (asset: StagedAsset) => StagedAsset) =>
      change({ assets: latest.current.assets.map((asset) => (asset.id === id ? next(asset) : asset)) });
    const clear = () => {
      loading.current.clear();
      for (const { sourceId } of latest.current.assets) sources.release(sourceId);
      change(EMPTY);
    };
    return {
      add: async (output: MediaHistoryOutput): Promise<void> => {
        const { id, url, name } = output;
        if (!url || loading.current.has(id)) return;
        if (latest.current.assets.some(({ sourceId }) => sourceId === id)) {
          change({ selectedId: id });
          return;
        }
        const taken = [...latest.current.assets, ...loading.current.values()].map(({ place }) => place);
        const place = PLACES.find((free) => !taken.includes(free));
        if (place === undefined) {
          change({ notice: 'limit' });
          return;
        }
        const token = { place };
        loading.current.set(id, token);
        change({ adding: [...loading.current.keys()], notice: null });
        const viewerSource = await sources.resolve(output);
        if (loading.current.get(id) !== token) {
          if (viewerSource && !loading.current.has(id)) sources.release(id);
          return;
        }
        loading.current.delete(id);
        const adding = [...loading.current.keys()];
        if (!viewerSource) {
          change({ adding, notice: 'load' });
          return;
        }
        const transform = { position: [(place - 1.5) * 1.5, 0, 0], rotation: [0, 0, 0], scale: 1 } as const;
        const asset: StagedAsset = {
          id,
          sourceId: id,
          label: name,
          url: viewerSource,
          place,
          transform,
          visible: true,
          status: 'ready',
        };
        change({ assets: [...latest.current.assets, asset], adding, selectedId: id });
      },
      remove: (id: string) => {
        if (loading.current.delete(id)) change({ adding: [...loading.current.keys()] });
        const { assets, selectedId } = latest.current;
        if (!assets.some((asset) => asset.id === id)) return;
        sources.release(id);
        const rest = assets.filter((asset) => asset.id !== id);
        change({ assets: rest, selectedId: selectedId === id ? (rest[0]?.id ?? null) : selectedId });
      },
      clear,
      select: (selectedId: string) => change({ selectedId }),
      toggleVisible: (id: string) => update(id, (asset) => ({ ...asset, visible: !asset.visible })),
      updateTransform: (id: string, part: Partial<StagedAsset['transform']>) =>
        update(id, (asset) => ({ ...asset, transform: { ...asset.transform, ...part } })),
      markLoadError: (id: string) => {
        const failed = latest.current.assets.find((asset) => asset.id === id);
        if (failed) void sources.discard(failed.url);
        update(id, (asset) => ({ ...asset, status: 'error' }));
        change({ notice: 'load' });
      },
      fit: () => setFitRevision((revision) => revision + 1),
    };
  }, [sources]);
  useEffect(
    () => () => {
      loading.current.clear();
      for (const { sourceId } of latest.current.assets) sources.release(sourceId);
    },
    [sources],
  );
  return { ...stage, fitRevision, ...actions };
}

export type ThreeDStaging = ReturnType<typeof useThreeDStaging>;
