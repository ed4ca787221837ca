import { useEffect, useRef, useState } from 'react';
import { useUiText } from '../../text';
import { ChoiceBar, FilledSlider } from '../../ui';
import { advancePlayhead } from '../commands/playback';
import { CheckField } from '../controls/CheckField';
import { PanelSection } from '../controls/PanelSection';
import { BACKGROUNDS } from '../document/backgrounds';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteProject } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';

type Background = 'checker' | 'dark' | 'light' | 'custom';

interface PreviewSettings {
  scale: 1 | 2 | 4;
  speed: number;
  background: Background;
  customColor: string;
  groundLine: boolean;
}

/** The Preview tab: the animation as a game plays it, whatever the editor does meanwhile. */
export function SpritePreviewPanel() {
  const text = useUiText();
  const project = SpriteEditorStore((state) => state.project);
  const [settings, setSettings] = useState<PreviewSettings>({
    scale: 2,
    speed: 1,
    background: 'checker',
    customColor: '#20262f',
    groundLine: false,
  });
  const surface = usePreviewLoop(settings);
  if (!project) return <PanelSection>{text('Load a sprite to preview it.')}</PanelSection>;
  const change = (part: Partial<PreviewSettings>) => setSettings({ ...settings, ...part });
  return (
    <PanelSection>
      <div className="grid max-h-80 justify-center-safe overflow-auto">
        <div
          className="relative"
          style={{
            // Scaled by CSS: a canvas of this size could take hundreds of megabytes.
            width: project.canvasWidth * settings.scale,
            height: project.canvasHeight * settings.scale,
          }}
        >
          <canvas
            ref={surface}
            width={project.canvasWidth}
            height={project.canvasHeight}
            className="size-full rounded-sm [image-rendering:pixelated]"
          />
          {settings.groundLine && <span aria-hidden className="absolute inset-x-0 bottom-0 h-px bg-warning/75" />}
        </div>
      </div>
      <div className="flex items-center justify-between gap-3">
        {text('Preview scale')}
        <ChoiceBar
          label={text('Preview scale')}
          options={([1, 2, 4] as const).map((value) => ({ value, label: `${value}×` }))}
          value={settings.scale}
          onChange={(scale) => change({ scale })}
        />
      </div>
      <FilledSlider
        label={text('Speed ·')}
        text={`${settings.speed}×`}
        value={settings.speed * 100}
        min={25}
        max={200}
        step={25}
        onChange={(value) => change({ speed: value / 100 })}
      />
      {text('Background')}
      <ChoiceBar
        label={text('Background')}
        options={(['checker', 'dark', 'light', 'custom'] as const).map((value) => ({ value, label: value }))}
        value={settings.background}
        onChange={(background) => change({ background })}
      />
      {settings.background === 'custom' && (
        <input
          type="color"
          aria-label={text('Background')}
          value={settings.customColor}
          className="h-8 w-full cursor-pointer rounded-lg border border-line bg-transparent p-0"
          onChange={({ target }) => change({ customColor: target.value })}
        />
      )}
      <CheckField
        label={text('Ground line')}
        checked={settings.groundLine}
        onChange={(groundLine) => change({ groundLine })}
      />
    </PanelSection>
  );
}

function usePreviewLoop(settings: PreviewSettings) {
  const surface = useRef<HTMLCanvasElement>(null);
  const project = SpriteEditorStore((state) => state.project);
  const epoch = SpriteEditorStore((state) => state.bitmapEpoch);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every edit begins the preview anew.
  useEffect(() => {
    const context = surface.current?.getContext('2d');
    if (!context || !project) return;
    let playhead = { index: 0, elapsed: 0 };
    let last: number | null = null;
    let drawn = -1;
    let request = 0;
    const play = (now: number) => {
      const passed = last === null ? 0 : (now - last) * settings.speed;
      last = now;
      playhead = advancePlayhead(playhead, passed, project.frames, true);
      if (playhead.index !== drawn) {
        drawn = playhead.index;
        drawPreview(context, project, playhead.index, settings);
      }
      request = requestAnimationFrame(play);
    };
    if (project.frames.length > 0) request = requestAnimationFrame(play);
    return () => cancelAnimationFrame(request);
  }, [project, epoch, settings]);
  return surface;
}

function drawPreview(
  context: CanvasRenderingContext2D,
  { frames, canvasWidth, canvasHeight }: SpriteProject,
  index: number,
  { background, customColor }: PreviewSettings,
): void {
  context.fillStyle = background === 'custom' ? customColor : BACKGROUNDS[background];
  context.fillRect(0, 0, canvasWidth, canvasHeight);
  if (background === 'checker') {
    const side = 8;
    context.fillStyle = '#2c313a';
    for (let row = 0; row * side < canvasHeight; row += 1) {
      for (let column = 1 - (row % 2); column * side < canvasWidth; column += 2) {
        context.fillRect(column * side, row * side, side, side);
      }
    }
  }
  const frame = frames[index];
  const bitmap = frame && FrameBitmapStore.get(frame.id);
  if (bitmap) {
    context.imageSmoothingEnabled = false;
    context.drawImage(bitmap, frame.offset.x, frame.offset.y, canvasWidth, canvasHeight);
  }
}
