// Builds a model anew from fewer triangles: corners that lie close together become one.
import type { Gltf, Material, Model } from './glb';
import type { Surface } from './surface';

/** However many faces are allowed, people want to see that there are fewer. */
const LARGEST_SHARE = 0.3;
const SEARCHES = 9;

export function remesh(surface: Surface, materials: Material[], name: string, mostFaces: number): Model {
  const wanted = Math.min(mostFaces, Math.round(surface.materials.length * LARGEST_SHARE));
  const size = sizeOf(surface.positions);
  // Between cells that are too fine and too coarse.
  let [fine, coarse] = [size / 2000, size / 2];
  for (let search = 0; search < SEARCHES; search++) {
    const middle = Math.sqrt(fine * coarse);
    if (merged(surface, middle).length > wanted) fine = middle;
    else coarse = middle;
  }
  return buildModel(name, materials, merged(surface, coarse));
}

interface Face {
  /** The name of its material. */
  material: string;
  corners: number[][];
}

function sizeOf(positions: Float32Array): number {
  let largest = 0;
  for (const axis of [0, 1, 2]) {
    let [low, high] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
    for (let at = axis; at < positions.length; at += 3) {
      low = Math.min(low, positions[at]!);
      high = Math.max(high, positions[at]!);
    }
    largest = Math.max(largest, high - low);
  }
  return largest;
}

function merged({ positions, materials }: Surface, cell: number): Face[] {
  const cells = new Map<string, { sum: number[]; count: number }>();
  const keys: string[] = [];
  for (let at = 0; at < positions.length; at += 3) {
    const point = [positions[at]!, positions[at + 1]!, positions[at + 2]!];
    const key = point.map((value) => Math.round(value / cell)).join(' ');
    const known = cells.get(key) ?? { sum: [0, 0, 0], count: 0 };
    for (const axis of [0, 1, 2]) known.sum[axis]! += point[axis]!;
    known.count += 1;
    cells.set(key, known);
    keys.push(key);
  }
  const faces = new Map<string, Face>();
  for (let triangle = 0; triangle < materials.length; triangle++) {
    const corners = keys.slice(triangle * 3, triangle * 3 + 3);
    if (new Set(corners).size < 3) continue;
    const points = corners.map((key) => {
      const { sum, count } = cells.get(key)!;
      return sum.map((value) => value / count);
    });
    faces.set([...corners].sort().join('|'), { material: materials[triangle]!, corners: points });
  }
  return [...faces.values()];
}

function normalOf([a, b, c]: number[][]): number[] {
  const [ux, uy, uz] = [0, 1, 2].map((axis) => b![axis]! - a![axis]!) as [number, number, number];
  const [vx, vy, vz] = [0, 1, 2].map((axis) => c![axis]! - a![axis]!) as [number, number, number];
  const normal = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  const length = Math.hypot(...normal) || 1;
  return normal.map((value) => value / length);
}

function buildModel(name: string, materials: Material[], faces: Face[]): Model {
  const parts: Buffer[] = [];
  let length = 0;
  const gltf: Gltf = {
    asset: { version: '2.0', generator: 'Quorvel stand-in service' },
    scene: 0,
    scenes: [{ nodes: [0] }],
    nodes: [{ name, mesh: 0 }],
    meshes: [{ name, primitives: [] }],
    materials,
    accessors: [],
    bufferViews: [],
    buffers: [],
  };
  const add = (numbers: number[]): number => {
    const values = Float32Array.from(numbers);
    const bytes = Buffer.from(values.buffer);
    gltf.bufferViews.push({ buffer: 0, byteOffset: length, byteLength: bytes.length, target: 34_962 });
    const along = (axis: number) => values.filter((_, index) => index % 3 === axis);
    gltf.accessors.push({
      bufferView: gltf.bufferViews.length - 1,
      componentType: 5126,
      count: values.length / 3,
      type: 'VEC3',
      min: [0, 1, 2].map((axis) => along(axis).reduce((low, value) => Math.min(low, value), Number.POSITIVE_INFINITY)),
      max: [0, 1, 2].map((axis) =>
        along(axis).reduce((high, value) => Math.max(high, value), Number.NEGATIVE_INFINITY),
      ),
    });
    parts.push(bytes);
    length += bytes.length;
    return gltf.accessors.length - 1;
  };
  for (const [material, { name: known }] of materials.entries()) {
    const own = faces.filter((face) => face.material === known);
    if (own.length === 0) continue;
    gltf.meshes[0]!.primitives.push({
      attributes: {
        POSITION: add(own.flatMap(({ corners }) => corners.flat())),
        NORMAL: add(own.flatMap(({ corners }) => Array(3).fill(normalOf(corners)).flat())),
      },
      material,
    });
  }
  return { gltf, binary: Buffer.concat(parts) };
}
