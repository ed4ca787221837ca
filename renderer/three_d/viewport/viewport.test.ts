import {
  AnimationClip,
  Bone,
  BoxGeometry,
  Float32BufferAttribute,
  Group,
  Mesh,
  MeshPhongMaterial,
  MeshStandardMaterial,
  type Object3D,
  Skeleton,
  SkinnedMesh,
  Uint16BufferAttribute,
  Vector3,
  VectorKeyframeTrack,
} from 'three';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { encodeFbx, type FbxValue } from '../../../service/models/fbxFile';
import { detectModelFormat, type LoadedModel, loadModel, measure } from './loadModel';
import { offerModel } from './readModels';
import { findFootBones, lockRootMotion, pickLowestBones } from './rig';
import { Viewport3DEngine, type Viewport3DEngineOptions } from './Viewport3DEngine';
import { ViewportCamera } from './viewportCamera';
import { DEFAULT_LIGHTING, type StagedModel } from './viewportOptions';

function box(width: number, height: number, material = new MeshStandardMaterial()): Group {
  const mesh = new Mesh(new BoxGeometry(width, height, 1), material);
  mesh.position.set(7, 3, -2);
  return new Group().add(mesh);
}

function bone(name: string, height: number, ...children: Object3D[]): Bone {
  const made = new Bone();
  made.name = name;
  made.position.y = height;
  if (children.length > 0) made.add(...children);
  return made;
}

