// Writes a scene as an FBX file, with its skeleton and what the skeleton does. Centimetres, y up.
import {
  type AnimationClip,
  Bone,
  Color,
  Euler,
  type Group,
  Matrix4,
  type Object3D,
  Quaternion,
  SkinnedMesh,
  Vector3,
} from 'three';
import { Double, encodeFbx, type FbxNode, type FbxValue } from './fbxFile';
import { meshesOf, type PaintedMesh } from './surface';

const CENTIMETRES = 100;
/** So many of the format's time units make a second. */
const SECOND = 46_186_158_000;

const node = (name: string, values: FbxValue[], parts?: FbxNode[]): FbxNode => ({ name, values, parts });
/** Rounded to 32 bits: the models are no finer, and the file compresses better. */
const numbers = (name: string, values: ArrayLike<number>) => node(name, [Float64Array.from(values, Math.fround)]);
const whole = (name: string, values: ArrayLike<number>) => node(name, [Int32Array.from(values)]);
const property = (name: string, type: string, kind: string, ...values: FbxValue[]) =>
  node('P', [name, type, kind, 'A', ...values]);
const triple = (name: string, type: string, values: number[]) =>
  property(name, type, '', ...values.map((value) => new Double(value)));
/** What every corner of a mesh has. */
const layer = (what: string, mapping: string, reference: string, values: FbxNode) =>
  node(
    `LayerElement${what}`,
    [0],
    [
      node('Version', [101]),
      node('Name', ['']),
      node('MappingInformationType', [mapping]),
      node('ReferenceInformationType', [reference]),
      values,
    ],
  );

/** The format turns about x first, then y, then z. */
const degrees = (turn: Quaternion) =>
  new Euler()
    .setFromQuaternion(turn, 'ZYX')
    .toArray()
    .slice(0, 3)
    .map((angle) => ((angle as number) * 180) / Math.PI);

const inCentimetres = (matrix: Matrix4) =>
  matrix.clone().setPosition(new Vector3().setFromMatrixPosition(matrix).multiplyScalar(CENTIMETRES));

/** What the names of objects end in, where it isn't their type. */
const CLASSES: Record<string, string> = {
  AnimationStack: 'AnimStack',
  AnimationLayer: 'AnimLayer',
  AnimationCurveNode: 'AnimCurveNode',
  AnimationCurve: 'AnimCurve',
};

class FbxWriter {
  private readonly objects: FbxNode[] = [];
  private readonly connections: FbxNode[] = [];
  private readonly models = new Map<Object3D, bigint>();
  private lastId = 1000n;

  constructor(
    private readonly scene: Group,
    private readonly clips: AnimationClip[],
  ) {}

  write(): Buffer {
    for (const part of this.scene.children) this.addNode(part, 0n);
    for (const mesh of meshesOf(this.scene)) this.addMesh(mesh);
    for (const clip of this.clips) this.addClip(clip);
    const axes = { UpAxis: 1, UpAxisSign: 1, FrontAxis: 2, FrontAxisSign: 1, CoordAxis: 0, CoordAxisSign: 1 };
    const settings = [
      ...Object.entries(axes).map(([name, value]) => property(name, 'int', 'Integer', value)),
      property('UnitScaleFactor', 'double', 'Number', new Double(1)),
    ];
    const header = [node('FBXHeaderVersion', [1003]), node('FBXVersion', [7400]), node('Creator', ['Quorvel'])];
    return encodeFbx([
      node('FBXHeaderExtension', [], header),
      node('GlobalSettings', [], [node('Version', [1000]), node('Properties70', [], settings)]),
      node('Objects', [], this.objects),
      node('Connections', [], this.connections),
    ]);
  }

  private add(type: string, name: string, kind: string, ...parts: FbxNode[]): bigint {
    this.lastId += 1n;
    const title = `${name}\0\x01${kind === 'Cluster' ? 'SubDeformer' : (CLASSES[type] ?? type)}`;
    this.objects.push(node(type, [this.lastId, title, kind], parts));
    return this.lastId;
  }

  private connect(child: bigint, parent: bigint, property?: string): void {
    this.connections.push(node('C', property ? ['OP', child, parent, property] : ['OO', child, parent]));
  }

  /** Meshes are placed by their corners; everything else keeps its place in the tree. */
  private addNode(part: Object3D, parent: bigint): void {
    if (meshesOf(part as Group).includes(part as PaintedMesh)) return;
    const place = [
      triple('Lcl Translation', 'Lcl Translation', part.position.clone().multiplyScalar(CENTIMETRES).toArray()),
      triple('Lcl Rotation', 'Lcl Rotation', degrees(part.quaternion)),
      triple('Lcl Scaling', 'Lcl Scaling', part.scale.toArray()),
    ];
    const kind = part instanceof Bone ? 'LimbNode' : 'Null';
    const id = this.add('Model', part.name, kind, node('Version', [232]), node('Properties70', [], place));
    this.models.set(part, id);
    this.connect(id, parent);
    for (const child of part.children) this.addNode(child, id);
  }

