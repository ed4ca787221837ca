// Draws the stage: the frame with everything that lies under, over and around it. It draws when it is asked to; what
// doesn't change from one time to the next (silhouettes of neighbours, the checkers) is kept.
import { BACKGROUNDS } from '../document/backgrounds';
import { contextOf, createCanvas, type FrameCanvas, type FramePixels } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import type { Point, Rect, SpriteFrame, SpriteProject } from '../document/spriteProject';
import type { SpriteEditorState } from '../state/spriteEditorStore';
import { canvasOrigin, isRectShape, type Size } from './stageGeometry';

type Context = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

interface StageScene {
  state: SpriteEditorState;
  size: Size;
  /** Device pixels to a CSS pixel. */
  ratio: number;
  /** Every other time while two frames are compared by blinking. */
  blink: boolean;
  rubberBand: Rect | null;
}

interface Silhouettes {
  version: number;
  byTint: Map<string, FrameCanvas>;
}

const PREVIOUS_TINT = 'rgba(255, 110, 130, 1)';
const NEXT_TINT = 'rgba(90, 220, 200, 1)';
const HITBOX_COLORS: Readonly<Record<string, string>> = { hitbox: '240, 106, 91', hurtbox: '90, 169, 245' };

export class StagePainter {
  private checker: FrameCanvas | null = null;
  /** Of the neighbours that were drawn last: those of all frames would take as much room as the animation. */
  private silhouettes = new Map<FramePixels, Silhouettes>();
  private readonly drawnSilhouettes = new Map<FramePixels, Silhouettes>();

  paint(context: Context, { state, size, ratio, blink, rubberBand }: StageScene): void {
    context.setTransform(ratio, 0, 0, ratio, 0, 0);
    context.globalAlpha = 1;
    context.fillStyle = '#131019';
    context.fillRect(0, 0, size.width, size.height);
    const { project, playback, currentIndex, view } = state;
    const shown = playback.playing ? playback.playIndex : currentIndex;
    if (!project?.frames[shown]) return;
    const place: Place = { context, project, state, zoom: view.zoom, origin: canvasOrigin(size, project, view) };
    const { x, y } = place.origin;
    const [width, height] = [project.canvasWidth * view.zoom, project.canvasHeight * view.zoom];

    context.save();
    context.beginPath();
    context.rect(x, y, width, height);
    context.clip();
    context.fillStyle = this.background(context, view);
    context.fillRect(x, y, width, height);
    context.imageSmoothingEnabled = project.mode === 'sprite' && view.zoom < 1;
    this.drawnSilhouettes.clear();
    this.drawFrames(place, shown, blink);
    this.silhouettes = new Map(this.drawnSilhouettes);
    const { floating } = state.selection;
    const current = project.frames[currentIndex];
    if (floating && current && !playback.playing) {
      context.imageSmoothingEnabled = false;
      const at = onStage(place, floating, current.offset);
      context.drawImage(
        floating.canvas,
        at.x,
        at.y,
        floating.canvas.width * view.zoom,
        floating.canvas.height * view.zoom,
      );
    }
    context.restore();

    drawLines(place, width, height);
    if (!playback.playing && current) drawMarkers(place, current, rubberBand);
  }

  private background(context: Context, { background, customBackground }: SpriteEditorState['view']) {
    if (background === 'custom') return customBackground;
    if (background !== 'checker') return BACKGROUNDS[background];
    if (!this.checker) {
      this.checker = createCanvas(16, 16);
      const tile = contextOf(this.checker);
      tile.fillStyle = BACKGROUNDS.checker;
      tile.fillRect(0, 0, 16, 16);
      tile.fillStyle = '#2c313a';
      tile.fillRect(0, 0, 8, 8);
      tile.fillRect(8, 8, 8, 8);
    }
    return context.createPattern(this.checker, 'repeat') ?? BACKGROUNDS.dark;
  }