describe('the view', () => {
  let engine: Viewport3DEngine | null = null;
  let shown: Object3D;
  let frames: FrameRequestCallback[] = [];
  const waiting = new Map<string, (model: LoadedModel | Error) => void>();
  const events = vi.fn();

  beforeEach(() => {
    vi.stubGlobal('requestAnimationFrame', (act: FrameRequestCallback) => frames.push(act));
    vi.stubGlobal('cancelAnimationFrame', () => {});
  });
  afterEach(() => {
    engine?.dispose();
    engine = null;
    frames = [];
    waiting.clear();
    events.mockClear();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  function open(options: Partial<Viewport3DEngineOptions> = {}): Viewport3DEngine {
    const domElement = document.createElement('canvas');
    domElement.getBoundingClientRect = () => new DOMRect(0, 0, 640, 360);
    engine = new Viewport3DEngine({
      container: document.createElement('div'),
      fallbackToMock: false,
      createRenderer: () => ({
        domElement,
        setPixelRatio: () => {},
        setSize: () => {},
        dispose: () => {},
        render: (scene: Object3D) => {
          scene.updateMatrixWorld();
          shown = scene.children.at(-1)!;
        },
      }),
      load: (url) =>
        new Promise((resolve, reject) => {
          waiting.set(url, (model) => (model instanceof Error ? reject(model) : resolve(model)));
        }),
      onLoadingChange: (loading) => events('loading', loading),
      onLoadError: (url) => events('failed', url),
      onStageAssetSelect: (id) => events('selected', id),
      onStageAssetTransformChange: (id, { position }) => events('moved', id, position.map(Math.fround)),
      ...options,
    });
    return engine;
  }

  async function draw(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve));
    for (const frame of frames.splice(0)) frame(performance.now());
  }

  const answer = (url: string, root: Object3D, clips: AnimationClip[] = []) =>
    waiting.get(url)!({ root, clips, isGltf: true });

  it('stands a model on the middle of the floor, two units large', async () => {
    open({ modelUrl: 'tall.glb' });
    answer('tall.glb', box(4, 10));
    await draw();
    await draw();
    const { box: bounds, size } = measure(shown);
    expect(size.y).toBeCloseTo(2);
    expect(bounds.min.y).toBeCloseTo(0);
    expect(bounds.min.x + bounds.max.x).toBeCloseTo(0);
    // A still model is turned by a quarter.
    expect(size.z).toBeCloseTo(0.8);
    expect(events.mock.calls).toEqual([
      ['loading', true],
      ['loading', false],
    ]);
  });

  it('shows the latest model only, and says which one failed', async () => {
    const view = open({ modelUrl: 'first.glb' });
    view.setModelUrl('second.glb');
    answer('second.glb', box(1, 1));
    answer('first.glb', box(5, 5));
    await draw();
    await draw();
    expect(shown.children).toHaveLength(1);
    view.setModelUrl('broken.glb');
    waiting.get('broken.glb')!(new Error('No model'));
    await draw();
    await draw();
    expect(shown.children).toHaveLength(0);
    expect(events.mock.calls.slice(-3)).toEqual([
      ['loading', true],
      ['failed', 'broken.glb'],
      ['loading', false],
    ]);
  });

  it('keeps the size of a model for its animated files, whose feet stay on the floor', async () => {
    const view = open({ modelUrl: 'still.glb', layoutKey: 'hero' });
    answer('still.glb', box(1, 10));
    await draw();
    view.setModelUrl('walk.glb', 'hero');
    const figure = box(1, 20).add(bone('LeftToe', -1), bone('RightToe', 2));
    const up = new VectorKeyframeTrack('LeftToe.position', [0, 1000], [0, -1, 0, 0, -1, 0]);
    answer('walk.glb', figure, [new AnimationClip('walk', 1000, [up])]);
    await draw();
    await draw();
    expect(measure(shown).size.y).toBeCloseTo(4);
    const toe = shown.getObjectByName('LeftToe')!;
    expect(toe.matrixWorld.elements[13]).toBeCloseTo(0);
  });

  it('loads four staged models one by one, and lets one be pushed over the floor', async () => {
    const asset = (id: string, x: number): StagedModel => ({
      id,
      url: `${id}.glb`,
      visible: true,
      transform: { position: [x, 0, 0], rotation: [0, 0, 0], scale: 1 },
    });
    const view = open();
    const { place } = view.camera;
    view.setStage([asset('a', -2), asset('b', 0), asset('c', 2), asset('d', 4), asset('e', 6)]);
    for (const id of ['a', 'b', 'c', 'd']) {
      expect([...waiting.keys()].at(-1)).toBe(`${id}.glb`);
      answer(`${id}.glb`, box(2, 2));
      await draw();
    }
    expect(waiting.size).toBe(4);
    expect(shown.children).toHaveLength(4);
    expect(view.camera.shows(measure(shown).box)).toBe(true);
    view.camera.place = place;
    expect(view.camera.shows(measure(shown).box)).toBe(false);

    const point = (type: string, clientX: number, target: EventTarget = view.surface) => {
      const event = new MouseEvent(type, { clientX, clientY: 180, bubbles: true });
      target.dispatchEvent(Object.assign(event, { pointerId: 1 }));
    };
    events.mockClear();
    point('pointerdown', 320);
    point('pointermove', 380);
    point('pointerup', 380, window);
    point('pointermove', 500);
    const moves = events.mock.calls.filter(([name]) => name === 'moved');
    expect(events.mock.calls[0]).toEqual(['selected', 'b']);
    expect(moves).toHaveLength(1);
    const [x, y] = moves[0]![2] as number[];
    expect(x).toBeGreaterThan(0.3);
    expect(y).toBe(0);

    // From the front the floor is a line: the pointer turns the view.
    view.setCameraView('front');
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
    await draw();
    events.mockClear();
    const middle = 320 + (x! / (10 * Math.tan(Math.PI / 8))) * 360;
    point('pointerdown', middle);
    point('pointermove', middle + 40);
    point('pointerup', middle + 40, window);
    expect(events.mock.calls).toEqual([['selected', 'b']]);
    expect(view.camera.isOrtho).toBe(false);
    vi.restoreAllMocks();

    view.fitStage();
    expect(view.camera.radius).toBeGreaterThan(5);
    view.setStage(null);
    await draw();
    expect(shown.children).toHaveLength(0);
    expect(view.camera.radius).toBe(5);
  });

  it('turns to a rigged model that is staged beside the middle', async () => {
    const geometry = new BoxGeometry(1, 2, 1);
    const corners = geometry.attributes.position!.count;
    geometry.setAttribute('skinIndex', new Uint16BufferAttribute(new Uint16Array(corners * 4), 4));
    geometry.setAttribute('skinWeight', new Float32BufferAttribute(Array(corners).fill([1, 0, 0, 0]).flat(), 4));
    const body = new SkinnedMesh(geometry, new MeshStandardMaterial());
    const hip = bone('Hip', 0);
    body.bind(new Skeleton([hip]));
    const view = open();
    const transform = { position: [-2.25, 0, 0], rotation: [0, 0, 0], scale: 1 } satisfies StagedModel['transform'];
    view.setStage([{ id: 'a', url: 'a.glb', visible: true, transform }]);
    answer('a.glb', new Group().add(hip, body));
    await draw();
    expect(view.camera.shows(measure(shown).box)).toBe(true);
  });

  it('loads nothing any more once the last staged model is taken away on its way', async () => {
    const transform = { position: [0, 0, 0], rotation: [0, 0, 0], scale: 1 } satisfies StagedModel['transform'];
    const view = open();
    view.setStage([{ id: 'a', url: 'a.glb', visible: true, transform }]);
    view.setStage([]);
    answer('a.glb', box(1, 1));
    await draw();
    expect(events.mock.lastCall).toEqual(['loading', false]);
  });

  it('draws again only when there is something else to see', async () => {
    let drawings = 0;
    const domElement = document.createElement('canvas');
    const render = () => {
      drawings += 1;
    };
    const view = open({
      createRenderer: () => ({ domElement, setPixelRatio: () => {}, setSize: () => {}, dispose: () => {}, render }),
    });
    const drawn = async () => {
      const before = drawings;
      for (let frame = 0; frame < 3; frame += 1) await draw();
      return drawings - before;
    };
    expect(await drawn()).toBe(1);
    const told = vi.fn();
    view.setOrientationListener(told);
    vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
    expect(await drawn()).toBe(0);
    expect(told).toHaveBeenCalledTimes(1);
    const changes: (() => unknown)[] = [
      () => view.setGrid(false),
      () => view.setShading('toon'),
      () => view.setLighting({ ...DEFAULT_LIGHTING, rimIntensity: 0 }),
      () => view.resize(100, 100),
      () => view.camera.orbit(1, 0),
      () => domElement.dispatchEvent(new Event('webglcontextrestored')),
      () => view.setModelUrl('a.glb'),
      () => answer('a.glb', new Group().add(new Mesh(new BoxGeometry()))),
      () => view.setStage([]),
    ];
    for (const change of changes) {
      change();
      expect(await drawn(), String(change)).toBe(1);
    }
    expect(told).toHaveBeenCalledTimes(2);
    view.setTurntable(true);
    expect(await drawn()).toBe(3);
  });

  it('swaps materials for another shading, and makes shiny ones rough', async () => {
    const material = new MeshPhongMaterial();
    const view = open({ modelUrl: 'a.glb' });
    answer('a.glb', box(1, 1, material as never));
    await draw();
    const mesh = () => {
      let found: Mesh | undefined;
      shown.traverse((object) => {
        if (object instanceof Mesh) found = object;
      });
      return found!;
    };
    await draw();
    view.setRoughness(0.4);
    expect(material.shininess).toBeCloseTo(60);
    view.setShading('toon');
    expect((mesh().material as { type?: string }).type).toBe('MeshToonMaterial');
    view.setShading('pbr');
    expect(mesh().material).toBe(material);
  });
});

