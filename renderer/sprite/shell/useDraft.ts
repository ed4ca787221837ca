import { useEffect, useState } from 'react';
import { restoreDraft, saveDraft } from '../archive/draft';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { beginLoad } from '../state/loads';
import { isSameWork, SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';

const QUIET_MS = 1200;
const editor = () => SpriteEditorStore.getState();

/** Restores and autosaves the draft of the standalone editor. Returns whether the editor can be shown. */
export function useDraft(): boolean {
  // Read once: a host sets its options before the editor mounts.
  const [autosave] = useState(SpriteEditorHostOptions.autosave);
  const [ready, setReady] = useState(!autosave);

  useEffect(() => {
    if (!autosave) return;
    let mounted = true;
    const load = beginLoad();
    restoreDraft()
      .then((draft) => {
        if (!draft || !mounted || !load.isCurrent()) return;
        showLoadedProject(draft.project, draft.bitmaps);
        editor().requestFit();
        editor().setStatus(`Restored local draft "${draft.project.name}".`);
      })
      .catch((error: unknown) => console.warn('[quorvel] draft restore failed:', error))
      .finally(() => mounted && setReady(true));
    return () => {
      mounted = false;
    };
  }, [autosave]);

  useEffect(() => {
    if (!autosave) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const save = async () => {
      const before = editor();
      if (!before.project || !(await saveDraft(before.project))) return;
      if (isSameWork(editor(), before)) SpriteEditorStore.setState({ dirty: false });
    };
    const unsubscribe = SpriteEditorStore.subscribe((next, last) => {
      const changed =
        next.project !== last.project || next.bitmapEpoch !== last.bitmapEpoch || next.dirty !== last.dirty;
      if (!next.project || !next.dirty || !changed) return;
      clearTimeout(timer);
      timer = setTimeout(() => void save(), QUIET_MS);
    });
    return () => {
      unsubscribe();
      clearTimeout(timer);
    };
  }, [autosave]);

  return ready;
}
