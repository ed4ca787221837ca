// A model as a scene, and its surface as plain triangles, as they stand there.
import { type Group, Mesh, type MeshStandardMaterial, Vector3 } from 'three';
import { type GLTF, GLTFLoader } from 'three/examples/jsm/loaders/GLTFLoader.js';
import { type Model, writeGlb } from './glb';

/** Three corners a triangle, three numbers a corner. */
export interface Surface {
  positions: Float32Array;
  normals: Float32Array;
  /** One for each corner, from 0 to 1, linear. */
  colours: Float32Array;
  /** Of each triangle: the name of its material. */
  materials: string[];
}

/**
 * Goes through a GLB in memory, so the scene is what the loader makes of the model as it would be
 * written.
 */
export async function loadScene(model: Model): Promise<GLTF> {
  const file = writeGlb(model);
  // A Buffer can be a window on a larger piece of memory. The slice gives the loader exactly the
  // file's bytes.
  const bytes = file.buffer.slice(file.byteOffset, file.byteOffset + file.length) as ArrayBuffer;
  const loaded = await new GLTFLoader().parseAsync(bytes, '');
  // three.js otherwise does this when it renders. `surfaceOf` and the USDZ writer read
  // `matrixWorld` without rendering.
  loaded.scene.updateMatrixWorld(true);
  return loaded;
}

export type PaintedMesh = Mesh<Mesh['geometry'], MeshStandardMaterial>;

export function meshesOf(scene: Group): PaintedMesh[] {
  const meshes: PaintedMesh[] = [];
  scene.traverse((part) => {
    if (part instanceof Mesh) meshes.push(part as PaintedMesh);
  });
  return meshes;
}

/**
 * Writes shared corners out again for each triangle: a square of four points and six indices gives
 * 18 position numbers and two material names. A mesh is placed by its own matrix; the pose of a
 * skeleton is not applied.
 */
export function surfaceOf(scene: Group): Surface {
  const [positions, normals, colours]: [number[], number[], number[]] = [[], [], []];
  const materials: string[] = [];
  const point = new Vector3();
  for (const mesh of meshesOf(scene)) {
    const { position, normal, color } = mesh.geometry.attributes;
    const order = mesh.geometry.index?.array ?? Uint32Array.from({ length: position!.count }, (_, index) => index);
    const { r, g, b } = mesh.material.color;
    for (const corner of order) {
      point.fromBufferAttribute(position!, corner).applyMatrix4(mesh.matrixWorld);
      positions.push(point.x, point.y, point.z);
      // Leaves out the shift of the matrix and brings the result back to length 1.
      point.fromBufferAttribute(normal!, corner).transformDirection(mesh.matrixWorld);
      normals.push(point.x, point.y, point.z);
      // The material's colour times that of the corner, which counts as white where there is none:
      // 0.8 and 0.5 give 0.4.
      colours.push(r * (color?.getX(corner) ?? 1), g * (color?.getY(corner) ?? 1), b * (color?.getZ(corner) ?? 1));
    }
    for (let corner = 0; corner < order.length; corner += 3) materials.push(mesh.material.name);
  }
  return {
    positions: Float32Array.from(positions),
    normals: Float32Array.from(normals),
    colours: Float32Array.from(colours),
    materials,
  };
}
