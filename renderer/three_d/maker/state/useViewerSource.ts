import { useCallback, useEffect, useRef, useState } from 'react';
import type { ModelSource, StageSourceCache } from '../model/StageSourceCache';

/** The 3D view may still be reading it. */
const RELEASE_AFTER_MS = 10_000;

/** A model of the server as the 3D view can read it. Each change of the view takes the old one away first. */
export function useViewerSource(cache: StageSourceCache, url: string | null, model: ModelSource) {
  const [viewerSrc, setViewerSrc] = useState<string | null>(null);
  const [changes, setChanges] = useState(0);
  const held = useRef<string | null>(null);
  const { name } = model;
  /** Where a new model is saved meanwhile changes nothing of what is shown. */
  const latest = useRef(model);
  latest.current = model;

  const letGo = useCallback((atOnce = false) => {
    const objectUrl = held.current;
    held.current = null;
    if (!objectUrl) return;
    if (atOnce) URL.revokeObjectURL(objectUrl);
    else setTimeout(() => URL.revokeObjectURL(objectUrl), RELEASE_AFTER_MS);
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a choice of the same model shows it anew.
  useEffect(() => {
    letGo();
    setViewerSrc(null);
    if (!url) return;
    let isCurrent = true;
    const show = async () => {
      // The view has to see the old one go, or it would keep it for the new one.
      await new Promise((resolve) => setTimeout(resolve));
      if (!isCurrent) return;
      const { src, objectUrl } = await cache.materialize(url, latest.current).catch((error: unknown) => {
        console.warn('Could not stage the model locally; falling back to the direct URL (may hit CORS).', error);
        return { src: url, objectUrl: null };
      });
      if (isCurrent) {
        held.current = objectUrl;
        setViewerSrc(src);
      } else if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
    void show();
    return () => {
      isCurrent = false;
    };
  }, [cache, url, name, changes, letGo]);
  useEffect(() => () => letGo(true), [letGo]);

  return { viewerSrc, renewViewer: useCallback(() => setChanges((count) => count + 1), []) };
}
