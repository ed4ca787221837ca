import { useEffect, useMemo } from 'react';
import { useServices } from '../../../core/services';
import { StageSourceCache } from '../model/StageSourceCache';

/** Hands the models of one screen to the 3D view. */
export function useModelSources(): StageSourceCache {
  const { scopedFs } = useServices();
  const sources = useMemo(() => new StageSourceCache(scopedFs), [scopedFs]);
  useEffect(() => () => sources.dispose(), [sources]);
  return sources;
}