it('lets go of the pictures inside an FBX file once they are read', async () => {
  const alive = new Set<string>();
  vi.spyOn(URL, 'createObjectURL').mockImplementation(() => {
    const url = `blob:picture-${alive.size}`;
    alive.add(url);
    return url;
  });
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => void alive.delete(url));
  const read = vi.spyOn(HTMLImageElement.prototype, 'src', 'set').mockImplementation(function (this: HTMLImageElement) {
    setTimeout(() => this.dispatchEvent(new Event('load')));
  });
  const node = (name: string, ...values: FbxValue[]) => ({ name, values });
  const file = encodeFbx([
    {
      ...node('Objects'),
      parts: [
        {
          ...node('Video', 1n, 'skin', 'Clip'),
          parts: [node('Filename', 'skin.png'), node('Content', new Uint8Array(9))],
        },
        { ...node('Texture', 2n, 'skin', ''), parts: [node('FileName', 'skin.png')] },
      ],
    },
    { ...node('Connections'), parts: [node('C', 'OO', 1n, 2n)] },
  ]);
  offerModel('blob:model', Uint8Array.from(file));
  const { pictures } = await loadModel('blob:model#hero.fbx');
  expect(alive.size).toBe(1);
  await pictures;
  expect(read).toHaveBeenCalledWith('blob:picture-0');
  expect(alive.size).toBe(0);
  vi.restoreAllMocks();
});

