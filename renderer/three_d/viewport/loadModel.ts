import { type AnimationClip, Box3, Group, LoadingManager, type Object3D, type SkinnedMesh, Vector3 } from 'three';
import { MeshoptDecoder } from 'three/examples/jsm/libs/meshopt_decoder.module.js';
import { DRACOLoader } from 'three/examples/jsm/loaders/DRACOLoader.js';
import { FBXLoader } from 'three/examples/jsm/loaders/FBXLoader.js';
import { GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { takeModel } from './readModels';

export interface LoadedModel {
  root: Object3D;
  clips: AnimationClip[];
  isGltf: boolean;
  /** Settles when pictures that come after the model are there. */
  pictures?: Promise<void>;
}

export type LoadModel = (url: string) => Promise<LoadedModel>;

type ModelFormat = 'gltf' | 'fbx';

/** The name behind "#" tells the format of addresses that have no file name of their own. */
export function detectModelFormat(url: string): ModelFormat {
  let name = url;
  try {
    const { hash, pathname } = new URL(url, 'http://model.invalid');
    name = hash.length > 1 ? decodeURIComponent(hash.slice(1)) : pathname;
  } catch {
    // Not a valid address: all of it counts as the name.
  }
  return /\.fbx$/i.test(name) ? 'fbx' : 'gltf';
}

export const loadModel: LoadModel = async (url) => {
  const read = takeModel(url);
  if (detectModelFormat(url) === 'fbx') {
    const manager = new LoadingManager();
    /** Of pictures inside the file. The loader never lets go of them, and the browser would keep every picture. */
    const objectUrls = new Set<string>();
    manager.setURLModifier((address) => {
      if (address.startsWith('blob:') && address !== url) objectUrls.add(address);
      return address;
    });
    const pictures = new Promise<void>((resolve) => {
      manager.onLoad = () => {
        for (const address of objectUrls) URL.revokeObjectURL(address);
        resolve();
      };
    });
    const loader = new FBXLoader(manager);
    return { root: read ? loader.parse(read, '') : await loader.loadAsync(url), clips: [], isGltf: false, pictures };
  }
  const draco = new DRACOLoader();
  try {
    const loader = new GLTFLoader().setDRACOLoader(draco).setMeshoptDecoder(MeshoptDecoder);
    const { scene, animations } = await (read ? loader.parseAsync(read, '') : loader.loadAsync(url));
    scene.traverse((object) => {
      // A moving body leaves the box that it was measured in.
      if ((object as SkinnedMesh).isSkinnedMesh) object.frustumCulled = false;
    });
    return { root: scene, clips: animations, isGltf: true };
  } finally {
    // Its workers hold tens of megabytes.
    draco.dispose();
  }
};

export function refreshSkinnedSkeletons(root: Object3D): void {
  root.updateWorldMatrix(true, false);
  // Skinned meshes refresh their inverse bind matrix only here, not in `updateWorldMatrix`.
  root.updateMatrixWorld(true);
  root.traverse((object) => {
    if ((object as SkinnedMesh).isSkinnedMesh) (object as SkinnedMesh).skeleton.update();
  });
}

/** By its vertices as they are posed. */
export function measure(object: Object3D): { box: Box3; size: Vector3; extent: number } {
  const box = new Box3().setFromObject(object, true);
  const size = box.getSize(new Vector3());
  return { box, size, extent: Math.max(size.x, size.y, size.z) };
}

const LARGEST_SIDE = 2;
export const scaleFor = (extent: number): number => LARGEST_SIDE / Math.max(extent, 0.0001);

/** The model in two groups: the outer one is scaled and moved, the inner one turned. */
export function wrapModel(root: Object3D, name: string, isTurned: boolean): { layout: Group; orientation: Group } {
  const orientation = new Group();
  orientation.name = name.replace('Layout', 'Orientation').replace(/:.*/, 'Orientation');
  orientation.rotation.y = isTurned ? -Math.PI / 2 : 0;
  orientation.add(root);
  const layout = new Group();
  layout.name = name;
  layout.add(orientation);
  refreshSkinnedSkeletons(layout);
  return { layout, orientation };
}
