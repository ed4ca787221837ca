// The 3D view inside one element of the page: scene, lights, cameras, pointer, and what stands on the floor.
import {
  DirectionalLight,
  Group,
  HemisphereLight,
  MathUtils,
  type Object3D,
  Scene,
  Timer,
  Vector3,
  WebGLRenderer,
} from 'three';
import { createGrid } from './createGrid';
import { type LoadModel, loadModel, measure } from './loadModel';
import { MeshShading } from './meshShading';
import { ModelStage, type PointerPlace } from './modelStage';
import { disposeObjectTree } from './release';
import { SingleModel } from './singleModel';
import { ViewportCamera } from './viewportCamera';
import {
  type AxisId,
  type CameraView,
  DEFAULT_LIGHTING,
  DEFAULT_TOGGLES,
  type ModelKind,
  type OrientationAxis,
  type ShadingMode,
  type StagedModel,
  type Vector,
  type ViewportLighting,
  type ViewportToggles,
} from './viewportOptions';

export interface Viewport3DEngineOptions {
  container: HTMLElement;
  toggles?: Partial<ViewportToggles>;
  /** Whether it turns at the start; otherwise the toggle says so. */
  autoRotate?: boolean;
  model?: ModelKind;
  modelUrl?: string;
  /** Files of one model share it, and with it their size. */
  layoutKey?: string | null;
  fallbackToMock?: boolean;
  onLoadingChange?(loading: boolean): void;
  onLoadError?(url: string): void;
  onStageLoadError?(assetId: string, url: string): void;
  onStageAssetSelect?(assetId: string): void;
  onStageAssetTransformChange?(assetId: string, change: { position: Vector }): void;
  /** Tests draw nothing, and load what they have made. */
  createRenderer?(): Pick<WebGLRenderer, 'domElement' | 'setPixelRatio' | 'setSize' | 'render' | 'dispose'>;
  load?: LoadModel;
}

type Drag = { mode: 'orbit' | 'pan' | 'stageMove'; pointerId: number; x: number; y: number };

const FIRST_SIZE = [640, 360] as const;
const KEY_LIGHT_DISTANCE = 9;
const TURN_A_FRAME = 0.0035;
const ORIENTATION_MS = 60;

function createRenderer(): WebGLRenderer {
  return new WebGLRenderer({ antialias: true, alpha: true });
}

export class Viewport3DEngine {
  private readonly options: Viewport3DEngineOptions;
  private readonly renderer: ReturnType<NonNullable<Viewport3DEngineOptions['createRenderer']>>;
  private readonly scene = new Scene();
  private readonly grid = createGrid();
  private readonly hemiLight = new HemisphereLight(0xffffff, 0x2a2440);
  private readonly keyLight = new DirectionalLight(0xffffff);
  private readonly rimLight = new DirectionalLight(0x8b6dff);
  private readonly modelGroup = new Group();
  private readonly shading: MeshShading;
  private readonly single: SingleModel;
  private readonly stage: ModelStage;
  private readonly clock = new Timer();
  readonly camera: ViewportCamera;
  private toggles: ViewportToggles;
  private turns: boolean;
  private stageMode = false;
  private singleView: ViewportCamera['place'] | null = null;
  private drag: Drag | null = null;
  private onOrientation: ((axes: OrientationAxis[]) => void) | null = null;
  private lastOrientation = { at: 0, view: -1 };
  private frameId = 0;
  /** Something else than the camera has changed since the last drawing. */
  private isStale = true;
  private drawnView = -1;
  private afterFrame: (() => void)[] = [];
  private isDisposed = false;

