import { Box3, type Camera, type Group, Plane, Raycaster, Vector2, Vector3 } from 'three';
import { type LoadModel, measure, refreshSkinnedSkeletons, scaleFor, wrapModel } from './loadModel';
import type { MeshShading, RegisteredMesh } from './meshShading';
import { disposeObjectTree } from './release';
import type { StagedModel, Vector } from './viewportOptions';

const MOST_STAGED = 4;
const DEAD_ZONE = 0.01;
const SMALLEST_SCALE = 0.01;
/** The sine of 6°. Seen flatter than that, the floor under the pointer is nowhere, or endlessly far away. */
const FLATTEST = 0.1;

/** One model on the stage. */
interface StageRuntime {
  asset: StagedModel;
  /** null until it is loaded, and for good when that fails. */
  layout: Group | null;
  basePosition: Vector3;
  baseScale: number;
  meshes: RegisteredMesh[];
  loading: boolean;
}

interface ModelStageOptions {
  group: Group;
  shading: MeshShading;
  load: LoadModel;
  /** There is something else to be drawn. */
  changed(): void;
  onLoadingChange(loading: boolean): void;
  onLoaded(model: Box3): void;
  onLoadError(assetId: string, url: string): void;
  onSelect(assetId: string): void;
  onMove(assetId: string, change: { position: Vector }): void;
}

export interface PointerPlace {
  /** In a square of −1 to 1, y upwards. */
  x: number;
  y: number;
}

/** Up to four models side by side, which can be pushed over the floor. */
export class ModelStage {
  private readonly options: ModelStageOptions;
  private readonly stageItems = new Map<string, StageRuntime>();
  private readonly raycaster = new Raycaster();
  private stagePumpActive = false;
  private drag: { id: string; plane: Plane; start: Vector3; from: Vector; moved: boolean } | null = null;

  constructor(options: ModelStageOptions) {
    this.options = options;
  }

  show(assets: readonly StagedModel[]): void {
    const shown = assets.slice(0, MOST_STAGED);
    for (const [id, runtime] of this.stageItems) {
      if (shown.some((asset) => asset.id === id)) continue;
      this.disposeStageRuntime(runtime);
      this.stageItems.delete(id);
    }
    for (const asset of shown) {
      const known = this.stageItems.get(asset.id);
      if (known?.asset.url === asset.url) {
        known.asset = asset;
        applyStageTransform(known);
        continue;
      }
      if (known) this.disposeStageRuntime(known);
      const place = { basePosition: new Vector3(), baseScale: 1 };
      this.stageItems.set(asset.id, { asset, layout: null, ...place, meshes: [], loading: true });
    }
    this.options.changed();
    // The last one can go while it is being loaded.
    if (this.stageItems.size === 0) this.options.onLoadingChange(false);
    void this.pumpStageLoads();
  }

  clear(): void {
    this.drag = null;
    for (const runtime of this.stageItems.values()) this.disposeStageRuntime(runtime);
    this.stageItems.clear();
    this.options.changed();
  }

  /** Around the models that can be seen. */
  bounds(): Box3 {
    const all = new Box3();
    for (const { layout, asset } of this.stageItems.values())
      if (layout && asset.visible) all.union(measure(layout).box);
    return all;
  }

  /** Selects the model under the pointer; answers whether it can be pushed now. */
  beginStageDrag(pointer: PointerPlace, camera: Camera): boolean {
    this.setStagePointerRay(pointer, camera);
    const hits = [...this.stageItems.values()].flatMap((runtime) => {
      if (!runtime.layout || !runtime.asset.visible) return [];
      const [hit] = this.raycaster.intersectObject(runtime.layout, true);
      return hit ? [{ runtime, hit }] : [];
    });
    const [nearest] = hits.sort((one, other) => one.hit.distance - other.hit.distance);
    if (!nearest) return false;
    const { asset, layout } = nearest.runtime;
    this.options.onSelect(asset.id);
    const { ray } = this.raycaster;
    const plane = new Plane(new Vector3(0, 1, 0), -(layout?.position.y ?? 0));
    const start = Math.abs(ray.direction.y) < FLATTEST ? null : ray.intersectPlane(plane, new Vector3());
    if (!start) return false;
    this.drag = { id: asset.id, plane, start, from: asset.transform.position, moved: false };
    return true;
  }

