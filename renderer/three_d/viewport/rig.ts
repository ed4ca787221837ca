// Finds the way around rigs of many makers: their hips, their feet, and what makes them walk away.
import { type AnimationClip, type Bone, type Object3D, type SkinnedMesh, Vector3 } from 'three';

const isBone = (object: Object3D | null): object is Bone => (object as Bone | null)?.isBone === true;
const isSkinned = (object: Object3D): object is SkinnedMesh => (object as SkinnedMesh).isSkinnedMesh === true;

function findHipsBone(root: Object3D): Bone | undefined {
  let hips: Bone | undefined;
  let first: Bone | undefined;
  let topmost: Bone | undefined;
  root.traverse((object) => {
    if (isBone(object) && !isBone(object.parent)) topmost ??= object;
    if (!isSkinned(object)) return;
    const bones = object.skeleton?.bones ?? [];
    first ??= bones[0];
    hips = bones.find(({ name }) => /hips|pelvis/i.test(name)) ?? hips;
  });
  return hips ?? topmost ?? first;
}

/** The toes, else the feet, else whatever bones end somewhere. */
export function findFootBones(root: Object3D): Bone[] {
  const bones: Bone[] = [];
  root.traverse((object) => {
    if (isBone(object)) bones.push(object);
  });
  const named = bones.filter(({ name }) => !/ik|pole|roll|target|hint/i.test(name));
  const toes = named.filter(({ name }) => /toe/i.test(name));
  const feet = named.filter(({ name }) => /foot|ankle/i.test(name));
  return [toes, feet].find((found) => found.length > 0) ?? bones.filter(({ children }) => !children.some(isBone));
}

const place = new Vector3();
export const heightOf = (object: Object3D): number => object.getWorldPosition(place).y;

export function pickLowestBones(bones: readonly Bone[]): Bone[] {
  if (bones.length <= 2) return [...bones];
  return bones
    .map((bone) => ({ bone, height: heightOf(bone) }))
    .sort((one, other) => one.height - other.height)
    .slice(0, 2)
    .map(({ bone }) => bone);
}

type Track = AnimationClip['tracks'][number];
const POSITION = '.position';

function pin({ values }: Track): void {
  for (let at = 3; at < values.length; at += 1) values[at] = values[at % 3] ?? 0;
}

/** How far the track leads over the floor. */
function distanceOf({ values }: Track): number {
  let farthest = 0;
  for (let at = 0; at + 2 < values.length; at += 3) {
    const [dx, dz] = [(values[at] ?? 0) - (values[0] ?? 0), (values[at + 2] ?? 0) - (values[2] ?? 0)];
    farthest = Math.max(farthest, Math.hypot(dx, dz));
  }
  return farthest;
}

/** A copy of the clip that moves on the spot. */
export function lockRootMotion(clip: AnimationClip, root: Object3D): AnimationClip {
  const copy = clip.clone();
  const names = [root.name, findHipsBone(root)?.name].filter((name) => !!name);
  const positions = copy.tracks.filter(({ name }) => name.endsWith(POSITION));
  const pinned = positions.filter(({ name, values }) => {
    const path = name.slice(0, -POSITION.length);
    return values.length >= 3 && [path, path.split(/[/|]/).at(-1)].some((part) => names.includes(part));
  });
  for (const track of pinned) pin(track);
  if (pinned.length > 0) return copy;

  const [farthest] = positions
    .filter(({ values }) => values.length >= 6)
    .map((track) => ({ track, distance: distanceOf(track) }))
    .sort((one, other) => other.distance - one.distance);
  if (farthest && farthest.distance > 0.00001) pin(farthest.track);
  return copy;
}
