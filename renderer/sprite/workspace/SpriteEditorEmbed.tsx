import { type ComponentType, useEffect, useState } from 'react';
import { UiText } from '../../text';
import { importAnimationBytes, importAnimationFile } from '../codec/importAnimation';
import { SpriteEditorShell } from '../shell/SpriteEditorShell';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { abandonLoads, beginLoad } from '../state/loads';
import { resetSpriteEditor, SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';

export interface SpriteEmbedSource {
  kind: 'bytes';
  bytes: Uint8Array<ArrayBuffer>;
  name: string;
}

interface SpriteEditorEmbedProps {
  source?: SpriteEmbedSource;
  blankSize?: { width: number; height: number };
  downloadSink?: (file: Blob, fileName: string) => unknown;
  historyPanel?: ComponentType;
}

const DEFAULTS = { ...SpriteEditorHostOptions };

/** The editor inside a project. What it is given counts when it mounts: another animation needs another one of these. */
export function SpriteEditorEmbed(props: SpriteEditorEmbedProps) {
  const [{ source, blankSize, downloadSink, historyPanel }] = useState(props);
  const [state, setState] = useState<'loading' | 'ready'>('loading');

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
    const load = beginLoad();
    const open = async () => {
      if (source) {
        const loaded = await importAnimationBytes(source.bytes, source.name, load.isCurrent);
        if (!load.isCurrent()) return;
        showLoadedProject(loaded.project, loaded.bitmaps);
        requestFit();
      } else if (blankSize) {
        newBlankProject(blankSize.width, blankSize.height);
        requestFit();
      }
    };
    let mounted = true;
    open()
      .catch((error: unknown) => {
        // Over the usable editor, not in its place.
        if (load.isCurrent())
          setStatus(`Import failed: ${(error instanceof Error && error.message) || 'unknown error'}`);
      })
      .finally(() => mounted && setState('ready'));
    return () => {
      mounted = false;
      abandonLoads();
      Object.assign(SpriteEditorHostOptions, DEFAULTS);
      // Hundreds of bitmaps would stay in the memory.
      resetSpriteEditor();
    };
  }, [source, blankSize, downloadSink, historyPanel]);

  if (state === 'ready') return <SpriteEditorShell />;
  return (
    <p role="status" className="m-auto p-6 text-muted">
      <UiText source="Loading animation…" />
    </p>
  );
}
