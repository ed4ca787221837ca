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
  private kind: ModelKind;
  private url: string | null = null;
  /** Grows with each load: what was begun under an earlier token is stale. */
  private token = 0;
  private layoutKey: string | null = null;
  private lockedScale: number | null = null;
  private clip: { mixer: AnimationMixer; layout: Group | null; height: number; feet: Bone[] } | null = null;

  constructor(kind: ModelKind, options: SingleModelOptions) {
    this.kind = kind;
    this.options = options;
  }

  get isPlaying(): boolean {
    return this.clip !== null;
  }

  setKind(kind: ModelKind): void {
    this.kind = kind;
    if (this.url === null) this.showNone();
  }

  show(url: string | null | undefined, layoutKey?: string | null): void {
    if (!url) {
      this.lockedScale = null;
      this.layoutKey = layoutKey || null;
      this.url = null;
      this.token += 1;
      this.showNone();
      this.options.onLoadingChange(false);
      return;
    }
    const key = layoutKey ?? url;
    const isOther = key !== this.layoutKey;
    if (isOther) {
      this.lockedScale = null;
      this.layoutKey = key;
    }
    if (url !== this.url) {
      this.url = url;
      void this.load(url);
    } else if (isOther) {
      // What is shown belonged to the model before; the address of this one is still to come.
      this.token += 1;
      this.clear();
      this.options.onLoadingChange(true);
    }
  }

  /** Removes the model when a stage takes its place. */
  leave(): void {
    this.url = null;
    this.token += 1;
    this.clear();
  }

  clear(): void {
    this.clip?.mixer.stopAllAction();
    this.clip = null;
    this.options.shading.release();
    disposeObjectTree(this.options.group);
    this.options.changed();
  }

  /** Moves the figure on; its lowest foot stays on the floor. */
  advance(seconds: number): void {
    this.clip?.mixer.update(seconds);
    this.plantFeet();
  }

  private showNone(): void {
    this.clear();
    if (!this.options.fallbackToMock) return;
    const placeholder = buildPlaceholder(this.kind);
    this.options.group.add(placeholder);
    this.options.shading.register(placeholder);
    this.options.changed();
  }

  private async load(url: string): Promise<void> {
    const { group, shading, load, changed, nextFrame, onLoadingChange, onLoadError } = this.options;
    this.token += 1;
    const token = this.token;
    const isCurrent = () => token === this.token;
    const finish = () =>
      nextFrame(() => {
        if (isCurrent()) onLoadingChange(false);
      });
    onLoadingChange(true);
    this.clear();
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
        this.lockedScale = null;
      }
      group.add(layout);
      this.lockedScale ??= scaleFor(extent);
      this.stand(layout, this.lockedScale, isCurrent, () => {
        if (this.clip) {
          layout.updateWorldMatrix(true, true);
          const feet = pickLowestBones(findFootBones(root));
          Object.assign(this.clip, { layout, height: layout.position.y, feet });
          this.plantFeet();
        }
        shading.register(root);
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
  private stand(layout: Group, scale: number, isCurrent: () => boolean, then: () => void, isRetry = false): void {
    layout.scale.setScalar(scale);
    layout.position.set(0, 0, 0);
    refreshSkinnedSkeletons(layout);
    const { box } = measure(layout);
    if (!box.isEmpty() && Number.isFinite(box.min.y)) {
      layout.position.set(-(box.min.x + box.max.x) / 2, -box.min.y, -(box.min.z + box.max.z) / 2);
    } else if (!isRetry) {
      this.options.nextFrame(() => {
        if (isCurrent()) this.stand(layout, scale, isCurrent, then, true);
      });
      return;
    }
    then();
  }

  private plantFeet(): void {
    if (!this.clip?.layout || this.clip.feet.length === 0) return;
    const { layout, height, feet } = this.clip;
    layout.position.y = height;
    layout.updateWorldMatrix(true, true);
    const lowest = Math.min(...feet.map(heightOf));
    if (Number.isFinite(lowest)) layout.position.y = height - lowest;
  }
}
