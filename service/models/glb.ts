// Reads and writes binary glTF: a description in JSON and the numbers that it speaks of.

export interface Material {
  name?: string;
  pbrMetallicRoughness?: { baseColorFactor?: number[]; metallicFactor?: number; roughnessFactor?: number };
  /**
   * Keeps whatever else a material holds, so that it survives reading, painting and writing.
   */
  [more: string]: unknown;
}

/** The parts of the format that are read or written here. */
export interface Gltf {
  asset: { version: string; generator?: string };
  scene: number;
  scenes: { nodes: number[] }[];
  nodes: { name?: string; mesh?: number }[];
  meshes: {
    name?: string;
    primitives: { attributes: Record<string, number>; indices?: number; material?: number }[];
  }[];
  materials: Material[];
  accessors: {
    bufferView: number;
    componentType: number;
    count: number;
    type: string;
    min?: number[];
    max?: number[];
  }[];
  bufferViews: { buffer: number; byteOffset?: number; byteLength: number; target?: number }[];
  /**
   * Both writers put a single new entry in place of this list, so what a model holds here while in
   * memory does not reach the file.
   */
  buffers: { byteLength: number; uri?: string }[];
}

export interface Model {
  gltf: Gltf;
  binary: Uint8Array;
}

const JSON_PART = 0x4e4f534a;
const BINARY_PART = 0x004e4942;

/**
 * Relies on the JSON part coming first and the binary part right after it. With 100 bytes of JSON,
 * the text fills bytes 20 to 119, the length of the binary part stands at 120 and its content
 * begins at 128. A file that ends after the JSON makes the second length read throw.
 */
export function readGlb(file: Buffer): Model {
  const length = file.readUInt32LE(12);
  const gltf = JSON.parse(file.toString('utf8', 20, 20 + length)) as Gltf;
  const start = 20 + length + 8;
  // This is a view of `file` and not a copy, so changing one changes the other. It includes any
  // filler at the end of the part.
  return { gltf, binary: file.subarray(start, start + file.readUInt32LE(20 + length)) };
}

export function writeGlb({ gltf, binary }: Model): Buffer {
  const text = Buffer.from(JSON.stringify({ ...gltf, buffers: [{ byteLength: binary.length }] }));
  const part = (type: number, content: Uint8Array, filler: number) => {
    const head = Buffer.alloc(8);
    // The outer remainder keeps aligned content as it is: 10 bytes get 2 of filler, 8 bytes get
    // none. JSON is filled with spaces, which a parser skips.
    const padding = Buffer.alloc((4 - (content.length % 4)) % 4, filler);
    head.writeUInt32LE(content.length + padding.length, 0);
    head.writeUInt32LE(type, 4);
    return Buffer.concat([head, content, padding]);
  };
  const parts = [part(JSON_PART, text, 0x20), part(BINARY_PART, binary, 0)];
  const head = Buffer.alloc(12);
  head.write('glTF', 0);
  head.writeUInt32LE(2, 4);
  head.writeUInt32LE(12 + parts[0]!.length + parts[1]!.length, 8);
  return Buffer.concat([head, ...parts]);
}

/** The same as text, with the numbers inside. */
export const writeGltf = ({ gltf, binary }: Model): Buffer =>
  Buffer.from(
    JSON.stringify({
      ...gltf,
      buffers: [
        {
          byteLength: binary.length,
          uri: `data:application/octet-stream;base64,${Buffer.from(binary).toString('base64')}`,
        },
      ],
    }),
  );
