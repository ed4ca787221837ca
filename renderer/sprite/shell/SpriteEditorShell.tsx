// The sprite editor as people see it: menus above, tools at the left, the stage, the panels at the right, the frames below.
import '../sprite.css';
import { type DragEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { useUiText } from '../../text';
import { ConfirmDialog, failureText } from '../../ui';
import { loadProjectFile } from '../archive/projectArchive';
import { importApngFile } from '../codec/importAnimation';
import { useEditorShortcuts } from '../commands/editorShortcuts';
import { usePlaybackLoop } from '../commands/playback';
import { CanvasStage } from '../stage/CanvasStage';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { SpriteRightPanel } from '../timeline/SpriteRightPanel';
import { SpriteTimeline } from '../timeline/SpriteTimeline';
import { EmptyStage } from './EmptyStage';
import { discardQuestion, openSprite } from './openSprite';
import { SpriteStatusBar } from './SpriteStatusBar';
import { SpriteToolRail } from './SpriteToolRail';
import { SpriteTopBar } from './SpriteTopBar';
import { useDraft } from './useDraft';

/** A button that was clicked doesn't take the keys: Enter goes on playing and committing, Space panning. */
function leaveKeysToTheStage({ detail, currentTarget }: MouseEvent): void {
  const { activeElement } = document;
  const isPlainButton = activeElement?.matches('button:not([aria-haspopup], [role="combobox"], [role="slider"])');
  if (detail > 0 && isPlainButton && currentTarget.contains(activeElement)) (activeElement as HTMLElement).blur();
}

export function SpriteEditorShell() {
  const text = useUiText();
  const shell = useRef<HTMLDivElement>(null);
  const ready = useDraft();
  const { overlay, ...drop } = useDropImport();
  usePlaybackLoop();
  useEditorShortcuts(shell);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: only mouse clicks count.
    <div ref={shell} className="editor" onClick={leaveKeysToTheStage} {...drop}>
      <SpriteTopBar />
      <div className="editor__middle">
        <SpriteToolRail />
        {ready ? (
          <CanvasStage empty={<EmptyStage />} />
        ) : (
          <p className="m-auto text-label text-muted">{text('Checking for a local draft…')}</p>
        )}
        <SpriteRightPanel />
      </div>
      <SpriteTimeline />
      <SpriteStatusBar />
      {overlay && <div className="sprite-drop">{text('Drop APNG to import')}</div>}
      <DiscardDialog />
    </div>
  );
}

function DiscardDialog() {
  const text = useUiText();
  const { question, answer } = discardQuestion();
  // Leaving the editor while the question is open counts as "no".
  useEffect(() => () => discardQuestion.getState().answer?.(false), []);
  return (
    <ConfirmDialog
      open={answer !== null}
      title={text(question)}
      message={text('The open sprite has changes that are not saved.')}
      confirmLabel={text('Discard changes')}
      tone="danger"
      onConfirm={() => answer?.(true)}
      onCancel={() => answer?.(false)}
    />
  );
}

function useDropImport() {
  const [overlay, setOverlay] = useState(false);
  useEffect(() => {
    const hide = () => setOverlay(false);
    window.addEventListener('dragend', hide);
    return () => window.removeEventListener('dragend', hide);
  }, []);
  return {
    overlay,
    onDragOver: (event: DragEvent) => {
      event.preventDefault();
      setOverlay(true);
    },
    onDragLeave: (event: DragEvent) => {
      const to = event.relatedTarget;
      if (!(to instanceof Node && event.currentTarget.contains(to))) setOverlay(false);
    },
    onDrop: (event: DragEvent) => {
      setOverlay(false);
      const file = event.dataTransfer.files[0];
      if (!file) return;
      event.preventDefault();
      void importDropped(file);
    },
  };
}

async function importDropped(file: File): Promise<void> {
  const { setStatus } = SpriteEditorStore.getState();
  if (!/\.(png|apng|gif|zip)$/i.test(file.name)) {
    setStatus('Drop a .png / .apng / .gif animation (or a .quorvel.zip project).');
    return;
  }
  try {
    await openSprite((isStillCurrent) =>
      /\.zip$/i.test(file.name)
        ? loadProjectFile(file)
        : (SpriteEditorHostOptions.importFile ?? importApngFile)(file, isStillCurrent),
    );
  } catch (error) {
    setStatus(`Import failed: ${failureText(error)}`);
  }
}
