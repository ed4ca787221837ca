import { AnimationMixer, type Bone, type Group, LoopRepeat } from 'three';
import { type LoadModel, measure, refreshSkinnedSkeletons, scaleFor, wrapModel } from './loadModel';
import type { MeshShading } from './meshShading';
import { buildPlaceholder } from './placeholders';
import { disposeObjectTree } from './release';
import { findFootBones, heightOf, lockRootMotion, pickLowestBones } from './rig';
import type { ModelKind } from './viewportOptions';

interface SingleModelOptions {
  group: Group;
  shading: MeshShading;
  load: LoadModel;
  /** There is something else to be drawn. */
  changed(): void;
  /** Show a placeholder where there is no model, or none that can be shown. */
  fallbackToMock: boolean;
  nextFrame(act: () => void): void;
  onLoadingChange(loading: boolean): void;
  onLoadError(url: string): void;
}

/** Shows one model at a time, as large as the others under its layout key, standing on the floor. */
export class SingleModel {
  private readonly options: SingleModelOptions;
  private lastModelKind: ModelKind;
  private modelUrl: string | null = null;
  /** Grows with each load: what was begun under an earlier one is stale. */
  private loadToken = 0;
  private lockedLayoutKey: string | null = null;
  private lockedModelScale: number | null = null;
  private clip: { mixer: AnimationMixer; layout: Group | null; height: number; feet: Bone[] } | null = null;

  constructor(kind: ModelKind, options: SingleModelOptions) {
    this.lastModelKind = kind;
    this.options = options;
  }

  get isPlaying(): boolean {
    return this.clip !== null;
  }

  setKind(kind: ModelKind): void {
    this.lastModelKind = kind;
    if (this.modelUrl === null) this.showNone();
  }

  show(url: string | null | undefined, layoutKey?: string | null): void {
    if (!url) {
      this.lockedModelScale = null;
      this.lockedLayoutKey = layoutKey || null;
      this.modelUrl = null;
      this.loadToken += 1;
      this.showNone();
      this.options.onLoadingChange(false);
      return;
    }
    const key = layoutKey ?? url;
    const isOther = key !== this.lockedLayoutKey;
    if (isOther) {
      this.lockedModelScale = null;
      this.lockedLayoutKey = key;
    }
    if (url !== this.modelUrl) {
      this.modelUrl = url;
      void this.loadModelUrl(url);
    } else if (isOther) {
      // What is shown belonged to the model before; the address of this one is still to come.
      this.loadToken += 1;
      this.clearModel();
      this.options.onLoadingChange(true);
    }
  }

  /** Removes the model when a stage takes its place. */
  leave(): void {
    this.modelUrl = null;
    this.loadToken += 1;
    this.clearModel();
  }

  clearModel(): void {
    this.clip?.mixer.stopAllAction();
    this.clip = null;
    this.options.shading.release();
    disposeObjectTree(this.options.group);
    this.options.changed();
  }

  /** Moves the figure on; its lowest foot stays on the floor. */
  advance(seconds: number): void {
    this.clip?.mixer.update(seconds);
    this.applyFootPlant();
  }

  private showNone(): void {
    this.clearModel();
    if (!this.options.fallbackToMock) return;
    const placeholder = buildPlaceholder(this.lastModelKind);
    this.options.group.add(placeholder);
    this.options.shading.registerLoadedMeshes(placeholder);
    this.options.changed();
  }

  private async loadModelUrl(url: string): Promise<void> {
    const { group, shading, load, changed, nextFrame, onLoadingChange, onLoadError } = this.options;
    this.loadToken += 1;
    const token = this.loadToken;
    const isCurrent = () => token === this.loadToken;
    const finish = () =>
      nextFrame(() => {
        if (isCurrent()) onLoadingChange(false);
      });
    onLoadingChange(true);
    this.clearModel();
    try {
      const { root, clips, isGltf, pictures } = await load(url);
      if (!isCurrent()) {
        disposeObjectTree(root);
        return;
      }
      const [clip] = clips;
      const { layout, orientation } = wrapModel(root, 'ModelLayout', isGltf && !clip);
      const { extent } = measure(orientation);
      if (clip) {
        const mixer = new AnimationMixer(root);
        mixer.clipAction(lockRootMotion(clip, root)).reset().setLoop(LoopRepeat, Number.POSITIVE_INFINITY).play();
        mixer.update(0);
        refreshSkinnedSkeletons(orientation);
        this.clip = { mixer, layout: null, height: 0, feet: [] };
      } else {
        this.lockedModelScale = null;
      }
      group.add(layout);
      this.lockedModelScale ??= scaleFor(extent);
      this.normalizeLoadedModel(layout, this.lockedModelScale, isCurrent, () => {
        if (this.clip) {
          layout.updateWorldMatrix(true, true);
          const feet = pickLowestBones(findFootBones(root));
          Object.assign(this.clip, { layout, height: layout.position.y, feet });
          this.applyFootPlant();
        }
        shading.registerLoadedMeshes(root);
        changed();
        void pictures?.then(changed);
        finish();
      });
    } catch {
      if (!isCurrent()) return;
      this.showNone();
      if (!this.options.fallbackToMock) onLoadError(url);
      finish();
    }
  }

  /** Puts the model on the middle of the floor. Some can be measured only once they were drawn. */
  private normalizeLoadedModel(
    layout: Group,
    scale: number,
    isCurrent: () => boolean,
    then: () => void,
    isRetry = false,
  ): void {
    layout.scale.setScalar(scale);
    layout.position.set(0, 0, 0);
    refreshSkinnedSkeletons(layout);
    const { box } = measure(layout);
    if (!box.isEmpty() && Number.isFinite(box.min.y)) {
      layout.position.set(-(box.min.x + box.max.x) / 2, -box.min.y, -(box.min.z + box.max.z) / 2);
    } else if (!isRetry) {
      this.options.nextFrame(() => {
        if (isCurrent()) this.normalizeLoadedModel(layout, scale, isCurrent, then, true);
      });
      return;
    }
    then();
  }

  private applyFootPlant(): void {
    if (!this.clip?.layout || this.clip.feet.length === 0) return;
    const { layout, height, feet } = this.clip;
    layout.position.y = height;
    layout.updateWorldMatrix(true, true);
    const lowest = Math.min(...feet.map(heightOf));
    if (Number.isFinite(lowest)) layout.position.y = height - lowest;
  }
}
