import { readFileSync } from 'node:fs';
import { AnimationMixer, type Group, SkinnedMesh, Vector3 } from 'three';
import { FBXLoader } from 'three/examples/jsm/loaders/FBXLoader.js';
import { USDLoader } from 'three/examples/jsm/loaders/USDLoader.js';
import { expect, it } from 'vitest';
import { artFile } from '../generation/art';
import { convert } from './exports';
import { readGlb } from './glb';
import { loadScene, meshesOf } from './surface';

/** Where one corner of every mesh is at a moment of the first clip. */
function cornersAt(scene: Group, clips: Group['animations'], seconds: number, scale: number): Vector3[] {
  const mixer = new AnimationMixer(scene);
  if (clips[0]) mixer.clipAction(clips[0]).play();
  mixer.setTime(seconds);
  scene.updateMatrixWorld(true);
  return meshesOf(scene).map((mesh) => {
    const corner = mesh.geometry.index?.getX(30) ?? 30;
    const point = new Vector3().fromBufferAttribute(mesh.geometry.attributes.position!, corner);
    if (mesh instanceof SkinnedMesh) mesh.applyBoneTransform(corner, point);
    return point.applyMatrix4(mesh.matrixWorld).multiplyScalar(scale);
  });
}

const read = {
  fbx: (bytes: ArrayBuffer) => new FBXLoader().parse(bytes, ''),
  usdz: (bytes: ArrayBuffer) => new USDLoader().parse(bytes),
};

it.each([
  ['fbx', 'sky-courier', 0.01],
  ['fbx', 'lantern-keeper-rigged', 0.01],
  ['fbx', 'sky-courier-walk', 0.01],
  ['usdz', 'sky-courier', 1],
  ['usdz', 'lantern-keeper-rigged', 1],
  ['usdz', 'sky-courier-walk', 1],
] as const)('writes as .%s a %s that looks and moves like the original', async (format, name, scale) => {
  const model = readGlb(readFileSync(artFile(`models/${name}.glb`)));
  const original = await loadScene(model);
  const written = read[format](Uint8Array.from(await convert(model, format)).buffer);
  expect(written.animations).toHaveLength(original.animations.length);
  const coloursOf = (scene: Group) => meshesOf(scene).map(({ material }) => material.color.getHexString());
  expect(coloursOf(written)).toEqual(coloursOf(original.scene));
  for (const seconds of [0, 0.3]) {
    const expected = cornersAt(original.scene, original.animations, seconds, 1);
    const found = cornersAt(written, written.animations, seconds, scale);
    expect(found).toHaveLength(expected.length);
    for (const [index, point] of found.entries()) expect(point.distanceTo(expected[index]!)).toBeLessThan(0.002);
  }
});
