// Writes a scene as a text FBX file, with its skeleton and what the skeleton does. Centimetres, y up.
import {
  type AnimationClip,
  Bone,
  Euler,
  type Group,
  Matrix4,
  type Object3D,
  Quaternion,
  SkinnedMesh,
  Vector3,
} from 'three';
import { meshesOf, type PaintedMesh } from './surface';

const CENTIMETRES = 100;
/** So many of the format's time units make a second. */
const SECOND = 46_186_158_000;

type Lines = (string | string[])[];

const block = (name: string, header: string, ...lines: Lines): string[] => [
  `${name}: ${header} {`,
  ...lines.flat().map((line) => `\t${line}`),
  '}',
];
const array = (name: string, numbers: ArrayLike<number>): string[] =>
  block(name, `*${numbers.length}`, `a: ${Array.from(numbers, (value) => Number(value.toFixed(6))).join(',')}`);

const triple = (name: string, type: string, values: number[]) =>
  `P: "${name}", "${type}", "", "A",${values.map((value) => Number(value.toFixed(6))).join(',')}`;

/** The format turns about x first, then y, then z. */
const degrees = (turn: Quaternion) =>
  new Euler()
    .setFromQuaternion(turn, 'ZYX')
    .toArray()
    .slice(0, 3)
    .map((angle) => ((angle as number) * 180) / Math.PI);

const inCentimetres = (matrix: Matrix4) =>
  matrix.clone().setPosition(new Vector3().setFromMatrixPosition(matrix).multiplyScalar(CENTIMETRES));

class FbxWriter {
  private readonly objects: string[][] = [];
  private readonly connections: string[] = [];
  private readonly models = new Map<Object3D, number>();
  private lastId = 1000;

  constructor(
    private readonly scene: Group,
    private readonly clips: AnimationClip[],
  ) {}

  write(): string {
    for (const part of this.scene.children) this.addNode(part, 0);
    for (const mesh of meshesOf(this.scene)) this.addMesh(mesh);
    for (const clip of this.clips) this.addClip(clip);
    const lines = [
      block('FBXHeaderExtension', '', 'FBXHeaderVersion: 1003', 'FBXVersion: 7400', 'Creator: "Quorvel"'),
      block(
        'GlobalSettings',
        '',
        'Version: 1000',
        block(
          'Properties70',
          '',
          'P: "UpAxis", "int", "Integer", "",1',
          'P: "UpAxisSign", "int", "Integer", "",1',
          'P: "FrontAxis", "int", "Integer", "",2',
          'P: "FrontAxisSign", "int", "Integer", "",1',
          'P: "CoordAxis", "int", "Integer", "",0',
          'P: "CoordAxisSign", "int", "Integer", "",1',
          'P: "UnitScaleFactor", "double", "Number", "",1',
        ),
      ),
      block('Objects', '', ...this.objects),
      block('Connections', '', ...this.connections),
    ];
    return `; FBX 7.4.0 project file\n${lines.flat().join('\n')}\n`;
  }

  private add(type: string, name: string, kind: string, ...lines: Lines): number {
    this.lastId += 1;
    this.objects.push(block(type, `${this.lastId}, "${type}::${name}", "${kind}"`, ...lines));
    return this.lastId;
  }

  private connect(child: number, parent: number, property?: string): void {
    this.connections.push(property ? `C: "OP",${child},${parent}, "${property}"` : `C: "OO",${child},${parent}`);
  }

  /** Meshes are placed by their corners; everything else keeps its place in the tree. */
  private addNode(part: Object3D, parent: number): void {
    if (meshesOf(part as Group).includes(part as PaintedMesh)) return;
    const id = this.add(
      'Model',
      part.name,
      part instanceof Bone ? 'LimbNode' : 'Null',
      'Version: 232',
      block(
        'Properties70',
        '',
        triple('Lcl Translation', 'Lcl Translation', part.position.clone().multiplyScalar(CENTIMETRES).toArray()),
        triple('Lcl Rotation', 'Lcl Rotation', degrees(part.quaternion)),
        triple('Lcl Scaling', 'Lcl Scaling', part.scale.toArray()),
      ),
    );
    this.models.set(part, id);
    this.connect(id, parent);
    for (const child of part.children) this.addNode(child, id);
  }

  private addMesh(mesh: PaintedMesh): void {
    const { position, normal } = mesh.geometry.attributes;
    const corners = mesh.geometry.index?.array ?? Uint32Array.from({ length: position!.count }, (_, index) => index);
    // A skin is in the space of its skeleton already.
    const place = mesh instanceof SkinnedMesh ? new Matrix4() : mesh.matrixWorld;
    const point = new Vector3();
    const points: number[] = [];
    for (let corner = 0; corner < position!.count; corner++) {
      points.push(
        ...point.fromBufferAttribute(position!, corner).applyMatrix4(place).multiplyScalar(CENTIMETRES).toArray(),
      );
    }
    const normals = Array.from(corners, (corner) =>
      point.fromBufferAttribute(normal!, corner).transformDirection(place).toArray(),
    ).flat();
    const geometry = this.add(
      'Geometry',
      mesh.name,
      'Mesh',
      array('Vertices', points),
      // The last corner of a polygon is told by its sign.
      array(
        'PolygonVertexIndex',
        Array.from(corners, (corner, index) => (index % 3 === 2 ? -corner - 1 : corner)),
      ),
      'GeometryVersion: 124',
      block(
        'LayerElementNormal',
        '0',
        'Version: 101',
        'Name: ""',
        'MappingInformationType: "ByPolygonVertex"',
        'ReferenceInformationType: "Direct"',
        array('Normals', normals),
      ),
      block(
        'LayerElementMaterial',
        '0',
        'Version: 101',
        'Name: ""',
        'MappingInformationType: "AllSame"',
        'ReferenceInformationType: "IndexToDirect"',
        array('Materials', [0]),
      ),
      block(
        'Layer',
        '0',
        'Version: 100',
        block('LayerElement', '', 'Type: "LayerElementNormal"', 'TypedIndex: 0'),
        block('LayerElement', '', 'Type: "LayerElementMaterial"', 'TypedIndex: 0'),
      ),
    );
    const model = this.add('Model', mesh.name, 'Mesh', 'Version: 232', 'Shading: T', 'Culling: "CullingOff"');
    const { color, roughness } = mesh.material;
    const material = this.add(
      'Material',
      mesh.material.name,
      '',
      'Version: 102',
      'ShadingModel: "phong"',
      block(
        'Properties70',
        '',
        triple('DiffuseColor', 'Color', color.clone().convertLinearToSRGB().toArray()),
        `P: "Shininess", "double", "Number", "",${Math.round(2 + 40 * (1 - roughness))}`,
      ),
    );
    this.connect(model, 0);
    this.connect(geometry, model);
    this.connect(material, model);
    if (mesh instanceof SkinnedMesh) this.addSkin(mesh, geometry);
  }

