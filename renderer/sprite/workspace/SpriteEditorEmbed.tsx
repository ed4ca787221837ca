import { type ComponentType, useEffect, useState } from 'react';
import { readOrAsk, type UnreadAnswer } from '../../core/unsavedCopy';
import { UiText } from '../../text';
import { failureText, UnreadWork } from '../../ui';
import { importAnimationFile } from '../codec/importAnimation';
import { openSprite } from '../shell/openSprite';
import { SpriteEditorShell } from '../shell/SpriteEditorShell';
import { type DownloadedFile, SpriteEditorHostOptions } from '../state/hostOptions';
import { abandonLoads } from '../state/loads';
import { resetSpriteEditor, SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';
import { loadEntrySprite } from './entrySprite';
import type { UnsavedSprite } from './unsavedSprite';

export interface SpriteEmbedSource {
  kind: 'bytes';
  bytes: Uint8Array<ArrayBuffer>;
  name: string;
}

interface SpriteEditorEmbedProps {
  source?: SpriteEmbedSource;
  blankSize?: { width: number; height: number };
  downloadSink?: (files: readonly DownloadedFile[]) => unknown;
  historyPanel?: ComponentType;
  /** Where the copy of unsaved changes is. */
  unsaved?: UnsavedSprite;
}

const DEFAULTS = { ...SpriteEditorHostOptions };

/** The copy of unsaved work that the last run has left can't be read: people are asked. */
interface UnreadCopy {
  error: unknown;
  answer(answer: UnreadAnswer): void;
}

/** The editor inside a project. Its props are read only when it mounts: for another animation, give it a new key. */
export function SpriteEditorEmbed(props: SpriteEditorEmbedProps) {
  const [{ source, blankSize, downloadSink, historyPanel, unsaved }] = useState(props);
  const [state, setState] = useState<'loading' | 'ready' | UnreadCopy>('loading');

  useEffect(() => {
    Object.assign(SpriteEditorHostOptions, {
      autosave: false,
      embedded: true,
      downloadSink: downloadSink ?? null,
      importFile: importAnimationFile,
      historyPanel: historyPanel ?? null,
    });
    resetSpriteEditor();
    const { newBlankProject, requestFit, setStatus } = SpriteEditorStore.getState();
    let mounted = true;
    let closeCopy = () => {};
    const ask = async (error: unknown) => {
      const answer = await new Promise<UnreadAnswer>((resolve) => {
        if (mounted) setState({ error, answer: resolve });
      });
      setState('loading');
      return answer;
    };
    const restore = async () => {
      const left = unsaved && (await readOrAsk(unsaved, ask));
      if (!left || !mounted) return;
      showLoadedProject(left.project, left.bitmaps);
      const draft = left.isWhole ? 'local draft' : 'incomplete local draft';
      SpriteEditorStore.setState({ dirty: true, statusMessage: `Restored ${draft} "${left.project.name}".` });
      requestFit();
      // Shown before people are asked whether something else may replace it.
      setState('ready');
    };
    const open = async () => {
      await restore();
      if (!mounted) return;
      if (unsaved) closeCopy = unsaved.follow();
      if (source) {
        await openSprite((isStillCurrent) => loadEntrySprite(source, isStillCurrent));
      } else if (blankSize && !SpriteEditorStore.getState().project) {
        newBlankProject(blankSize.width, blankSize.height);
        requestFit();
      }
    };
    open()
      // Over the usable editor, not in its place.
      .catch((error: unknown) => mounted && setStatus(`Import failed: ${failureText(error)}`))
      .finally(() => mounted && setState('ready'));
    return () => {
      mounted = false;
      closeCopy();
      abandonLoads();
      Object.assign(SpriteEditorHostOptions, DEFAULTS);
      // Hundreds of bitmaps would stay in the memory.
      resetSpriteEditor();
    };
  }, [source, blankSize, downloadSink, historyPanel, unsaved]);

  if (state === 'ready') return <SpriteEditorShell />;
  if (state !== 'loading') return <UnreadWork error={state.error} onAnswer={state.answer} />;
  return (
    <p role="status" className="m-auto p-6 text-muted">
      <UiText source="Loading animation…" />
    </p>
  );
}