it('turns the camera the short way round, and keeps away from the poles', () => {
  const camera = new ViewportCamera(16 / 9);
  camera.theta = 3;
  camera.look('back', 0);
  expect(camera.isOrtho).toBe(true);
  camera.animate(320);
  expect(camera.theta).toBeCloseTo(3 + 1.712, 3);
  camera.look('top', 0);
  camera.animate(400);
  expect(camera.phi).toBeCloseTo(0.001);
  // What lies under the pointer follows it there, too.
  const place = () => {
    camera.activeCamera.updateMatrixWorld();
    return new Vector3().project(camera.activeCamera);
  };
  const before = place();
  camera.pan(100, 0);
  const moved = place().sub(before);
  expect([Math.sign(moved.x), moved.y]).toEqual([1, expect.closeTo(0)]);
  camera.zoom(100);
  expect(camera.radius).toBeCloseTo(5 * 1.105, 2);
  expect(camera.isOrtho).toBe(true);
  camera.orbit(10, 0);
  expect(camera.isOrtho).toBe(false);
  camera.reset(0);
  camera.animate(320);
  expect(camera.axes().map(({ label, sign }) => sign * label.charCodeAt(0))).toEqual([88, 89, 90, -88, -89, -90]);
  expect(camera.axes()[0]).toMatchObject({ x: expect.closeTo(1), y: expect.closeTo(0) });
});

it.each([
  ['blob:http://x/1#Hero%20one.FBX', 'fbx'],
  ['models/character.fbx', 'fbx'],
  ['https://x/a.glb?name=a.fbx', 'gltf'],
  ['https://x/model', 'gltf'],
  ['data:application/octet-stream;base64,AA==#a.fbx', 'fbx'],
])('knows the format of %s', (url, format) => {
  expect(detectModelFormat(url)).toBe(format);
});

it('finds the feet of a rig, and walks on the spot', () => {
  const rig = bone('Hips', 5, bone('LeftFoot', -4, bone('LeftToe', -1)), bone('RightToe', -4), bone('Toe_IK', -9));
  const root = new Group().add(rig);
  root.updateWorldMatrix(true, true);
  expect(findFootBones(root).map(({ name }) => name)).toEqual(['LeftToe', 'RightToe']);
  expect(pickLowestBones([bone('a', 3), bone('b', 1), bone('c', 2)]).map(({ name }) => name)).toEqual(['b', 'c']);

  const path = [0, 1, 0, 0, 2, 5];
  const clip = new AnimationClip('walk', 1, [
    new VectorKeyframeTrack('Hips.position', [0, 1], path),
    new VectorKeyframeTrack('Hand.position', [0, 1], path),
  ]);
  const [hips, hand] = lockRootMotion(clip, root).tracks.map(({ values }) => [...values]);
  expect(hips).toEqual([0, 1, 0, 0, 1, 0]);
  expect(hand).toEqual(path);
});
