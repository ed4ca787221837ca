// A low-poly tower with a random outline, as a binary glTF file.
import { hsl } from './landscape';
import { random } from './random';

const SIDES = 8;
const RINGS = 7;
const HEIGHT = 2;

type Point = [number, number, number];

export function buildModel(name: string): Buffer {
  const next = random(name);
  // The last ring has no radius and forms the tip. The others lie between 0.35 and 0.8.
  const radii = Array.from({ length: RINGS }, (_, ring) => (ring === RINGS - 1 ? 0 : 0.35 + next() * 0.45));
  // A side equal to SIDES is a full turn and meets side 0, which closes the ring.
  const corner = (ring: number, side: number): Point => {
    const angle = (side / SIDES) * Math.PI * 2;
    const radius = radii[ring]!;
    return [Math.cos(angle) * radius, (ring / (RINGS - 1)) * HEIGHT, -Math.sin(angle) * radius];
  };

  const triangles: Point[][] = [];
  for (let side = 0; side < SIDES; side++) {
    // The floor runs the other way round than the walls, so that its front faces down. Swapping
    // two corners would turn a face inside out.
    triangles.push([[0, 0, 0], corner(0, side + 1), corner(0, side)]);
    for (let ring = 0; ring < RINGS - 1; ring++) {
      const [a, b, c, d] = [
        corner(ring, side),
        corner(ring, side + 1),
        corner(ring + 1, side + 1),
        corner(ring + 1, side),
      ];
      triangles.push([a, b, c]);
      // Below the tip, c and d are the same point, so the second triangle would have no area. That
      // leaves 12 triangles for each side, 96 in all.
      if (ring < RINGS - 2) triangles.push([a, c, d]);
    }
  }

  const positions = new Float32Array(triangles.flat(2));
  // Repeats the normal for the three corners of its triangle. Corners aren't shared between
  // triangles, which keeps the faces flat when lit.
  const normals = new Float32Array(triangles.flatMap((triangle) => Array(3).fill(normalOf(triangle)).flat()));
  const widest = Math.max(...radii);
  // glTF expects linear colour factors, and the power of 2.2 approximates the conversion from
  // sRGB.
  const colour = hsl(next() * 360, 0.55, 0.5).map((channel) => (channel / 255) ** 2.2);
  // Counts corners, not numbers: 96 triangles give 288.
  const count = triangles.length * 3;
  return glb(
    {
      asset: { version: '2.0', generator: 'Quorvel stand-in service' },
      scene: 0,
      scenes: [{ nodes: [0] }],
      nodes: [{ name: 'Tower', mesh: 0 }],
      meshes: [{ primitives: [{ attributes: { POSITION: 0, NORMAL: 1 }, material: 0 }] }],
      materials: [
        {
          name: 'Stone',
          pbrMetallicRoughness: { baseColorFactor: [...colour, 1], metallicFactor: 0, roughnessFactor: 0.8 },
        },
      ],
      accessors: [
        {
          bufferView: 0,
          componentType: 5126,
          count,
          type: 'VEC3',
          min: [-widest, 0, -widest],
          max: [widest, HEIGHT, widest],
        },
        { bufferView: 1, componentType: 5126, count, type: 'VEC3' },
      ],
      bufferViews: [
        { buffer: 0, byteOffset: 0, byteLength: positions.byteLength, target: 34_962 },
        { buffer: 0, byteOffset: positions.byteLength, byteLength: normals.byteLength, target: 34_962 },
      ],
      buffers: [{ byteLength: positions.byteLength + normals.byteLength }],
    },
    Buffer.concat([Buffer.from(positions.buffer), Buffer.from(normals.buffer)]),
  );
}

function normalOf([a, b, c]: Point[]): Point {
  const [ux, uy, uz] = [0, 1, 2].map((axis) => b![axis]! - a![axis]!) as Point;
  const [vx, vy, vz] = [0, 1, 2].map((axis) => c![axis]! - a![axis]!) as Point;
  const normal: Point = [uy * vz - uz * vy, uz * vx - ux * vz, ux * vy - uy * vx];
  // A triangle without area has length 0; dividing by 1 instead avoids NaN.
  const length = Math.hypot(...normal) || 1;
  return normal.map((value) => value / length) as Point;
}

function glb(description: object, binary: Buffer): Buffer {
  const text = JSON.stringify(description);
  // Sections must be multiples of 4 bytes long, so 61 characters are padded with spaces to 64.
  // Counting characters is right as long as the description is plain ASCII. The binary part needs
  // no padding, being made of 4-byte floats.
  const json = Buffer.from(text.padEnd(Math.ceil(text.length / 4) * 4));
  const section = (type: number, content: Buffer) => {
    const head = Buffer.alloc(8);
    head.writeUInt32LE(content.length, 0);
    head.writeUInt32LE(type, 4);
    return Buffer.concat([head, content]);
  };
  const sections = [section(0x4e4f534a, json), section(0x004e4942, binary)];
  const head = Buffer.alloc(12);
  head.write('glTF', 0);
  head.writeUInt32LE(2, 4);
  // The total includes these 12 bytes and the 8-byte head that each section already carries.
  head.writeUInt32LE(12 + sections[0]!.length + sections[1]!.length, 8);
  return Buffer.concat([head, ...sections]);
}