  constructor(options: Viewport3DEngineOptions) {
    this.options = options;
    const { container, model = 'prop', modelUrl, layoutKey, load = loadModel } = options;
    this.toggles = { ...DEFAULT_TOGGLES, ...options.toggles };
    this.turns = options.autoRotate ?? this.toggles.turntable;
    const width = container.clientWidth || FIRST_SIZE[0];
    const height = container.clientHeight || FIRST_SIZE[1];
    this.renderer = (options.createRenderer ?? createRenderer)();
    this.renderer.setPixelRatio(Math.min(window.devicePixelRatio || 1, 2));
    this.renderer.setSize(width, height);
    Object.assign(this.surface.style, { display: 'block', width: '100%', height: '100%', touchAction: 'none' });
    container.append(this.surface);

    this.camera = new ViewportCamera(width / height);
    this.grid.visible = this.toggles.grid;
    this.rimLight.position.set(-5, 3, -4);
    this.scene.add(this.grid, this.hemiLight, this.keyLight, this.rimLight, this.modelGroup);
    this.setLighting(DEFAULT_LIGHTING);
    this.shading = new MeshShading(this.toggles.wireframe);

    const shared = { group: this.modelGroup, shading: this.shading, load, changed: this.changed };
    const onLoadingChange = (loading: boolean) => {
      if (!this.isDisposed) options.onLoadingChange?.(loading);
    };
    this.single = new SingleModel(model, {
      ...shared,
      onLoadingChange,
      fallbackToMock: options.fallbackToMock ?? true,
      nextFrame: (act) => this.afterFrame.push(act),
      onLoadError: (url) => options.onLoadError?.(url),
    });
    this.stage = new ModelStage({
      ...shared,
      onLoadingChange,
      onLoaded: (model) => {
        if (!this.camera.shows(model)) this.fitStage();
      },
      onLoadError: (id, url) => options.onStageLoadError?.(id, url),
      onSelect: (id) => options.onStageAssetSelect?.(id),
      onMove: (id, change) => options.onStageAssetTransformChange?.(id, change),
    });
    if (modelUrl) this.single.show(modelUrl, layoutKey);
    else this.single.setKind(model);
    this.attachInput();
    this.frameId = requestAnimationFrame(this.renderLoop);
  }

  get surface(): HTMLCanvasElement {
    return this.renderer.domElement;
  }

  setModel(kind: ModelKind): void {
    if (!this.stageMode) this.single.setKind(kind);
  }

  setModelUrl(url?: string | null, layoutKey?: string | null): void {
    this.setStage(null);
    this.single.show(url, layoutKey);
  }

  setStage(assets: readonly StagedModel[] | null): void {
    if (assets) {
      if (!this.stageMode) {
        this.single.leave();
        this.singleView = this.camera.place;
      }
      this.stageMode = true;
      this.stage.show(assets);
    } else if (this.stageMode) {
      this.stageMode = false;
      // Restores the camera of the single model, which the view of a stage may miss.
      if (this.singleView) this.camera.place = this.singleView;
      this.stage.clear();
      this.options.onLoadingChange?.(false);
    }
  }

  /** Shows everything that stands there, from the same side. */
  fitStage(): void {
    const box = this.stageMode ? this.stage.bounds() : measure(this.modelGroup).box;
    if (box.isEmpty()) return;
    const size = box.getSize(new Vector3());
    this.camera.fit(box.getCenter(new Vector3()), Math.max(size.x, size.y, size.z));
  }

  setCameraView(view: CameraView): void {
    this.camera.look(view, performance.now());
  }

  snapToAxis(axis: AxisId, sign: 1 | -1): void {
    this.camera.snap(axis, sign, performance.now());
  }

  resetView(): void {
    this.camera.reset(performance.now());
  }

  setGrid(grid: boolean): void {
    this.toggles = { ...this.toggles, grid };
    this.grid.visible = grid;
    this.changed();
  }

  setWireframe(wireframe: boolean): void {
    this.toggles = { ...this.toggles, wireframe };
    this.shading.setWireframe(wireframe);
    this.changed();
  }

  setShading(mode: ShadingMode): void {
    this.shading.setMode(mode);
    this.changed();
  }

  setRoughness(roughness: number): void {
    this.shading.setRoughness(roughness);
    this.changed();
  }

  setTurntable(turntable: boolean): void {
    this.toggles = { ...this.toggles, turntable };
    this.turns = turntable;
  }

  setLighting({ keyIntensity, keyAzimuth, keyElevation, fillIntensity, rimIntensity }: ViewportLighting): void {
    this.hemiLight.intensity = fillIntensity;
    this.keyLight.intensity = keyIntensity;
    this.rimLight.intensity = rimIntensity;
    const [azimuth, elevation] = [keyAzimuth, keyElevation].map(MathUtils.degToRad) as [number, number];
    this.keyLight.position
      .set(Math.cos(azimuth) * Math.cos(elevation), Math.sin(elevation), Math.sin(azimuth) * Math.cos(elevation))
      .multiplyScalar(KEY_LIGHT_DISTANCE);
    this.changed();
  }

  setOrientationListener(listener: ((axes: OrientationAxis[]) => void) | null): void {
    this.onOrientation = listener;
    this.emitOrientation(true);
  }

  resize(width: number, height: number): void {
    if (width <= 0 || height <= 0) return;
    this.renderer.setSize(width, height, false);
    this.camera.setAspect(width / height);
    this.changed();
  }

  dispose(): void {
    if (this.isDisposed) return;
    this.isDisposed = true;
    cancelAnimationFrame(this.frameId);
    this.detachInput();
    this.stage.clear();
    this.single.leave();
    disposeObjectTree(this.scene as Object3D);
    this.shading.dispose();
    this.renderer.dispose();
    // The browser has few contexts, and takes them back only when it cleans up.
    (this.renderer as Partial<WebGLRenderer>).forceContextLoss?.();
    this.surface.remove();
  }