  private addMesh(mesh: PaintedMesh): void {
    const { position, normal, color: paint } = mesh.geometry.attributes;
    const corners = mesh.geometry.index?.array ?? Uint32Array.from({ length: position!.count }, (_, index) => index);
    // A skin is in the space of its skeleton already.
    const place = mesh instanceof SkinnedMesh ? new Matrix4() : mesh.matrixWorld;
    const point = new Vector3();
    const points = Array.from({ length: position!.count }, (_, corner) =>
      point.fromBufferAttribute(position!, corner).applyMatrix4(place).multiplyScalar(CENTIMETRES).toArray(),
    );
    const normals = Array.from(corners, (corner) =>
      point.fromBufferAttribute(normal!, corner).transformDirection(place).toArray(),
    );
    const layers = [layer('Normal', 'ByPolygonVertex', 'Direct', numbers('Normals', normals.flat()))];
    if (paint) {
      const colour = new Color();
      const colours = Array.from(corners, (corner) => [
        ...colour.fromBufferAttribute(paint, corner).convertLinearToSRGB().toArray(),
        1,
      ]);
      layers.push(layer('Color', 'ByPolygonVertex', 'Direct', numbers('Colors', colours.flat())));
    }
    layers.push(layer('Material', 'AllSame', 'IndexToDirect', whole('Materials', [0])));
    const geometry = this.add(
      'Geometry',
      mesh.name,
      'Mesh',
      numbers('Vertices', points.flat()),
      // The last corner of a polygon is told by its sign.
      whole(
        'PolygonVertexIndex',
        Array.from(corners, (corner, index) => (index % 3 === 2 ? -corner - 1 : corner)),
      ),
      node('GeometryVersion', [124]),
      ...layers,
      node(
        'Layer',
        [0],
        [
          node('Version', [100]),
          ...layers.map(({ name }) => node('LayerElement', [], [node('Type', [name]), node('TypedIndex', [0])])),
        ],
      ),
    );
    const model = this.add('Model', mesh.name, 'Mesh', node('Version', [232]), node('Culling', ['CullingOff']));
    const { color, roughness } = mesh.material;
    const look = [
      // Some programs take the first one for light, others the second one for a colour on a screen.
      triple('DiffuseColor', 'Color', color.toArray()),
      triple('Diffuse', 'Vector3D', color.clone().convertLinearToSRGB().toArray()),
      property('Shininess', 'double', 'Number', new Double(Math.round(2 + 40 * (1 - roughness)))),
    ];
    const shading = [node('Version', [102]), node('ShadingModel', ['phong']), node('Properties70', [], look)];
    const material = this.add('Material', mesh.material.name, '', ...shading);
    this.connect(model, 0n);
    this.connect(geometry, model);
    this.connect(material, model);
    if (mesh instanceof SkinnedMesh) this.addSkin(mesh, geometry);
  }

  private addSkin({ geometry: { attributes }, skeleton }: SkinnedMesh, geometry: bigint): void {
    const skin = this.add('Deformer', '', 'Skin', node('Version', [101]), node('Link_DeformAcuracy', [new Double(50)]));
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
        node('Version', [100]),
        ...(corners.length > 0 ? [whole('Indexes', corners), numbers('Weights', weights)] : []),
        numbers('Transform', inCentimetres(inverse).elements),
        numbers('TransformLink', inCentimetres(inverse.clone().invert()).elements),
      );
      this.connect(cluster, skin);
      this.connect(this.models.get(bone)!, cluster);
    }
  }

  private addClip(clip: AnimationClip): void {
    const timeOf = (seconds: number) => BigInt(Math.round(seconds * SECOND));
    const span = [
      property('LocalStart', 'KTime', 'Time', 0n),
      property('LocalStop', 'KTime', 'Time', timeOf(clip.duration)),
    ];
    const stack = this.add('AnimationStack', clip.name, '', node('Properties70', [], span));
    const layer = this.add('AnimationLayer', 'BaseLayer', '');
    this.connect(layer, stack);
    for (const track of clip.tracks) {
      const split = track.name.lastIndexOf('.');
      const [name, changed] = [track.name.slice(0, split), track.name.slice(split + 1)];
      const target = this.scene.getObjectByName(name);
      const model = target && this.models.get(target);
      if (model === undefined) continue;
      const isTurn = changed === 'quaternion';
      const size = track.getValueSize();
      const keys = Array.from(track.times, (_, key) => {
        const values = Array.from(track.values.slice(key * size, key * size + size));
        if (isTurn) return degrees(new Quaternion().fromArray(values));
        return changed === 'position' ? values.map((value) => value * CENTIMETRES) : values;
      });
      if (isTurn) unroll(keys);
      const [letter, long] = isTurn
        ? ['R', 'Lcl Rotation']
        : changed === 'position'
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
          node('KeyVer', [4008]),
          node('KeyTime', [BigInt64Array.from(track.times, timeOf)]),
          node('KeyValueFloat', [Float32Array.from(keys, (key) => key[axis]!)]),
          whole('KeyAttrFlags', [260]), // linear
          node('KeyAttrDataFloat', [new Float32Array(4)]),
          whole('KeyAttrRefCount', [keys.length]),
        );
        this.connect(curve, curves, `d|${axisName}`);
      }
    }
  }
}

/** Euler angles are ambiguous: of the equal ones each key gets those that are nearest to the key before it. */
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

export const writeFbx = (scene: Group, clips: AnimationClip[]): Buffer => new FbxWriter(scene, clips).write();
