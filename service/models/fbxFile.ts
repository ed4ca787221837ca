// Binary FBX files: a tree of named nodes, each with its values.
import { deflateSync } from 'node:zlib';

type List = Uint8Array | Int32Array | BigInt64Array | Float32Array | Float64Array;
/**
 * Keyed by the name that `Symbol.toStringTag` gives a typed array, which is how `encodeValue`
 * finds the letter for a list.
 */
const LISTS = { Uint8Array: 'R', Int32Array: 'i', BigInt64Array: 'l', Float32Array: 'f', Float64Array: 'd' } as const;
/** A plain number is a whole one. */
export type FbxValue = number | Double | bigint | string | List;

/**
 * JavaScript has one type for numbers, so this wrapper is what tells a float from a whole number:
 * `1` is written as `I` with four bytes, `new Double(1)` as `D` with eight.
 */
export class Double {
  constructor(readonly value: number) {}
}

export interface FbxNode {
  name: string;
  values: FbxValue[];
  /** Objects have some, if only none. */
  parts?: FbxNode[] | undefined;
}

/**
 * Versions below 7500 keep node positions in 32 bits, as `encodeNodes` writes them. A higher
 * number here would need wider fields and a longer closing record.
 */
const VERSION = 7400;
/** Programs check that a file's name, its date and its end belong together. */
const FILE_ID = Buffer.from('28b32aebb624ccc2bfc8b02aa92bfcf1', 'hex');
const CREATED = '1970-01-01 10:00:00:000';
const FOOT = Buffer.from('fabcab09d0c8d466b176fb831cf7267e', 'hex');
const END = Buffer.from('f85a8c6adef5d97eece90ce3758f290b', 'hex');
/** Closes a list of nodes. */
const NO_NODE = Buffer.alloc(13);

const uint32 = (...values: number[]) => Buffer.from(Uint32Array.from(values).buffer);
const sized = (bytes: Uint8Array) => Buffer.concat([uint32(bytes.length), bytes]);

function encodeValue(value: FbxValue): Buffer {
  // Takes the whole buffer, which is right only because each array given to it was just made for
  // one value.
  const scalar = (type: string, array: List) => Buffer.concat([Buffer.from(type), Buffer.from(array.buffer)]);
  if (typeof value === 'number') return scalar('I', Int32Array.of(value));
  if (typeof value === 'bigint') return scalar('L', BigInt64Array.of(value));
  if (value instanceof Double) return scalar('D', Float64Array.of(value.value));
  if (typeof value === 'string') return Buffer.concat([Buffer.from('S'), sized(Buffer.from(value))]);
  const type = LISTS[value[Symbol.toStringTag]];
  // A list may be a view of a larger buffer, so its offset and length have to be kept.
  const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  // Raw bytes carry only their length. Other lists carry the count of elements, a 1 for deflated
  // content, the deflated length and then the content.
  const content = type === 'R' ? [sized(bytes)] : [uint32(value.length, 1), sized(deflateSync(bytes))];
  return Buffer.concat([Buffer.from(type), ...content]);
}

/** Each node says where in the file it ends. */
function encodeNodes(nodes: FbxNode[], start: number): Buffer {
  const written: Buffer[] = [];
  let at = start;
  for (const { name, values, parts } of nodes) {
    const own = Buffer.concat(values.map(encodeValue));
    // The length takes one byte and counts characters, so names have to be ASCII and no longer
    // than 255.
    const head = Buffer.concat([Buffer.from([name.length]), Buffer.from(name), own]);
    // Children start after the 12 bytes of numbers and the head. An empty `parts` still writes the
    // closing record, a missing one writes nothing.
    const inner = parts ? encodeNodes(parts, at + 12 + head.length) : Buffer.alloc(0);
    // From 27, a node with a two-letter name and no values or parts ends at 27 + 12 + 3 = 42; with
    // empty `parts` it ends at 55.
    at += 12 + head.length + inner.length;
    written.push(uint32(at, values.length, own.length), head, inner);
  }
  return Buffer.concat([...written, NO_NODE]);
}

export function encodeFbx(nodes: FbxNode[]): Buffer {
  const start = Buffer.concat([Buffer.from('Kaydara FBX Binary  \0\x1a\0', 'latin1'), uint32(VERSION)]);
  const named = [
    { name: 'FileId', values: [FILE_ID] },
    { name: 'CreationTime', values: [CREATED] },
  ];
  const content = Buffer.concat([start, encodeNodes([...named, ...nodes], start.length), FOOT, uint32(0)]);
  // Content that already fills its last 16 bytes gets 16 more: a length of 100 gets 12, a length
  // of 112 gets 16.
  const padding = Buffer.alloc(16 - (content.length % 16));
  return Buffer.concat([content, padding, uint32(VERSION), Buffer.alloc(120), END]);
}