  private drawFrames(place: Place, shown: number, blink: boolean): void {
    const { state, project } = place;
    const { onion, compare, compareOpacity, playback } = state;
    const draw = (index: number, opacity = 1, tint?: string) => {
      const frame = project.frames[index];
      if (frame) this.drawFrame(place, frame, opacity, tint);
    };
    if (playback.playing) {
      draw(shown);
      return;
    }
    if (onion.enabled) {
      const opacity = (distance: number, count: number) => onion.opacity * (1 - (distance - 1) / Math.max(1, count));
      for (let distance = onion.before; distance >= 1; distance -= 1) {
        draw(shown - distance, opacity(distance, onion.before), onion.tint ? PREVIOUS_TINT : undefined);
      }
      for (let distance = 1; distance <= onion.after; distance += 1) {
        draw(shown + distance, opacity(distance, onion.after), onion.tint ? NEXT_TINT : undefined);
      }
    }
    draw(compare === 'blink' && blink ? Math.max(0, shown - 1) : shown);
    if (compare === 'overlay-prev') draw(shown - 1, compareOpacity);
    if (compare === 'overlay-next') draw(shown + 1, compareOpacity);
  }

  private drawFrame(place: Place, frame: SpriteFrame, opacity: number, tint?: string): void {
    const { context, project, state, zoom, origin } = place;
    const preview = state.cleanupPreview?.frameId === frame.id ? state.cleanupPreview.canvas : undefined;
    const bitmap = preview ?? FrameBitmapStore.get(frame.id);
    if (!bitmap) return;
    const image = tint ? this.silhouette(bitmap, preview ? -1 : FrameBitmapStore.version(frame.id), tint) : bitmap;
    context.globalAlpha = opacity;
    context.drawImage(
      image,
      origin.x + frame.offset.x * zoom,
      origin.y + frame.offset.y * zoom,
      project.canvasWidth * zoom,
      project.canvasHeight * zoom,
    );
    context.globalAlpha = 1;
  }

  /** The bitmap's shape in one colour, made anew only when its pixels have changed. */
  private silhouette(bitmap: FramePixels, version: number, tint: string): FrameCanvas {
    let known = this.silhouettes.get(bitmap);
    if (known?.version !== version) {
      known = { version, byTint: new Map() };
      this.silhouettes.set(bitmap, known);
    }
    this.drawnSilhouettes.set(bitmap, known);
    let shape = known.byTint.get(tint);
    if (!shape) {
      shape = createCanvas(bitmap.width, bitmap.height);
      const context = contextOf(shape);
      context.drawImage(bitmap, 0, 0);
      context.globalCompositeOperation = 'source-in';
      context.fillStyle = tint;
      context.fillRect(0, 0, shape.width, shape.height);
      known.byTint.set(tint, shape);
    }
    return shape;
  }
}

interface Place {
  context: Context;
  project: SpriteProject;
  state: SpriteEditorState;
  zoom: number;
  origin: Point;
}

const onStage = ({ origin, zoom }: Place, { x, y }: Point, offset: Point = { x: 0, y: 0 }): Point => ({
  x: origin.x + (x + offset.x) * zoom,
  y: origin.y + (y + offset.y) * zoom,
});

function drawGrid({ context, project, origin, zoom }: Place, every: number, color: string): void {
  const [right, bottom] = [origin.x + project.canvasWidth * zoom, origin.y + project.canvasHeight * zoom];
  context.strokeStyle = color;
  context.beginPath();
  for (let x = every; x < project.canvasWidth; x += every) {
    const at = Math.round(origin.x + x * zoom) + 0.5;
    context.moveTo(at, origin.y);
    context.lineTo(at, bottom);
  }
  for (let y = every; y < project.canvasHeight; y += every) {
    const at = Math.round(origin.y + y * zoom) + 0.5;
    context.moveTo(origin.x, at);
    context.lineTo(right, at);
  }
  context.stroke();
}

