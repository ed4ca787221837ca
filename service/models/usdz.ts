// Writes a scene as a USDZ package: a text file of everything, with the skeleton and what it does.
import { strToU8, zipSync } from 'fflate';
import {
  type AnimationClip,
  AnimationMixer,
  Bone,
  type Group,
  type Matrix4,
  Quaternion,
  type Skeleton,
  SkinnedMesh,
  Vector3,
} from 'three';
import { meshesOf, type PaintedMesh } from './surface';

const FRAMES_A_SECOND = 30;
/** Programs read a package's file where it lies, and it has to begin at such a place. */
const ALIGNMENT = 64;
/**
 * The length of this name counts in the filler below, so the data stays aligned when the name
 * changes.
 */
const FILE = 'model.usda';

const list = (items: string[]) => `[${items.join(', ')}]`;
/**
 * The way back through `Number` drops needless zeros and exponents: 0.5 stays `0.5`, and 1e-7
 * becomes `0`.
 */
const tuple = (values: number[]) => `(${values.map((value) => Number(value.toFixed(5))).join(', ')})`;
/** `size` values at a time. */
const tuples = (values: ArrayLike<number>, size: number) =>
  Array.from({ length: values.length / size }, (_, at) =>
    tuple(Array.from({ length: size }, (_, part) => values[at * size + part]!)),
  );
/**
 * three.js stores columns and USD writes rows for vectors that stand on the left, so the sixteen
 * numbers have the same order in both and need no transposing.
 */
const matrices = (all: Matrix4[]) => list(all.map(({ elements }) => `(${tuples(elements, 4).join(', ')})`));
const block = (head: string, lines: string[]) => `${head}\n{\n${lines.join('\n')}\n}`;
/** Readers want it on lines of its own. */
const noted = (what: string, ...notes: string[]) => `${what} (\n${notes.join('\n')}\n)`;
const schemas = (...names: string[]) => `prepend apiSchemas = ${list(names.map((name) => `"${name}"`))}`;

/**
 * Writes only the first clip, and only the skeleton of the first skinned mesh. With a clip and a
 * skeleton, the scene is left in the clip's last pose.
 */
export function writeUsdz(scene: Group, clips: AnimationClip[]): Buffer {
  const meshes = meshesOf(scene);
  const skinned = meshes.find((mesh) => mesh instanceof SkinnedMesh);
  // One entry for each material object, however many meshes share it. The place in this list
  // becomes the number in `Material_0`, which `writeMesh` refers to.
  const materials = [...new Set(meshes.map(({ material }) => material))];
  const [clip] = clips;
  const frames = clip ? Math.round(clip.duration * FRAMES_A_SECOND) : 0;
  // The skeleton has to come last: sampling the clip moves the scene, and `writeMesh` reads the
  // world matrices of meshes without a skin.
  const parts = [
    ...materials.map(writeMaterial),
    ...meshes.map((mesh, index) => writeMesh(mesh, index, materials.indexOf(mesh.material))),
    ...(skinned ? [writeSkeleton(skinned.skeleton, clip && { clip, scene, frames })] : []),
  ];
  const head = noted(
    '#usda 1.0\n',
    'defaultPrim = "Model"',
    'metersPerUnit = 1',
    'upAxis = "Y"',
    'startTimeCode = 0',
    `endTimeCode = ${frames}`,
    `timeCodesPerSecond = ${FRAMES_A_SECOND}`,
  );
  // USD applies skinning only below a `SkelRoot`; a model without a skeleton gets a plain `Xform`.
  const text = strToU8(`${head}\n${block(`def ${skinned ? 'SkelRoot' : 'Xform'} "Model"`, parts)}\n`);
  // Before the data come 30 bytes of header, the name, and 4 bytes that announce the filler.
  const filler = new Uint8Array(ALIGNMENT - ((30 + FILE.length + 4) % ALIGNMENT));
  // Level 0 stores the text uncompressed, as USDZ demands. The header, a name of 10 letters and
  // the 4 bytes make 44, so 20 bytes of filler let the data begin at 64.
  return Buffer.from(zipSync({ [FILE]: [text, { level: 0, extra: { 12345: filler } }] }));
}

function writeMaterial({ color, roughness, metalness }: PaintedMesh['material'], index: number): string {
  const surface = block('def Shader "Surface"', [
    'uniform token info:id = "UsdPreviewSurface"',
    `color3f inputs:diffuseColor = ${tuple(color.toArray())}`,
    `float inputs:roughness = ${roughness}`,
    `float inputs:metallic = ${metalness}`,
    'token outputs:surface',
  ]);
  // The path repeats the names `Model`, `Material_` with its number and `Surface`; renaming one of
  // them breaks the connection.
  const output = `token outputs:surface.connect = </Model/Material_${index}/Surface.outputs:surface>`;
  return block(`def Material "Material_${index}"`, [output, surface]);
}

