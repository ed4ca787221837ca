import { useEffect, useMemo } from 'react';
import { useServices } from '../../../core/services';
import { ModelCopies } from '../model/modelCopies';
import { StageSourceCache } from '../model/StageSourceCache';

/** Hands the models of one screen to the 3D view. */
export function useModelSources(): StageSourceCache {
  const { scopedFs } = useServices();
  const copies = useMemo(() => new ModelCopies(scopedFs), [scopedFs]);
  const sources = useMemo(() => new StageSourceCache(scopedFs, copies), [scopedFs, copies]);
  useEffect(() => {
    void copies.makeRoom();
    return () => sources.dispose();
  }, [sources, copies]);
  return sources;
}
