import {
  FlipHorizontal2,
  FlipVertical2,
  type LucideIcon,
  Maximize2,
  Minimize2,
  RotateCcw,
  RotateCw,
} from 'lucide-react';
import { useTranslation, useUiText } from '../../text';
import { FilledSlider } from '../../ui';
import { flipFrameOrSelection, rotateFrameOrSelection, scaleFrameOrSelection } from '../commands/editingCommands';
import { keysOf, withKeys } from '../commands/editorShortcuts';
import { spriteTools } from '../stage/spriteTools';
import { SpriteEditorStore, type SpriteTool } from '../state/spriteEditorStore';

const tools = Object.keys(spriteTools) as SpriteTool[];
const overlays = tools.filter((tool) => spriteTools[tool].isOverlay);
const painting = tools.filter((tool) => !spriteTools[tool].isOverlay);

const transforms: readonly (readonly [icon: LucideIcon, title: string, run: () => void])[] = [
  [FlipVertical2, 'Flip horizontal (selection or frame)', () => flipFrameOrSelection(true)],
  [FlipHorizontal2, 'Flip vertical (selection or frame)', () => flipFrameOrSelection(false)],
  [RotateCcw, 'Rotate 90° counter-clockwise (selection or frame content)', () => rotateFrameOrSelection(-90)],
  [RotateCw, 'Rotate 90° clockwise (selection or frame content)', () => rotateFrameOrSelection(90)],
  [Maximize2, 'Scale ×2 (selection or frame content)', () => scaleFrameOrSelection(2)],
  [Minimize2, 'Scale ×0.5 (selection or frame content)', () => scaleFrameOrSelection(0.5)],
];

const editor = () => SpriteEditorStore.getState();

export function SpriteToolRail() {
  const text = useUiText();
  const hasProject = SpriteEditorStore((state) => state.project !== null);
  const current = SpriteEditorStore((state) => state.tool);
  const buttons = (group: readonly SpriteTool[]) =>
    group.map((tool) => {
      const { icon: Icon, title } = spriteTools[tool];
      const label = withKeys(title, tool);
      return (
        <button
          key={tool}
          type="button"
          aria-label={label}
          title={label}
          aria-pressed={tool === current}
          disabled={!hasProject}
          onClick={() => editor().setTool(tool)}
        >
          <Icon aria-hidden />
        </button>
      );
    });
  return (
    <aside aria-label="Tools" className="sprite-rail" data-off={!hasProject || undefined}>
      <div className="sprite-rail__tools">{buttons(painting)}</div>
      <div className="sprite-rail__tools" title={text('Metadata overlay tools')}>
        {buttons(overlays)}
      </div>
      <div className="sprite-rail__tools" data-pairs>
        {transforms.map(([Icon, title, run]) => (
          <button
            key={title}
            type="button"
            aria-label={text(title)}
            title={text(title)}
            disabled={!hasProject}
            onClick={run}
          >
            <Icon aria-hidden />
          </button>
        ))}
      </div>
      <BrushControls disabled={!hasProject} />
    </aside>
  );
}

function BrushControls({ disabled }: { disabled: boolean }) {
  const text = useUiText();
  const { t } = useTranslation();
  const brush = SpriteEditorStore((state) => state.brush);
  const { setBrush } = editor();
  const percent = Math.round(brush.opacity * 100);
  const size = t('spriteEditor.brushSize', { smaller: keysOf('smallerBrush'), larger: keysOf('largerBrush') });
  return (
    <div className="sprite-rail__brush">
      <input
        type="color"
        aria-label={text('Brush color')}
        title={text('Brush color')}
        value={brush.color}
        disabled={disabled}
        onChange={({ target }) => setBrush({ color: target.value })}
      />
      <span title={size}>
        <FilledSlider
          compact
          label={size}
          text={`${brush.size}px`}
          value={brush.size}
          min={1}
          max={64}
          disabled={disabled}
          onChange={(value) => setBrush({ size: value })}
        />
      </span>
      <span title={text('Brush opacity')}>
        <FilledSlider
          compact
          label={text('Brush opacity')}
          text={`${percent}%`}
          value={percent}
          min={5}
          max={100}
          disabled={disabled}
          onChange={(value) => setBrush({ opacity: value / 100 })}
        />
      </span>
      <button
        type="button"
        aria-pressed={brush.hard}
        className="sprite-rail__hardness"
        disabled={disabled}
        title={text('Hard brush: square nearest-neighbor stamps for pixel art. Soft: anti-aliased round brush.')}
        onClick={() => setBrush({ hard: !brush.hard })}
      >
        {text(brush.hard ? 'Hard' : 'Soft')}
      </button>
    </div>
  );
}