function drawLines(place: Place, width: number, height: number): void {
  const { context, state, zoom, origin } = place;
  const { showGrid, showPixelGrid, showGuides, showGroundLine } = state.view;
  context.lineWidth = 1;
  context.setLineDash([]);
  if (showGrid && zoom >= 2) drawGrid(place, 8, 'rgba(90, 169, 245, 0.18)');
  if (showPixelGrid && zoom >= 8) drawGrid(place, 1, 'rgba(255, 255, 255, 0.08)');
  context.strokeStyle = 'rgba(156, 148, 180, 0.5)';
  context.strokeRect(origin.x - 0.5, origin.y - 0.5, width + 1, height + 1);
  if (showGuides) {
    context.strokeStyle = 'rgba(90, 169, 245, 0.3)';
    context.setLineDash([4, 4]);
    drawLine(context, origin.x + width / 2, origin.y, origin.x + width / 2, origin.y + height);
    drawLine(context, origin.x, origin.y + height / 2, origin.x + width, origin.y + height / 2);
    context.setLineDash([]);
  }
  if (showGroundLine) {
    context.strokeStyle = 'rgba(240, 179, 74, 0.75)';
    drawLine(context, origin.x - 24, origin.y + height, origin.x + width + 24, origin.y + height);
  }
}

function drawLine(context: Context, x1: number, y1: number, x2: number, y2: number): void {
  context.beginPath();
  context.moveTo(x1, y1);
  context.lineTo(x2, y2);
  context.stroke();
}

/** Light dashes over a dark line: seen on any pixel. */
function drawMarquee(place: Place, rect: Rect, offset: Point, dash: readonly number[], color: string): void {
  const { context, zoom } = place;
  const { x, y } = onStage(place, rect, offset);
  const outline = [Math.round(x), Math.round(y), Math.round(rect.w * zoom), Math.round(rect.h * zoom)] as const;
  context.lineWidth = 2;
  context.setLineDash([]);
  context.strokeStyle = 'rgba(15, 12, 21, 0.8)';
  context.strokeRect(...outline);
  context.setLineDash([...dash]);
  context.lineDashOffset = (performance.now() / 60) % 9;
  context.strokeStyle = color;
  context.strokeRect(...outline);
  context.setLineDash([]);
  context.lineDashOffset = 0;
  context.lineWidth = 1;
}

function drawMarkers(place: Place, frame: SpriteFrame, rubberBand: Rect | null): void {
  const { context, state, project, zoom } = place;
  const { rect, floating } = state.selection;
  if (rect) drawMarquee(place, rect, frame.offset, [5, 4], '#8b6dff');
  if (rubberBand) drawMarquee(place, rubberBand, { x: 0, y: 0 }, [5, 4], '#8b6dff');
  if (floating) {
    const area = { x: floating.x, y: floating.y, w: floating.canvas.width, h: floating.canvas.height };
    drawMarquee(place, area, frame.offset, [3, 3], 'rgba(139, 109, 255, 0.9)');
  }

  const pivot = onStage(place, { x: frame.pivot.x * project.canvasWidth, y: frame.pivot.y * project.canvasHeight });
  context.strokeStyle = '#f0b34a';
  context.lineWidth = 1.5;
  context.beginPath();
  context.arc(pivot.x, pivot.y, 6, 0, Math.PI * 2);
  context.stroke();
  drawLine(context, pivot.x - 10, pivot.y, pivot.x + 10, pivot.y);
  drawLine(context, pivot.x, pivot.y - 10, pivot.x, pivot.y + 10);
  context.lineWidth = 1;

  context.font = '10px monospace';
  for (const { name, position } of frame.sockets) {
    const { x, y } = onStage(place, position);
    context.fillStyle = '#5aa9f5';
    context.beginPath();
    context.moveTo(x, y - 5);
    context.lineTo(x + 5, y);
    context.lineTo(x, y + 5);
    context.lineTo(x - 5, y);
    context.fill();
    context.fillText(name, x + 8, y + 3);
  }

  for (const { shape, type, enabled } of frame.hitboxes) {
    if (!enabled) continue;
    const color = HITBOX_COLORS[type] ?? '240, 179, 74';
    context.strokeStyle = `rgba(${color}, 0.9)`;
    context.fillStyle = `rgba(${color}, 0.12)`;
    context.beginPath();
    if (isRectShape(shape)) {
      const { x, y } = onStage(place, shape);
      context.rect(x, y, shape.w * zoom, shape.h * zoom);
    } else {
      const { x, y } = onStage(place, { x: shape.cx, y: shape.cy });
      context.arc(x, y, shape.r * zoom, 0, Math.PI * 2);
    }
    context.fill();
    context.stroke();
  }
}