  private addSkin({ geometry: { attributes }, skeleton }: SkinnedMesh, geometry: number): void {
    const skin = this.add('Deformer', '', 'Skin', 'Version: 101', 'Link_DeformAcuracy: 50');
    this.connect(skin, geometry);
    const { skinIndex, skinWeight } = attributes;
    const pulls = skeleton.bones.map(() => ({ corners: [] as number[], weights: [] as number[] }));
    for (let corner = 0; corner < skinIndex!.count; corner++) {
      for (let place = 0; place < 4; place++) {
        const weight = skinWeight!.getComponent(corner, place);
        if (weight === 0) continue;
        const pull = pulls[skinIndex!.getComponent(corner, place)]!;
        pull.corners.push(corner);
        pull.weights.push(weight);
      }
    }
    for (const [index, bone] of skeleton.bones.entries()) {
      const { corners, weights } = pulls[index]!;
      const inverse = skeleton.boneInverses[index]!;
      const cluster = this.add(
        'Deformer',
        bone.name,
        'Cluster',
        'Version: 100',
        ...(corners.length > 0 ? [array('Indexes', corners), array('Weights', weights)] : []),
        array('Transform', inCentimetres(inverse).elements),
        array('TransformLink', inCentimetres(inverse.clone().invert()).elements),
      );
      this.connect(cluster, skin);
      this.connect(this.models.get(bone)!, cluster);
    }
  }

  private addClip(clip: AnimationClip): void {
    const stack = this.add(
      'AnimationStack',
      clip.name,
      '',
      block('Properties70', '', `P: "LocalStop", "KTime", "Time", "",${Math.round(clip.duration * SECOND)}`),
    );
    const layer = this.add('AnimationLayer', 'BaseLayer', '');
    this.connect(layer, stack);
    for (const track of clip.tracks) {
      const split = track.name.lastIndexOf('.');
      const [name, property] = [track.name.slice(0, split), track.name.slice(split + 1)];
      const target = this.scene.getObjectByName(name);
      const model = target && this.models.get(target);
      if (model === undefined) continue;
      const isTurn = property === 'quaternion';
      const size = track.getValueSize();
      const keys = Array.from(track.times, (_, key) => {
        const values = Array.from(track.values.slice(key * size, key * size + size));
        if (isTurn) return degrees(new Quaternion().fromArray(values));
        return property === 'position' ? values.map((value) => value * CENTIMETRES) : values;
      });
      if (isTurn) unroll(keys);
      const [letter, long] = isTurn
        ? ['R', 'Lcl Rotation']
        : property === 'position'
          ? ['T', 'Lcl Translation']
          : ['S', 'Lcl Scaling'];
      const curves = this.add('AnimationCurveNode', letter!, '');
      this.connect(curves, layer);
      this.connect(curves, model, long);
      for (const [axis, axisName] of ['X', 'Y', 'Z'].entries()) {
        const curve = this.add(
          'AnimationCurve',
          '',
          '',
          'KeyVer: 4008',
          block(
            'KeyTime',
            `*${keys.length}`,
            `a: ${Array.from(track.times, (time) => Math.round(time * SECOND)).join(',')}`,
          ),
          array(
            'KeyValueFloat',
            keys.map((key) => key[axis]!),
          ),
          array('KeyAttrFlags', [260]), // linear
          array('KeyAttrDataFloat', [0, 0, 0, 0]),
          array('KeyAttrRefCount', [keys.length]),
        );
        this.connect(curve, curves, `d|${axisName}`);
      }
    }
  }
}

/** The same turn can be told in two ways, and a full turn more or less: each key is told like the one before it. */
function unroll(keys: number[][]): void {
  for (const [index, before] of keys.entries()) {
    const key = keys[index + 1];
    if (!key) break;
    const [x = 0, y = 0, z = 0] = key;
    const ways = [
      [x, y, z],
      [x + 180, 180 - y, z + 180],
    ].map((way) => way.map((angle, axis) => angle - 360 * Math.round((angle - before[axis]!) / 360)));
    const away = (way: number[]) => way.reduce((sum, angle, axis) => sum + Math.abs(angle - before[axis]!), 0);
    keys[index + 1] = away(ways[1]!) < away(ways[0]!) ? ways[1]! : ways[0]!;
  }
}

export const writeFbx = (scene: Group, clips: AnimationClip[]): string => new FbxWriter(scene, clips).write();