  private readonly changed = () => {
    this.isStale = true;
  };

  private readonly renderLoop = (now: number) => {
    if (this.isDisposed) return;
    this.clock.update(now);
    const waiting = this.afterFrame;
    this.afterFrame = [];
    for (const act of waiting) act();
    if (this.single.isPlaying) this.single.advance(this.clock.getDelta());
    if (this.camera.isAnimated) this.camera.animate(performance.now());
    else if (this.turns && !this.single.isPlaying && !this.drag) this.camera.turn(TURN_A_FRAME);
    this.emitOrientation(false);
    // Renders only after a change: a large model would take all the time that the page has.
    const { revision, activeCamera } = this.camera;
    if (this.isStale || this.single.isPlaying || revision !== this.drawnView) {
      this.isStale = false;
      this.drawnView = revision;
      this.renderer.render(this.scene, activeCamera);
    }
    this.frameId = requestAnimationFrame(this.renderLoop);
  };

  private emitOrientation(force: boolean): void {
    const [now, view] = [performance.now(), this.camera.revision];
    const { at, view: told } = this.lastOrientation;
    if (!this.onOrientation || (!force && (view === told || now - at < ORIENTATION_MS))) return;
    this.lastOrientation = { at: now, view };
    this.onOrientation(this.camera.axes());
  }

  private attachInput(): void {
    this.surface.addEventListener('pointerdown', this.onPointerDown);
    this.surface.addEventListener('pointermove', this.onPointerMove);
    this.surface.addEventListener('wheel', this.onWheel, { passive: false });
    this.surface.addEventListener('contextmenu', preventDefault);
    this.surface.addEventListener('webglcontextrestored', this.changed);
    window.addEventListener('pointerup', this.onPointerUp);
    window.addEventListener('pointercancel', this.onPointerUp);
  }

  private detachInput(): void {
    this.surface.removeEventListener('pointerdown', this.onPointerDown);
    this.surface.removeEventListener('pointermove', this.onPointerMove);
    this.surface.removeEventListener('wheel', this.onWheel);
    this.surface.removeEventListener('contextmenu', preventDefault);
    this.surface.removeEventListener('webglcontextrestored', this.changed);
    window.removeEventListener('pointerup', this.onPointerUp);
    window.removeEventListener('pointercancel', this.onPointerUp);
  }

  private readonly onPointerDown = (event: PointerEvent) => {
    const { button, shiftKey, pointerId, clientX: x, clientY: y } = event;
    const place = this.stageMode && button === 0 && !shiftKey ? this.placeOf(event) : null;
    const isPushing = place !== null && this.stage.beginStageDrag(place, this.camera.activeCamera);
    this.camera.stopAnimation();
    if (isPushing) {
      event.preventDefault();
      this.surface.setPointerCapture?.(pointerId);
    }
    const mode = isPushing ? 'stageMove' : button !== 0 || shiftKey ? 'pan' : 'orbit';
    this.drag = { mode, pointerId, x, y };
  };

  private readonly onPointerMove = (event: PointerEvent) => {
    const drag = this.drag;
    if (drag?.pointerId !== event.pointerId) return;
    const [dx, dy] = [event.clientX - drag.x, event.clientY - drag.y];
    drag.x = event.clientX;
    drag.y = event.clientY;
    if (drag.mode === 'pan') this.camera.pan(dx, dy);
    else if (drag.mode === 'orbit') this.camera.orbit(dx, dy);
    else {
      const place = this.placeOf(event);
      if (place) this.stage.moveStageAsset(place, this.camera.activeCamera);
    }
  };

  private readonly onPointerUp = ({ pointerId }: PointerEvent) => {
    if (this.drag?.pointerId !== pointerId) return;
    if (this.surface.hasPointerCapture?.(pointerId)) this.surface.releasePointerCapture(pointerId);
    this.drag = null;
    this.stage.letGo();
  };

  private readonly onWheel = (event: WheelEvent) => {
    event.preventDefault();
    this.camera.zoom(event.deltaY);
  };

  private placeOf({ clientX, clientY }: PointerEvent): PointerPlace | null {
    const { left, top, width, height } = this.surface.getBoundingClientRect();
    if (width <= 0 || height <= 0) return null;
    return { x: ((clientX - left) / width) * 2 - 1, y: 1 - ((clientY - top) / height) * 2 };
  }
}

const preventDefault = (event: Event) => event.preventDefault();
