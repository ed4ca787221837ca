import { AlignCenterHorizontal, AlignEndHorizontal, Crosshair, Undo2 } from 'lucide-react';
import { useState } from 'react';
import { useTranslation, useUiText } from '../../text';
import { Button, ChoiceBar, FilledSlider, JoinedAction, JoinedList, shortcutText } from '../../ui';
import { toWhole } from '../commands/canvasTransforms';
import { propagateRegion } from '../commands/editingCommands';
import { keysOf } from '../commands/editorShortcuts';
import { CheckField } from '../controls/CheckField';
import { goesOnTyping } from '../controls/goesOnTyping';
import { AxisField, NumberField, TypedNumber, wholeNumber } from '../controls/NumberField';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import type { SpriteFrame, SpriteProject } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { autoAlignFrames, bakeOffsets, measureJitter } from './alignment';

/** The Frame tab: time, place and alignment of frames, and what the stage shows beside them. */
export function FramePanel() {
  const text = useUiText();
  const { t } = useTranslation();
  const project = SpriteEditorStore((state) => state.project);
  const frame = SpriteEditorStore((state) => state.project?.frames[state.currentIndex]);
  if (!project || !frame) return <PanelSection>{text('Load a sprite to edit frame settings.')}</PanelSection>;
  return (
    <>
      <TimingSection frame={frame} />
      <OffsetSection frame={frame} />
      <AlignSection />
      <JitterSection project={project} />
      <OnionSection />
      <CompareSection />
      <PanelSection title={text('Batch')}>
        <Button
          size="sm"
          variant="subtle"
          title={text('Copy the marquee region of the current frame into every selected frame at the same coordinates')}
          onClick={propagateRegion}
        >
          {text('Propagate region to selected frames')}
        </Button>
        <PanelHint>
          {t('spriteEditor.propagateHint', { region: keysOf('marquee'), add: shortcutText({ keys: 'Mod+click' }) })}
        </PanelHint>
      </PanelSection>
    </>
  );
}

const actions = () => SpriteEditorStore.getState();

function TimingSection({ frame }: { frame: SpriteFrame }) {
  const text = useUiText();
  const selected = SpriteEditorStore((state) => state.selectedIndices);
  return (
    <PanelSection
      title={text('Timing')}
      note={selected.length > 1 ? `· ${selected.length} ${text('frames')}` : undefined}
    >
      <NumberField
        label={text('Duration (ms)')}
        className="w-22"
        value={frame.durationMs}
        min={10}
        max={10_000}
        onType={(typed) => actions().setFrameDuration(selected, wholeNumber(typed, 100), goesOnTyping())}
      />
      <PanelHint>
        {text('Applies to every selected frame. ≈')} {(1000 / frame.durationMs).toFixed(1)}{' '}
        {text('fps at this duration.')}
      </PanelHint>
    </PanelSection>
  );
}

function OffsetSection({ frame }: { frame: SpriteFrame }) {
  const text = useUiText();
  const selected = SpriteEditorStore((state) => state.selectedIndices);
  const change = (axis: 'x' | 'y') => (typed: string) => {
    const value = toWhole(Number(typed) || 0);
    const move = (each: SpriteFrame) => ({ ...each, offset: { ...each.offset, [axis]: value } });
    actions().updateFrames(selected, move, 'Set offset', goesOnTyping());
  };
  return (
    <PanelSection title={text('Position offset')}>
      <div className="grid grid-cols-2 gap-2">
        <AxisField label="X" value={frame.offset.x} onType={change('x')} />
        <AxisField label="Y" value={frame.offset.y} onType={change('y')} />
      </div>
      <PanelHint>
        {text('Non-destructive; applied at preview and export. Arrow keys nudge 1px, Shift+arrows 10px.')}
      </PanelHint>
    </PanelSection>
  );
}

function AlignSection() {
  const text = useUiText();
  const [anchor, setAnchor] = useState({ x: 32, y: 32 });
  const resetOffsets = () =>
    actions().updateFrames(
      actions().selectedIndices,
      (frame) => ({ ...frame, offset: { x: 0, y: 0 } }),
      'Reset offsets',
    );
  const anchorField = (axis: 'x' | 'y', label: string) => (
    <TypedNumber
      aria-label={text(label)}
      title={text(label)}
      className="h-6 w-10 flex-none rounded-md px-1 text-center"
      value={anchor[axis]}
      onType={(typed) => setAnchor({ ...anchor, [axis]: Number(typed) || 0 })}
    />
  );
  return (
    <PanelSection title={text('Auto-align')}>
      <PanelHint>{text('Targets selected frames, or all frames when only one is selected.')}</PanelHint>
      <JoinedList label={text('Auto-align')}>
        <JoinedAction icon={<AlignCenterHorizontal aria-hidden />} onClick={() => autoAlignFrames('bbox-center')}>
          {text('Center content on canvas')}
        </JoinedAction>
        <JoinedAction icon={<AlignEndHorizontal aria-hidden />} onClick={() => autoAlignFrames('bottom-baseline')}>
          {text('Align to bottom baseline')}
        </JoinedAction>
        <JoinedAction
          icon={<Crosshair aria-hidden />}
          onClick={() => autoAlignFrames('anchor', anchor)}
          trailing={
            <>
              {anchorField('x', 'Anchor X')}
              {anchorField('y', 'Anchor Y')}
            </>
          }
        >
          {text('Align to anchor')}
        </JoinedAction>
        <JoinedAction icon={<Undo2 aria-hidden />} onClick={resetOffsets}>
          {text('Reset offsets')}
        </JoinedAction>
      </JoinedList>
      <Button size="sm" title={text('Write offsets into the pixels and zero them out')} onClick={bakeOffsets}>
        {text('Bake offsets into pixels')}
      </Button>
    </PanelSection>
  );
}

