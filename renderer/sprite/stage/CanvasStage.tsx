import {
  type PointerEvent,
  type ReactNode,
  useCallback,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import { classNames, useShortcuts } from '../../ui';
import type { Point } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { beginDrag } from '../state/unfinishedWork';
import { StagePainter } from './StagePainter';
import { beginToolDrag, spriteTools } from './spriteTools';
import { stageToCanvas, wheelZoom, zoomAt, zoomToFit } from './stageGeometry';
import type { ToolDrag } from './toolDrags';

const BLINK_MS = 350;

const editor = () => SpriteEditorStore.getState();

interface CanvasStageProps {
  /** Stands here while there is nothing to draw. */
  empty: ReactNode;
}

/** The view in the middle of the editor: draws the current frame and hands the pointer to the tools. */
export function CanvasStage({ empty }: CanvasStageProps) {
  const stage = useRef<HTMLElement>(null);
  const surface = useRef<HTMLCanvasElement>(null);
  const drag = useRef<ToolDrag | null>(null);
  const project = SpriteEditorStore((state) => state.project);
  const tool = SpriteEditorStore((state) => state.tool);
  const zoom = SpriteEditorStore((state) => state.view.zoom);
  const [pointer, setPointer] = useState<Point | null>(null);
  const spaceHeld = useSpaceHeld(stage);
  // Before it is drawn in its new size.
  useSteadyPlace(stage);
  const repaint = useStageRepaint(stage, surface, drag);
  useWheelZoom(stage);
  useZoomToFit(stage, project !== null);

  const canvasPoint = (event: { clientX: number; clientY: number }): Point | null => {
    const box = stage.current?.getBoundingClientRect();
    const { project: shown, view } = editor();
    if (!box || !shown) return null;
    return stageToCanvas({ x: event.clientX - box.left, y: event.clientY - box.top }, box, shown, view);
  };

  const press = (event: PointerEvent<HTMLElement>) => {
    const point = canvasPoint(event);
    const { project: shown, playback, currentIndex, view, setView } = editor();
    if (!point || !shown?.frames[currentIndex] || playback.playing || drag.current) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    let begun: ToolDrag | null = null;
    if (spaceHeld || event.button === 1 || (event.button === 0 && !spriteTools[tool].press)) {
      const start = { x: event.clientX - view.pan.x, y: event.clientY - view.pan.y };
      begun = { move: ({ x, y }) => setView({ pan: { x: x - start.x, y: y - start.y } }), end: () => {} };
      panning.current = true;
    } else if (event.button === 0) {
      begun = beginToolDrag({ point, altKey: event.altKey });
      panning.current = false;
    }
    if (!begun) return;
    const started = begun;
    drag.current = started;
    holder.current = event.pointerId;
    const forget = beginDrag(() => {
      drag.current = null;
      started.end();
      repaint();
    });
    release.current = () => {
      forget();
      drag.current = null;
      started.end();
      repaint();
    };
  };
  /** A pan follows the pointer on the screen, every other drag its place on the canvas. */
  const panning = useRef(false);
  const release = useRef<(() => void) | null>(null);
  /** The pointer that drags. Others, such as a resting palm, are ignored. */
  const holder = useRef<number | null>(null);
  const isOthers = ({ pointerId }: PointerEvent) => drag.current !== null && pointerId !== holder.current;

  const move = (event: PointerEvent<HTMLElement>) => {
    const point = canvasPoint(event);
    if (!point || isOthers(event)) return;
    setPointer({ x: Math.floor(point.x), y: Math.floor(point.y) });
    const { current } = drag;
    if (!current) return;
    if (event.buttons === 0) {
      // The pointerup was missed: it came over another window, or while a dialog of the system was open.
      letGo(event);
      return;
    }
    if (panning.current) {
      current.move({ x: event.clientX, y: event.clientY });
      return;
    }
    // Fast strokes come with the points between two events.
    const between = event.nativeEvent.getCoalescedEvents?.() ?? [];
    for (const each of between.length > 1 ? between : [event]) {
      const passed = canvasPoint(each);
      if (passed) current.move(passed);
    }
    if (current.rubberBand) repaint();
  };
  const letGo = (event: PointerEvent) => {
    if (isOthers(event)) return;
    if (drag.current) release.current?.();
    release.current = null;
  };

  const toolCursor = spaceHeld ? 'grab' : (spriteTools[tool].cursor ?? 'crosshair');
  return (
    <section
      ref={stage}
      aria-label={project?.name || 'Canvas'}
      className="canvas-stage"
      style={{ cursor: project ? toolCursor : 'default' }}
      onPointerDown={press}
      onPointerMove={move}
      onPointerUp={letGo}
      onPointerCancel={letGo}
      onPointerLeave={() => setPointer(null)}
      onContextMenu={(event) => event.preventDefault()}
    >
      <canvas ref={surface} className={classNames('canvas-stage__surface', !project && 'hidden')} />
      {!project && empty}
      {project && pointer && (
        <span className="canvas-stage__readout">
          {pointer.x}, {pointer.y} · {Math.round(zoom * 100)}%
        </span>
      )}
    </section>
  );
}

/** Notices above and below the editor take room from the stage: the pixels stay under the pointer that draws them. */
function useSteadyPlace(stage: React.RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = stage.current;
    if (!element) return;
    const measure = () => {
      const { top, height } = element.getBoundingClientRect();
      return { middle: top + height / 2, window: `${window.innerWidth}×${window.innerHeight}` };
    };
    let last = measure();
    const observer = new ResizeObserver(() => {
      const now = measure();
      const moved = now.middle - last.middle;
      const { view, setView } = editor();
      if (moved !== 0 && now.window === last.window) setView({ pan: { x: view.pan.x, y: view.pan.y - moved } });
      last = now;
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [stage]);
}

/** Draws after changes, at most once a display frame. Returns what requests it. */
function useStageRepaint(
  stage: React.RefObject<HTMLElement | null>,
  surface: React.RefObject<HTMLCanvasElement | null>,
  drag: React.RefObject<ToolDrag | null>,
): () => void {
  const painter = useRef<StagePainter>(null);
  const request = useRef(0);
  const blink = useRef(false);

  const paint = useCallback(() => {
    request.current = 0;
    const [element, canvas] = [stage.current, surface.current];
    const context = canvas?.getContext('2d');
    if (!element || !canvas || !context) return;
    const size = { width: element.clientWidth, height: element.clientHeight };
    const ratio = window.devicePixelRatio || 1;
    const [width, height] = [Math.round(size.width * ratio), Math.round(size.height * ratio)];
    if (canvas.width !== width) canvas.width = width;
    if (canvas.height !== height) canvas.height = height;
    painter.current ??= new StagePainter();
    const rubberBand = drag.current?.rubberBand ?? null;
    painter.current.paint(context, { state: editor(), size, ratio, blink: blink.current, rubberBand });
  }, [stage, surface, drag]);
  const repaint = useCallback(() => {
    request.current ||= requestAnimationFrame(paint);
  }, [paint]);

  useLayoutEffect(() => {
    paint();
    const observer = new ResizeObserver(paint);
    if (stage.current) observer.observe(stage.current);
    const unsubscribe = SpriteEditorStore.subscribe(repaint);
    return () => {
      observer.disconnect();
      unsubscribe();
      cancelAnimationFrame(request.current);
      request.current = 0;
    };
  }, [stage, paint, repaint]);

  const blinking = SpriteEditorStore((state) => state.compare === 'blink');
  useEffect(() => {
    if (!blinking) return;
    const timer = setInterval(() => {
      blink.current = !blink.current;
      repaint();
    }, BLINK_MS);
    return () => {
      clearInterval(timer);
      blink.current = false;
    };
  }, [blinking, repaint]);

  return repaint;
}

/** React's own wheel listeners are passive: the page would scroll. */
function useWheelZoom(stage: React.RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const element = stage.current;
    const zoom = (event: WheelEvent) => {
      const { project, view, setView } = editor();
      if (!project || !element) return;
      event.preventDefault();
      if (event.deltaY === 0) return;
      const box = element.getBoundingClientRect();
      const point = { x: event.clientX - box.left, y: event.clientY - box.top };
      setView(zoomAt(point, wheelZoom(event, window.devicePixelRatio), box, project, view));
    };
    element?.addEventListener('wheel', zoom, { passive: false });
    return () => element?.removeEventListener('wheel', zoom);
  }, [stage]);
}