  moveStageAsset(pointer: PointerPlace, camera: Camera): void {
    const runtime = this.drag && this.stageItems.get(this.drag.id);
    if (!this.drag || !runtime?.layout) return;
    this.setStagePointerRay(pointer, camera);
    const { plane, start, from, moved } = this.drag;
    const now = this.raycaster.ray.intersectPlane(plane, new Vector3());
    if (!now) return;
    const [dx, dz] = [now.x - start.x, now.z - start.z];
    if (!moved && Math.hypot(dx, dz) < DEAD_ZONE) return;
    this.drag.moved = true;
    const position: Vector = [from[0] + dx, from[1], from[2] + dz];
    runtime.asset = { ...runtime.asset, transform: { ...runtime.asset.transform, position } };
    applyStageTransform(runtime);
    this.options.changed();
    this.options.onMove(runtime.asset.id, { position });
  }

  letGo(): void {
    this.drag = null;
  }

  private setStagePointerRay({ x, y }: PointerPlace, camera: Camera): void {
    camera.updateMatrixWorld();
    this.raycaster.setFromCamera(new Vector2(x, y), camera);
  }

  /** One after the other: each takes all the memory and time that there is. */
  private async pumpStageLoads(): Promise<void> {
    if (this.stagePumpActive) return;
    const next = [...this.stageItems.values()].find(({ loading, layout }) => loading && !layout);
    this.options.onLoadingChange(next !== undefined);
    if (!next) return;
    this.stagePumpActive = true;
    await this.loadStageRuntime(next);
    next.loading = false;
    this.stagePumpActive = false;
    if (this.stageItems.size > 0) void this.pumpStageLoads();
  }

  private async loadStageRuntime(runtime: StageRuntime): Promise<void> {
    const { id, url } = runtime.asset;
    const isWanted = () => this.stageItems.get(id) === runtime;
    const { group, shading, load, changed, onLoaded, onLoadError } = this.options;
    try {
      const { root, isGltf, pictures } = await load(url);
      if (!isWanted()) {
        disposeObjectTree(root);
        return;
      }
      const { layout, orientation } = wrapModel(root, `StageModel:${id}`, isGltf);
      runtime.baseScale = scaleFor(measure(orientation).extent);
      layout.scale.setScalar(runtime.baseScale);
      refreshSkinnedSkeletons(layout);
      const { box } = measure(layout);
      if (!box.isEmpty()) {
        const centre = box.getCenter(new Vector3());
        runtime.basePosition.set(-centre.x, -box.min.y, -centre.z);
      }
      group.add(layout);
      runtime.layout = layout;
      runtime.meshes = shading.registerLoadedMeshes(root);
      applyStageTransform(runtime);
      refreshSkinnedSkeletons(layout);
      changed();
      if (runtime.asset.visible) onLoaded(measure(layout).box);
      void pictures?.then(changed);
    } catch {
      if (isWanted()) onLoadError(id, url);
    }
  }

  private disposeStageRuntime(runtime: StageRuntime): void {
    this.options.shading.release(runtime.meshes);
    runtime.meshes = [];
    if (!runtime.layout) return;
    runtime.layout.removeFromParent();
    disposeObjectTree(runtime.layout);
    runtime.layout = null;
  }
}

function applyStageTransform({ asset: { transform, visible }, layout, basePosition, baseScale }: StageRuntime): void {
  if (!layout) return;
  layout.position.set(...transform.position).add(basePosition);
  layout.rotation.set(...transform.rotation);
  layout.scale.setScalar(baseScale * Math.max(transform.scale, SMALLEST_SCALE));
  layout.visible = visible;
}