function JitterSection({ project }: { project: SpriteProject }) {
  const text = useUiText();
  const [shown, setShown] = useState(false);
  return (
    <PanelSection
      title={text('Jitter')}
      action={
        <button
          type="button"
          aria-expanded={shown}
          className="rounded-md px-2 py-0.5 font-semibold text-muted hover:bg-ink/6 hover:text-ink"
          onClick={() => setShown(!shown)}
        >
          {shown ? 'Hide' : 'Measure'}
        </button>
      }
    >
      {shown && <JitterChart project={project} />}
    </PanelSection>
  );
}

function JitterChart({ project }: { project: SpriteProject }) {
  const text = useUiText();
  const currentIndex = SpriteEditorStore((state) => state.currentIndex);
  const { setCurrentIndex } = SpriteEditorStore.getState();
  // Renders again after painting, which moves the content.
  SpriteEditorStore((state) => state.bitmapEpoch);
  return (
    <>
      <div className="flex h-12 gap-1 border-b border-line">
        {measureJitter(project.frames).map(({ index, deviation }) => {
          const distance = Math.hypot(deviation.x, deviation.y);
          const label = `Frame ${index + 1}: ${distance.toFixed(1)}px from mean center`;
          return (
            <button
              key={index}
              type="button"
              title={label}
              aria-label={label}
              aria-current={index === currentIndex}
              className="flex min-w-0 flex-1 items-end focus-visible:-outline-offset-2"
              onClick={() => setCurrentIndex(index)}
            >
              <span
                className={`w-full ${index === currentIndex ? 'bg-accent' : 'bg-line-strong'}`}
                style={{ height: `${Math.min(100, 12 * distance)}%` }}
              />
            </button>
          );
        })}
      </div>
      <PanelHint>
        {text('Bar height = content-center deviation from the animation mean. Click a bar to jump to that frame.')}
      </PanelHint>
    </>
  );
}

function OnionSection() {
  const text = useUiText();
  const onion = SpriteEditorStore((state) => state.onion);
  const { setOnion } = actions();
  const count = (side: 'before' | 'after', label: string) => (
    <AxisField
      label={text(label)}
      value={onion[side]}
      min={0}
      max={5}
      onType={(typed) => setOnion({ [side]: wholeNumber(typed, 0) })}
    />
  );
  const percent = Math.round(onion.opacity * 100);
  return (
    <PanelSection title={text('Onion skin')}>
      <CheckField label={text('Enabled (O)')} checked={onion.enabled} onChange={(enabled) => setOnion({ enabled })} />
      <div className="grid grid-cols-2 gap-2">
        {count('before', 'Before')}
        {count('after', 'After')}
      </div>
      <FilledSlider
        label={text('Opacity ·')}
        text={`${percent}%`}
        value={percent}
        min={5}
        max={80}
        onChange={(value) => setOnion({ opacity: value / 100 })}
      />
      <CheckField
        label={text('Tint previous red / next teal')}
        checked={onion.tint}
        onChange={(tint) => setOnion({ tint })}
      />
    </PanelSection>
  );
}

function CompareSection() {
  const text = useUiText();
  const compare = SpriteEditorStore((state) => state.compare);
  const opacity = SpriteEditorStore((state) => state.compareOpacity);
  const percent = Math.round(opacity * 100);
  return (
    <PanelSection title={text('Compare')}>
      <ChoiceBar
        label={text('Compare')}
        options={[
          { value: 'off', label: 'Off' },
          { value: 'overlay-prev', label: 'Prev' },
          { value: 'overlay-next', label: 'Next' },
          { value: 'blink', label: 'Blink' },
        ]}
        value={compare}
        onChange={(mode) => actions().setCompare(mode)}
      />
      {(compare === 'overlay-prev' || compare === 'overlay-next') && (
        <FilledSlider
          label={text('Overlay opacity ·')}
          text={`${percent}%`}
          value={percent}
          min={5}
          max={100}
          onChange={(value) => actions().setCompareOpacity(value / 100)}
        />
      )}
    </PanelSection>
  );
}