function writeMesh(mesh: PaintedMesh, index: number, material: number): string {
  const isSkinned = mesh instanceof SkinnedMesh;
  // A skin is in the space of its skeleton already.
  const geometry = isSkinned ? mesh.geometry : mesh.geometry.clone().applyMatrix4(mesh.matrixWorld);
  const { position, normal, skinIndex, skinWeight } = geometry.attributes;
  // Without an index, every three points in a row make a triangle.
  const corners = geometry.index?.array ?? Uint32Array.from({ length: position!.count }, (_, corner) => corner);
  const lines = [
    'uniform token subdivisionScheme = "none"',
    `int[] faceVertexCounts = ${list(Array(corners.length / 3).fill('3'))}`,
    `int[] faceVertexIndices = ${list(Array.from(corners, String))}`,
    `point3f[] points = ${list(tuples(position!.array, 3))}`,
    noted(`normal3f[] normals = ${list(tuples(normal!.array, 3))}`, 'interpolation = "vertex"'),
    `rel material:binding = </Model/Material_${material}>`,
  ];
  if (isSkinned) {
    const ofCorner = ['elementSize = 4', 'interpolation = "vertex"'];
    // `getComponent` gives fractions even where weights are stored as normalised integers, which
    // the raw array would not.
    const weights = Array.from({ length: skinWeight!.count }, (_, corner) =>
      [0, 1, 2, 3].map((place) => Number(skinWeight!.getComponent(corner, place).toFixed(5))),
    );
    lines.push(
      noted(`int[] primvars:skel:jointIndices = ${list(Array.from(skinIndex!.array, String))}`, ...ofCorner),
      noted(`float[] primvars:skel:jointWeights = ${list(weights.flat().map(String))}`, ...ofCorner),
      'rel skel:skeleton = </Model/Skeleton>',
    );
  }
  const binding = schemas('MaterialBindingAPI', ...(isSkinned ? ['SkelBindingAPI'] : []));
  return block(noted(`def Mesh "Part_${index}"`, binding), lines);
}

interface Movement {
  clip: AnimationClip;
  scene: Group;
  frames: number;
}

function writeSkeleton({ bones, boneInverses }: Skeleton, movement: Movement | undefined): string {
  // USD reads the tree of joints from these paths: a bone `Left leg` below `Hip` becomes
  // `Hip/Left_leg`. Bones with one parent need names that still differ after the replacement.
  const pathOf = (bone: Bone): string =>
    (bone.parent instanceof Bone ? `${pathOf(bone.parent)}/` : '') + bone.name.replace(/\W/g, '_');
  // The order of `bones` is the one that the joint indices of the skin point into. Transforms and
  // samples below follow it too.
  const joints = `uniform token[] joints = ${list(bones.map((bone) => `"${pathOf(bone)}"`))}`;
  /** To the joint above, or to the model where there is none. */
  const places = () => bones.map((bone) => (bone.parent instanceof Bone ? bone.matrix : bone.matrixWorld).clone());
  // The inverses lead from the mesh to the bone, so inverting them gives the bind pose; cloning
  // matters because `invert` works in place. The rest pose has to be read here, before the mixer
  // moves any bone.
  const lines = [
    joints,
    `uniform matrix4d[] bindTransforms = ${matrices(boneInverses.map((inverse) => inverse.clone().invert()))}`,
    `uniform matrix4d[] restTransforms = ${matrices(places())}`,
  ];
  if (movement) {
    const { clip, scene, frames } = movement;
    const mixer = new AnimationMixer(scene);
    mixer.clipAction(clip).play();
    // Both ends are included: a clip of 2 seconds has 60 frames and 61 samples, the last of them
    // taken at 1.9999 seconds.
    const samples = Array.from({ length: frames + 1 }, (_, frame) => {
      // At its very end the clip would loop.
      mixer.setTime(Math.min(frame / FRAMES_A_SECOND, clip.duration - 1e-4));
      // The mixer changes only position, rotation and scale. Without this step `places` would
      // return the matrices of the pose before.
      scene.updateMatrixWorld(true);
      return places().map(decompose);
    });
    // The frame number serves as the time code, which fits because the head declares the same
    // number of codes a second.
    const sampled = (part: 'move' | 'turn' | 'size') =>
      `{\n${samples.map((pose, frame) => `${frame}: ${list(pose.map((joint) => tuple(joint[part])))},`).join('\n')}\n}`;
    lines.push(
      'rel skel:animationSource = </Model/Skeleton/Movement>',
      block('def SkelAnimation "Movement"', [
        joints,
        `float3[] translations.timeSamples = ${sampled('move')}`,
        `quatf[] rotations.timeSamples = ${sampled('turn')}`,
        `half3[] scales.timeSamples = ${sampled('size')}`,
      ]),
    );
  }
  return block(noted('def Skeleton "Skeleton"', schemas('SkelBindingAPI')), lines);
}

function decompose(place: Matrix4) {
  const [move, turn, size] = [new Vector3(), new Quaternion(), new Vector3()];
  place.decompose(move, turn, size);
  // three.js keeps w last in a quaternion, while USD text puts it first: no turn at all is (1, 0,
  // 0, 0).
  return { move: move.toArray(), turn: [turn.w, turn.x, turn.y, turn.z], size: size.toArray() };
}
