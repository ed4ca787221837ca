import { Flag, Pause, Play, Repeat, Square } from 'lucide-react';
import {
  type DragEvent,
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type RefObject,
  useCallback,
  useEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useUiText } from '../../text';
import { IconButton, matchesShortcut, SelectBox, scrollSideways, useRovingFocus } from '../../ui';
import {
  deleteSelectedFrames,
  duplicateSelectedFrames,
  editorShortcuts,
  insertFrameAfterCurrent,
  keysOf,
  moveFrame,
  withKeys,
} from '../commands/editorShortcuts';
import { stopPlayback, togglePlayback } from '../commands/playback';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { SpriteFrame, SpriteProject } from '../document/spriteProject';
import { SpriteEditorStore, type SpriteQaIssue } from '../state/spriteEditorStore';
import { FrameDurationEditor } from './FrameDurationEditor';
import { FrameThumbnail } from './FrameThumbnail';

const SPEEDS = [0.25, 0.5, 1, 1.5, 2];
const RANKS = { info: 1, warning: 2, error: 3 } as const;
const editor = () => SpriteEditorStore.getState();

/** The strip of frames below the stage, with what plays and orders them. */
export function SpriteTimeline() {
  const text = useUiText();
  const project = SpriteEditorStore((state) => state.project);
  if (!project) {
    return (
      <section aria-label="Timeline" className="sprite-timeline">
        <p className="m-auto text-label text-subtle">
          {text('Frames will appear here after you import or create a sprite.')}
        </p>
      </section>
    );
  }
  return (
    <section aria-label="Timeline" className="sprite-timeline">
      <Transport project={project} />
      <FrameStrip project={project} />
    </section>
  );
}

function Transport({ project }: { project: SpriteProject }) {
  const text = useUiText();
  const { playing, loop, speed } = SpriteEditorStore((state) => state.playback);
  const { setPlayback } = editor();
  const seconds = project.frames.reduce((sum, { durationMs }) => sum + durationMs, 0) / 1000;
  const action = (label: string, title: string, run: () => void) => (
    <button type="button" className="sprite-text-tool" title={title} onClick={run}>
      {text(label)}
    </button>
  );
  const Playing = playing ? Pause : Play;
  return (
    <div className="sprite-transport">
      <IconButton
        label={withKeys(text('Play / pause'), 'commitOrPlay')}
        icon={<Playing aria-hidden className="fill-current" />}
        className="text-ink"
        onClick={togglePlayback}
      />
      <IconButton
        label={text('Stop — return to frame 1')}
        icon={<Square aria-hidden className="fill-current" />}
        className="text-ink"
        onClick={stopPlayback}
      />
      <IconButton
        label={text('Loop playback')}
        icon={<Repeat aria-hidden />}
        pressed={loop}
        onClick={() => setPlayback({ loop: !loop })}
      />
      <SelectBox
        ariaLabel={text('Playback speed')}
        options={SPEEDS.map((value) => ({ value, label: `${value}×` }))}
        value={speed}
        reverse
        fitContent
        className="h-7 px-2 text-label"
        onChange={(value) => setPlayback({ speed: value })}
      />
      <span className="ml-2 truncate text-caption text-muted tabular-nums">
        {project.frames.length} {text('frames ·')} {seconds.toFixed(2)}
        {text('s / cycle')}
      </span>
      <span className="ml-auto flex flex-none gap-1">
        {action('Duplicate', withKeys(text('Duplicate selected frames'), 'duplicate'), duplicateSelectedFrames)}
        {action('+ Blank', text('Insert an empty frame after the current one'), insertFrameAfterCurrent)}
        {action('Delete', withKeys(text('Delete selected frames'), 'delete'), deleteSelectedFrames)}
      </span>
    </div>
  );
}

/** Apart from the cells, which render with every stroke: the roving focus is looked up only when the frames change. */
function FrameStrip({ project }: { project: SpriteProject }) {
  const strip = useRef<HTMLDivElement>(null);
  const roving = useRovingFocus(strip, { orientation: 'horizontal' });
  return (
    <div
      ref={strip}
      className="sprite-frames"
      {...roving}
      onWheel={(event) => scrollSideways(event.currentTarget, event)}
    >
      <FrameCells project={project} strip={strip} />
    </div>
  );
}

interface FrameCellsProps {
  project: SpriteProject;
  strip: RefObject<HTMLElement | null>;
}

