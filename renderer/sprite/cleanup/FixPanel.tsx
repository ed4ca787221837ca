import { Pipette } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useUiText } from '../../text';
import { Button, ChoiceBar, FilledSlider, failureText } from '../../ui';
import { CheckField } from '../controls/CheckField';
import { NumberField, wholeNumber } from '../controls/NumberField';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import { readPixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { askWorker } from '../workers/pixelWorkers';
import { applyCleanupToFrames, cleanupScopeIndices } from './applyCleanup';
import { CurveEditor } from './CurveEditor';
import { clearCleanupPreview, refreshCleanupPreview, startColorKeyPick } from './cleanupPreview';
import { isLarge } from './runCleanupPipeline';
import { detectUpscaleGrid, type UpscaleGrid } from './upscaleGrid';

const QUIET_MS = 120;
const percent = (share: number) => Math.round(share * 100);

/** The Fix tab: three stages that repair generated or resized art, each with a curve of its own. */
export function FixPanel() {
  const text = useUiText();
  const hasProject = SpriteEditorStore(({ project }) => project !== null);
  useLivePreview();
  if (!hasProject) return <PanelSection>{text('Load a sprite to clean up its pixels.')}</PanelSection>;
  return (
    <>
      <DeAliasSection />
      <ColorKeySection />
      <AlphaFixSection />
      <ApplySection />
    </>
  );
}

function useLivePreview(): void {
  const cleanup = SpriteEditorStore((state) => state.cleanup);
  const currentIndex = SpriteEditorStore((state) => state.currentIndex);
  const area = SpriteEditorStore((state) => state.selection.rect);
  const epoch = SpriteEditorStore((state) => state.bitmapEpoch);
  const playing = SpriteEditorStore((state) => state.playback.playing);
  // biome-ignore lint/correctness/useExhaustiveDependencies: it reads them from the store when things are quiet.
  useEffect(() => {
    const timer = setTimeout(refreshCleanupPreview, QUIET_MS);
    return () => clearTimeout(timer);
  }, [cleanup, currentIndex, area, epoch, playing]);
  useEffect(() => clearCleanupPreview, []);
}

interface SettingSliderProps {
  source: string;
  value: number;
  unit?: string;
  min?: number;
  max?: number;
  onChange(value: number): void;
}

function SettingSlider({ source, value, unit = '', min = 0, max = 100, onChange }: SettingSliderProps) {
  const text = useUiText();
  return (
    <FilledSlider label={text(source)} text={`${value}${unit}`} value={value} min={min} max={max} onChange={onChange} />
  );
}

function DeAliasSection() {
  const text = useUiText();
  const settings = SpriteEditorStore((state) => state.cleanup.deAlias);
  const { setDeAlias } = SpriteEditorStore.getState();
  return (
    <PanelSection title={text('De-alias')}>
      <CheckField
        label={text('Re-staircase blurred edges')}
        checked={settings.enabled}
        onChange={(enabled) => setDeAlias({ enabled })}
      />
      <ChoiceBar
        label={text('De-alias')}
        options={[
          { value: 'grid', label: 'Grid snap' },
          { value: 'neighbor', label: 'Neighbor snap' },
        ]}
        value={settings.mode}
        onChange={(mode) => setDeAlias({ mode })}
      />
      {settings.mode === 'grid' ? (
        <>
          <NumberField
            label={text('Block size')}
            value={settings.gridScale}
            min={0}
            max={16}
            onType={(typed) => setDeAlias({ gridScale: Math.max(0, Math.min(16, wholeNumber(typed, 0))) })}
          />
          <div className="flex items-center justify-between gap-3">
            {text('Representative')}
            <ChoiceBar
              label={text('Representative')}
              options={[
                { value: 'mode', label: 'Common' },
                { value: 'median', label: 'Median' },
              ]}
              value={settings.sampling}
              onChange={(sampling) => setDeAlias({ sampling })}
            />
          </div>
          <GridHint enabled={settings.enabled} />
        </>
      ) : (
        <>
          <SettingSlider
            source="Edge contrast ·"
            value={settings.edgeContrast}
            min={4}
            max={160}
            onChange={(edgeContrast) => setDeAlias({ edgeContrast })}
          />
          <PanelHint>
            {text(
              'How much color difference counts as an edge. Each pixel snaps to whichever side of its local edge it already leans toward; neighborhoods flatter than this are left alone, so raise it to protect intentional shading.',
            )}
          </PanelHint>
        </>
      )}
      <SettingSlider
        source="Intensity ·"
        value={percent(settings.intensity)}
        unit="%"
        onChange={(value) => setDeAlias({ intensity: value / 100 })}
      />
      <CurveEditor
        label={text('De-alias')}
        curve={settings.curve}
        xLabel="distance from representative color"
        yLabel="snap amount"
        onChange={(curve) => setDeAlias({ curve })}
      />
      <PanelHint>{text('Edge alpha is handled by Alpha fix below.')}</PanelHint>
    </PanelSection>
  );
}

function GridHint({ enabled }: { enabled: boolean }) {
  const text = useUiText();
  const grid = useDetectedGrid(enabled);
  let found = '';
  if (grid && grid.scale > 1) {
    found = `Detected ${grid.scale}x upscale (phase ${grid.phaseX}, ${grid.phaseY}).`;
  } else if (grid) {
    found = 'No upscale grid found — use Neighbor snap for natively rendered art.';
  }
  return (
    <PanelHint>
      {text('0 = auto-detect.')} {found}
    </PanelHint>
  );
}

/** The grid of the current frame, detected again after changes (debounced). */
function useDetectedGrid(enabled: boolean): UpscaleGrid | null {
  const frameId = SpriteEditorStore(({ project, currentIndex }) => project?.frames[currentIndex]?.id);
  const epoch = SpriteEditorStore((state) => state.bitmapEpoch);
  const [found, setFound] = useState<UpscaleGrid | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: painting changes what is found.
  useEffect(() => {
    const bitmap = enabled && frameId !== undefined ? FrameBitmapStore.get(frameId) : undefined;
    if (!bitmap) {
      setFound(null);
      return;
    }
    let shown = true;
    const show = (grid: UpscaleGrid) => {
      if (shown) setFound(grid);
    };
    const timer = setTimeout(() => {
      if (!isLarge(bitmap)) {
        show(detectUpscaleGrid(readPixels(bitmap)));
        return;
      }
      askWorker({ kind: 'detect', bitmap: () => bitmap }).then(show, () => {});
    }, QUIET_MS);
    return () => {
      shown = false;
      clearTimeout(timer);
    };
  }, [enabled, frameId, epoch]);
  return found;
}

interface SwatchProps {
  label: string;
  color: string;
  disabled?: boolean;
  onChange(color: string): void;
}

function Swatch({ label, color, disabled, onChange }: SwatchProps) {
  return (
    <input
      type="color"
      aria-label={label}
      title={label}
      value={color}
      disabled={disabled}
      className="size-8 flex-none cursor-pointer rounded-lg border border-line-strong bg-transparent p-0 disabled:opacity-45"
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

function ColorKeySection() {
  const text = useUiText();
  const settings = SpriteEditorStore((state) => state.cleanup.colorKey);
  const { setColorKey } = SpriteEditorStore.getState();
  return (
    <PanelSection title={text('Background key')}>
      <CheckField
        label={text('Remove a color range')}
        checked={settings.enabled}
        onChange={(enabled) => setColorKey({ enabled })}
      />
      <div className="flex gap-2">
        <Swatch label={text('Keyed color')} color={settings.color} onChange={(color) => setColorKey({ color })} />
        <Button
          size="sm"
          className="flex-1"
          variant={settings.picking ? 'primary' : 'subtle'}
          onClick={startColorKeyPick}
        >
          <Pipette aria-hidden className="size-4" />
          {settings.picking ? 'Click the canvas…' : 'Pick from canvas (I)'}
        </Button>
      </div>
      <SettingSlider
        source="Hue range · ±"
        value={settings.hueRange}
        unit="°"
        max={180}
        onChange={(hueRange) => setColorKey({ hueRange })}
      />
      <SettingSlider
        source="Saturation range · ±"
        value={percent(settings.satRange)}
        unit="%"
        onChange={(value) => setColorKey({ satRange: value / 100 })}
      />
      <SettingSlider
        source="Value range · ±"
        value={percent(settings.valRange)}
        unit="%"
        onChange={(value) => setColorKey({ valRange: value / 100 })}
      />
      <CheckField
        label={text('Contiguous only (flood fill from the picked pixel)')}
        checked={settings.contiguous}
        onChange={(contiguous) => setColorKey({ contiguous })}
      />
      <SettingSlider
        source="Intensity ·"
        value={percent(settings.intensity)}
        unit="%"
        onChange={(value) => setColorKey({ intensity: value / 100 })}
      />
      <CurveEditor
        label={text('Background key')}
        curve={settings.curve}
        xLabel="match with the keyed color"
        yLabel="alpha removed"
        onChange={(curve) => setColorKey({ curve })}
      />
      {settings.contiguous && !settings.seed && (
        <PanelHint>{text('Pick a pixel first — contiguous mode needs a seed.')}</PanelHint>
      )}
    </PanelSection>
  );
}

function AlphaFixSection() {
  const text = useUiText();
  const settings = SpriteEditorStore((state) => state.cleanup.alphaFix);
  const { setAlphaFix } = SpriteEditorStore.getState();
  return (
    <PanelSection title={text('Alpha fix')}>
      <CheckField
        label={text('Harden the semi-transparent fringe')}
        checked={settings.enabled}
        onChange={(enabled) => setAlphaFix({ enabled })}
      />
      <SettingSlider
        source="Erase below ·"
        value={percent(settings.cut)}
        unit={text('% alpha')}
        onChange={(value) => setAlphaFix({ cut: value / 100 })}
      />
      <SettingSlider
        source="Force opaque above ·"
        value={percent(settings.solid)}
        unit={text('% alpha')}
        onChange={(value) => setAlphaFix({ solid: value / 100 })}
      />
      <CheckField
        label={text('Recolor surviving fringe pixels')}
        checked={settings.forceColor}
        onChange={(forceColor) => setAlphaFix({ forceColor })}
      />
      {settings.forceColor && (
        <div className="flex gap-2">
          <ChoiceBar
            label={text('Outline color')}
            className="flex-1"
            options={[
              { value: 'neighbor', label: 'Nearest solid' },
              { value: 'fixed', label: 'Fixed color' },
            ]}
            value={settings.colorSource}
            onChange={(colorSource) => setAlphaFix({ colorSource })}
          />
          <Swatch
            label={text('Outline color')}
            color={settings.color}
            disabled={settings.colorSource !== 'fixed'}
            onChange={(color) => setAlphaFix({ color })}
          />
        </div>
      )}
      <SettingSlider
        source="Intensity ·"
        value={percent(settings.intensity)}
        unit="%"
        onChange={(value) => setAlphaFix({ intensity: value / 100 })}
      />
      <CurveEditor
        label={text('Alpha fix')}
        curve={settings.curve}
        xLabel="incoming alpha (between the two thresholds)"
        yLabel="outgoing alpha"
        onChange={(curve) => setAlphaFix({ curve })}
      />
      <PanelHint>
        {text(
          'Anti-aliased outlines carry the old background color at partial alpha. Erasing the faint half and forcing the rest opaque removes that halo instead of hiding it.',
        )}
      </PanelHint>
    </PanelSection>
  );
}

function ApplySection() {
  const text = useUiText();
  const { preview, scope } = SpriteEditorStore((state) => state.cleanup);
  const selected = SpriteEditorStore((state) => state.selectedIndices.length);
  const all = SpriteEditorStore((state) => state.project?.frames.length ?? 0);
  const area = SpriteEditorStore((state) => state.selection.rect);
  const [busy, setBusy] = useState(false);
  const { setCleanup, setStatus } = SpriteEditorStore.getState();
  const count = cleanupScopeIndices().length;

  const apply = async () => {
    setBusy(true);
    try {
      await applyCleanupToFrames();
    } catch (error) {
      setStatus(`Cleanup failed: ${failureText(error)}`);
    } finally {
      setBusy(false);
    }
  };

  return (
    <PanelSection title={text('Apply')}>
      <CheckField
        label={text('Live preview on canvas')}
        checked={preview}
        onChange={(checked) => setCleanup({ preview: checked })}
      />
      <ChoiceBar
        label={text('Apply')}
        options={[
          { value: 'current', label: 'Current' },
          { value: 'selected', label: `Selected (${selected})` },
          { value: 'all', label: `All (${all})` },
        ]}
        value={scope}
        onChange={(value) => setCleanup({ scope: value })}
      />
      <Button size="sm" busy={busy} onClick={() => void apply()}>
        {`${text('Apply to')} ${count} ${text(count === 1 ? 'frame' : 'frames')}`}
      </Button>
      <PanelHint>
        {text('One undo step covers the whole batch.')}{' '}
        {area
          ? `Limited to the marquee: ${area.w}×${area.h} at ${area.x}, ${area.y}.`
          : text('Select a region (M) to limit the cleanup to it.')}
      </PanelHint>
    </PanelSection>
  );
}