/** The request may be older than the stage. */
function useZoomToFit(stage: React.RefObject<HTMLElement | null>, hasProject: boolean): void {
  const fitRequest = SpriteEditorStore((state) => state.fitRequest);
  useLayoutEffect(() => {
    const { project, setView } = editor();
    if (!project || !stage.current || !hasProject || fitRequest === 0) return;
    setView(zoomToFit({ width: stage.current.clientWidth, height: stage.current.clientHeight }, project));
  }, [stage, fitRequest, hasProject]);
}

/** Holding Space pans, wherever in the editor the focus is, unless the focused control uses the key itself. */
function useSpaceHeld(stage: React.RefObject<HTMLElement | null>): boolean {
  const [held, setHeld] = useState(false);
  const editorAround = useMemo(
    () => ({
      get current() {
        return stage.current?.closest<HTMLElement>('.editor') ?? stage.current;
      },
    }),
    [stage],
  );
  useShortcuts({ pan: { keys: 'Space', run: () => setHeld(true) } }, editorAround);
  useEffect(() => {
    const letGo = (event: KeyboardEvent) => {
      if (event.key === ' ') setHeld(false);
    };
    const forget = () => setHeld(false);
    window.addEventListener('keyup', letGo);
    window.addEventListener('blur', forget);
    return () => {
      window.removeEventListener('keyup', letGo);
      window.removeEventListener('blur', forget);
    };
  }, []);
  return held;
}
