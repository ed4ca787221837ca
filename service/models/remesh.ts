// Builds a model anew from fewer triangles: corners that lie close together become one.
import type { Gltf, Material, Model } from './glb';
import type { Surface } from './surface';

/**
 * The first range spans a factor of 1000. Ten halvings on a logarithmic scale bring both ends to
 * within about 0.7 percent of each other.
 */
const SEARCHES = 10;
/**
 * Three such numbers take 42 bits, which a double holds exactly. At the finest size, corners have
 * to lie within about four times the model's size from the origin, or cell numbers would run into
 * each other.
 */
const CELLS_ALONG = 2 ** 14;

/** Leaves as many faces as are allowed, or a few less. */
export function remesh(surface: Surface, materials: Material[], name: string, mostFaces: number): Model {
  const size = sizeOf(surface.positions);
  // A binary search between cells that are too fine and too coarse.
  let [fine, coarse] = [size / 2000, size / 2];
  for (let search = 0; search < SEARCHES; search++) {
    // The geometric mean halves the ratio rather than the distance: for a size of 2 the search
    // goes from 0.001 and 1 to about 0.032.
    const middle = Math.sqrt(fine * coarse);
    // `coarse` moves only to sizes that keep within `mostFaces`, which is why it is the one used
    // in the end. Its starting value is taken without a try.
    if (facesOf(cellsOf(surface.positions, middle)).size > mostFaces) fine = middle;
    else coarse = middle;
  }
  return buildModel(name, materials, merged(surface, coarse));
}

interface Face {
  /** The name of its material. */
  material: string;
  /**
   * Three points of three numbers, in the order that decides which side is the front.
   */
  corners: number[][];
}

/**
 * The longest side of the box around the model, or 0 when there are no positions.
 */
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

/** The cell that each corner lies in, as one number. */
function cellsOf(positions: Float32Array, size: number): Float64Array {
  const cells = new Float64Array(positions.length / 3);
  for (let corner = 0; corner < cells.length; corner++) {
    let cell = 0;
    for (let axis = 0; axis < 3; axis++) {
      // Each axis is one digit to the base of 16384, shifted by half of it so that negative places
      // stay positive. With a size of 1, the corner (1, 0, -1) has the digits 8193, 8192 and 8191.
      cell = cell * CELLS_ALONG + Math.round(positions[corner * 3 + axis]! / size) + CELLS_ALONG / 2;
    }
    cells[corner] = cell;
  }
  return cells;
}

/** The first corner of every face that is left. Those that fall together count once. */
function facesOf(cells: Float64Array): Map<string, number> {
  const faces = new Map<string, number>();
  for (let first = 0; first < cells.length; first += 3) {
    // `slice` copies, so sorting leaves `cells` in order. Faces with cells 7 3 9 and 9 7 3 both
    // get the key `3 7 9`, whichever way they face, and the later one is kept.
    const [a, b, c] = cells.slice(first, first + 3).sort();
    // After sorting, equal cells are neighbours, so two comparisons find every face that has
    // shrunk to a line or a point.
    if (a !== b && b !== c) faces.set(`${a} ${b} ${c}`, first);
  }
  return faces;
}

/** Every cell has one corner, in the middle of those that were there. */
function merged({ positions, materials }: Surface, size: number): Face[] {
  // The same cells as in the search, so the number of faces is the one that was found to fit.
  const cells = cellsOf(positions, size);
  const middles = new Map<number, { sum: number[]; count: number }>();
  for (const [corner, cell] of cells.entries()) {
    const known = middles.get(cell) ?? { sum: [0, 0, 0], count: 0 };
    // Corners of faces that vanish count too, and a point shared by several triangles counts once
    // for each of them.
    for (const axis of [0, 1, 2]) known.sum[axis]! += positions[corner * 3 + axis]!;
    known.count += 1;
    middles.set(cell, known);
  }
  return Array.from(facesOf(cells).values(), (first) => ({
    material: materials[first / 3]!,
    corners: Array.from(cells.subarray(first, first + 3), (cell) => {
      // `cells` still has the corners in their first order, so a face keeps its front. The sorted
      // order of the key would lose that.
      const { sum, count } = middles.get(cell)!;
      return sum.map((value) => value / count);
    }),
  }));
}

/**
 * The cross product of two edges: (0,0,0), (1,0,0), (0,1,0) gives (0,0,1). A face without area
 * gives zeros instead of a division by zero.
 */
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
  // Appends a list of points to the binary and returns the index of its accessor. `length` is the
  // offset of the next list, so it may grow only after the view has been noted.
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
    // Faces find their material by name, so names have to be unique, and faces whose name is not
    // in the list are left out.
    const own = faces.filter((face) => face.material === known);
    // Without points the smallest and largest values would be infinite, which JSON writes as
    // `null`.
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
