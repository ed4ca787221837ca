import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { useServices } from '../../../core/services';
import { savedPath } from '../../../plugins/generation/keepResult';
import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { StageSourceCache } from '../model/StageSourceCache';

/** Object URLs are revoked after this delay: the 3D view may still be reading them. */
const RELEASE_AFTER_MS = 10_000;

type ViewedFile = Pick<MediaHistoryOutput, 'url' | 'name' | 'localPath'>;

/** Hands the models of one screen to the 3D view. */
export function useModelSources(): StageSourceCache {
  const { scopedFs } = useServices();
  const sources = useMemo(() => new StageSourceCache(scopedFs), [scopedFs]);
  useEffect(() => () => sources.dispose(), [sources]);
  return sources;
}

/** A model as the 3D view can read it. Each change of the view takes the old one away first. */
export function useModelViewer(sources: StageSourceCache, file: ViewedFile | null) {
  const [src, setSrc] = useState<string | null>(null);
  /** Of the model that the 3D view could not show this time. */
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const held = useRef<string | null>(null);
  const { url = null, name } = file ?? {};
  /** A ref: when the model that is shown has just been saved, it must not be loaded again from there. */
  const latest = useRef(file);
  latest.current = file;

  const letGo = useCallback((atOnce = false) => {
    const objectUrl = held.current;
    held.current = null;
    if (!objectUrl) return;
    if (atOnce) URL.revokeObjectURL(objectUrl);
    else setTimeout(() => URL.revokeObjectURL(objectUrl), RELEASE_AFTER_MS);
  }, []);

  useEffect(() => {
    letGo();
    setSrc(null);
    setFailedUrl(null);
    if (!url) return;
    let isCurrent = true;
    const show = async () => {
      // The view has to see the old one go, or it would keep it for the new one.
      await new Promise((resolve) => setTimeout(resolve));
      const localPath = await savedPath({ url, localPath: latest.current?.localPath });
      if (!isCurrent) return;
      const { src, objectUrl } = await sources.materialize(url, { name, localPath }).catch((error: unknown) => {
        console.warn('Could not stage the model locally; falling back to the direct URL (may hit CORS).', error);
        return { src: url, objectUrl: null };
      });
      if (isCurrent) {
        held.current = objectUrl;
        setSrc(src);
      } else if (objectUrl) URL.revokeObjectURL(objectUrl);
    };
    void show();
    return () => {
      isCurrent = false;
    };
  }, [sources, url, name, letGo]);
  useEffect(() => () => letGo(true), [letGo]);

  return {
    src,
    hasFailed: url !== null && failedUrl === url,
    reportFailure: (failedSrc: string) => {
      console.error('Viewport could not load the model.', failedSrc);
      void sources.discard(failedSrc);
      if (failedSrc === src) setFailedUrl(url);
    },
  };
}