function FrameCells({ project, strip }: FrameCellsProps) {
  const currentIndex = SpriteEditorStore((state) => state.currentIndex);
  const selected = SpriteEditorStore((state) => state.selectedIndices);
  const playIndex = SpriteEditorStore(({ playback }) => (playback.playing ? playback.playIndex : null));
  const issues = SpriteEditorStore((state) => state.qaIssues);
  SpriteEditorStore((state) => state.bitmapEpoch);
  const [target, setTarget] = useState<number | null>(null);
  const source = useRef<number | null>(null);
  const marks = useMemo(() => severest(issues), [issues]);
  const shown = playIndex ?? currentIndex;

  useEffect(() => {
    strip.current?.children[shown]?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });
  }, [shown, strip]);

  const onDrag = useCallback((kind: 'start' | 'over' | 'leave' | 'drop' | 'end', index: number) => {
    if (kind === 'start') source.current = index;
    else if (kind === 'over') setTarget(index);
    else if (kind === 'leave') setTarget((marked) => (marked === index ? null : marked));
    else {
      const from = source.current;
      source.current = null;
      setTarget(null);
      if (kind === 'drop' && from !== null && from !== index) moveFrame(from, index - from);
    }
  }, []);

  return project.frames.map((frame, index) => (
    <FrameCell
      key={frame.id}
      frame={frame}
      index={index}
      version={FrameBitmapStore.version(frame.id)}
      canvasW={project.canvasWidth}
      canvasH={project.canvasHeight}
      severity={marks.get(index)}
      isCurrent={index === currentIndex}
      // The whole selection shares one edit of the duration.
      selection={selected.includes(index) ? selected : null}
      isPlaying={index === playIndex}
      isTarget={index === target}
      onDrag={onDrag}
    />
  ));
}

function severest(issues: readonly SpriteQaIssue[]): Map<number, SpriteQaIssue['severity']> {
  const marks = new Map<number, SpriteQaIssue['severity']>();
  for (const { frameIndex, severity, dismissed } of issues) {
    if (frameIndex === null || dismissed) continue;
    const known = marks.get(frameIndex);
    if (!known || RANKS[severity] > RANKS[known]) marks.set(frameIndex, severity);
  }
  return marks;
}

interface FrameCellProps {
  frame: SpriteFrame;
  index: number;
  version: number;
  canvasW: number;
  canvasH: number;
  severity?: SpriteQaIssue['severity'];
  isCurrent: boolean;
  selection: readonly number[] | null;
  isPlaying: boolean;
  isTarget: boolean;
  onDrag(kind: 'start' | 'over' | 'leave' | 'drop' | 'end', index: number): void;
}

const DOTS = { error: 'bg-danger', warning: 'bg-warning', info: 'bg-info' };

const FrameCell = memo(function FrameCell({
  frame,
  index,
  version,
  canvasW,
  canvasH,
  severity,
  isCurrent,
  selection,
  isPlaying,
  isTarget,
  onDrag,
}: FrameCellProps) {
  const text = useUiText();
  const [hasFocus, setHasFocus] = useState(false);
  const select = (event: MouseEvent) => {
    if (event.shiftKey) editor().extendSelectTo(index);
    else if (event.ctrlKey || event.metaKey) editor().toggleSelectFrame(index);
    else editor().setCurrentIndex(index);
  };
  const press = (event: KeyboardEvent) => {
    const isBack = matchesShortcut(event, editorShortcuts.moveFrameBack);
    if (!isBack && !matchesShortcut(event, editorShortcuts.moveFrameOn)) return;
    event.preventDefault();
    moveFrame(index, isBack ? -1 : 1);
  };
  const accept = (event: DragEvent) => {
    event.preventDefault();
    onDrag('over', index);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: its button does the same by key.
    <div
      className="sprite-frame"
      data-current={isCurrent || undefined}
      data-selected={selection !== null || undefined}
      data-playing={isPlaying || undefined}
      data-target={isTarget || undefined}
      draggable
      onClick={select}
      onFocus={() => setHasFocus(true)}
      onBlur={({ currentTarget, relatedTarget }) => setHasFocus(currentTarget.contains(relatedTarget))}
      onDragStart={(event) => {
        event.dataTransfer.effectAllowed = 'move';
        onDrag('start', index);
      }}
      onDragOver={accept}
      onDragLeave={() => onDrag('leave', index)}
      onDrop={(event) => {
        event.preventDefault();
        onDrag('drop', index);
      }}
      onDragEnd={() => onDrag('end', index)}
    >
      <button
        type="button"
        aria-label={`${text('Frame')} ${index + 1}`}
        aria-current={isCurrent}
        aria-pressed={selection !== null}
        aria-keyshortcuts="Control+Shift+PageUp Control+Shift+PageDown"
        title={`${text('Drag to reorder')} · ${keysOf('moveFrameBack')} / ${keysOf('moveFrameOn')}`}
        className="sprite-frame__cell"
        onKeyDown={press}
      >
        <span className="sprite-frame__head">
          {index + 1}
          {severity && (
            <span title={`QA: ${severity} on this frame`} className={`size-1.5 rounded-full ${DOTS[severity]}`} />
          )}
          {frame.events.length > 0 && (
            <span title={frame.events.map(({ name }) => name).join(', ')} className="ml-auto">
              <Flag aria-hidden className="size-3" />
            </span>
          )}
        </span>
        <FrameThumbnail
          frameId={frame.id}
          version={version}
          canvasW={canvasW}
          canvasH={canvasH}
          offsetX={frame.offset.x}
          offsetY={frame.offset.y}
        />
      </button>
      <FrameDurationEditor indices={selection ?? [index]} valueMs={frame.durationMs} isStop={hasFocus} />
    </div>
  );
});
