// What models stand on: a grid that fades out toward its edge, and a soft shadow below whatever is near the floor.
import {
  BackSide,
  BufferGeometry,
  CircleGeometry,
  Color,
  DoubleSide,
  Float32BufferAttribute,
  Group,
  LinearMipmapLinearFilter,
  LineBasicMaterial,
  LineSegments,
  MathUtils,
  Mesh,
  MeshDepthMaterial,
  NoBlending,
  OrthographicCamera,
  type Scene,
  ShaderMaterial,
  type Texture,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three';

/** The floor is twice as wide and deep. */
const HALF = 6;
const CELLS = 24;
/** What is higher above the floor gives no shadow. */
const SHADOW_HEIGHT = 1.4;

/** Cell by cell: some drivers drop a whole line that begins behind the camera. */
function createGrid(): LineSegments {
  const at = (index: number) => (index / CELLS) * 2 * HALF - HALF;
  const [points, colours]: [number[], number[]] = [[], []];
  const draw = (colour: Color, ...ends: [number, number][]) => {
    if (ends.every(([x, z]) => Math.hypot(x, z) >= HALF)) return;
    for (const [x, z] of ends) {
      points.push(x, 0, z);
      colours.push(...colour.toArray(), 1 - MathUtils.smoothstep(Math.hypot(x, z), HALF / 4, HALF));
    }
  };
  for (let line = 0; line <= CELLS; line += 1) {
    const colour = new Color(line === CELLS / 2 ? 0x6c5cff : 0x2c2740);
    for (let cell = 0; cell < CELLS; cell += 1) {
      draw(colour, [at(cell), at(line)], [at(cell + 1), at(line)]);
      draw(colour, [at(line), at(cell)], [at(line), at(cell + 1)]);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 4));
  const material = { vertexColors: true, toneMapped: false, transparent: true, depthWrite: false };
  return new LineSegments(geometry, new LineBasicMaterial(material));
}

/**
 * The vertex shader of both materials. `place` is the same point of the floor in every picture, also seen from below.
 */
const FLOOR = `
  varying vec2 place;
  varying vec2 fromMiddle;
  void main() {
    fromMiddle = position.xy;
    vec4 at = modelMatrix * vec4(position, 1.0);
    place = 0.5 + at.xz / ${(2 * HALF).toFixed(1)};
    gl_Position = projectionMatrix * viewMatrix * at;
  }`;

/** Blurs what is near the floor into a shadow. */
const createPainter = (nearness: Texture) =>
  new ShaderMaterial({
    uniforms: { nearness: { value: nearness } },
    side: BackSide,
    blending: NoBlending,
    vertexShader: FLOOR,
    fragmentShader: `
      uniform sampler2D nearness;
      varying vec2 place;
      varying vec2 fromMiddle;
      void main() {
        float close = 0.0;
        float wide = 0.0;
        for (int x = -1; x <= 1; x++) {
          for (int y = -1; y <= 1; y++) {
            // The smaller copies of the picture are blurred ones.
            close += textureLod(nearness, place + vec2(x, y) / 100.0, 0.5).r / 9.0;
            wide += textureLod(nearness, place + vec2(x, y) / 30.0, 2.5).r / 9.0;
          }
        }
        float shadow = 0.8 * (1.0 - exp(-1.5 * close - 4.0 * wide));
        gl_FragColor = vec4(vec3(0.0), shadow * (1.0 - smoothstep(0.8, 1.0, length(fromMiddle))));
      }`,
  });

/** Drawn first, on nothing: there is nothing to blend it with. */
const createFloor = (painted: Texture) =>
  new ShaderMaterial({
    uniforms: { painted: { value: painted } },
    blending: NoBlending,
    depthTest: false,
    depthWrite: false,
    vertexShader: FLOOR,
    fragmentShader: `
      uniform sampler2D painted;
      varying vec2 place;
      void main() { gl_FragColor = texture2D(painted, place); }`,
  });

export class Ground extends Group {
  readonly grid = createGrid();
  /** How near the floor things are, seen from below. */
  private readonly nearness = new WebGLRenderTarget(128, 128, {
    generateMipmaps: true,
    minFilter: LinearMipmapLinearFilter,
  });
  private readonly fromBelow = new OrthographicCamera(-HALF, HALF, HALF, -HALF, 0, SHADOW_HEIGHT);
  private readonly depth = new MeshDepthMaterial({ side: DoubleSide });
  /** The shadow as it looks. Painted when something moves, it costs next to nothing while people look around. */
  private readonly painted = new WebGLRenderTarget(128, 128, { depthBuffer: false });
  private readonly painter = createPainter(this.nearness.texture);
  private readonly look = createFloor(this.painted.texture);
  private readonly floor = new Mesh<CircleGeometry, ShaderMaterial>(new CircleGeometry(1, 48), this.look);

  constructor() {
    super();
    this.fromBelow.up.set(0, 0, 1);
    this.fromBelow.position.y = -0.02;
    this.fromBelow.lookAt(0, 1, 0);
    this.floor.rotation.x = -Math.PI / 2;
    this.floor.renderOrder = -1;
    this.add(this.floor, this.grid);
  }

  /** Of everything else in the scene, as far from the middle as `reach`: without a graphics card each pixel of it takes time. */
  drawShadow(renderer: WebGLRenderer, scene: Scene, reach = HALF): void {
    this.visible = false;
    scene.overrideMaterial = this.depth;
    renderer.setRenderTarget(this.nearness);
    renderer.render(scene, this.fromBelow);
    scene.overrideMaterial = null;
    this.visible = true;
    this.floor.scale.setScalar(reach);
    this.floor.material = this.painter;
    renderer.setRenderTarget(this.painted);
    renderer.render(this.floor, this.fromBelow);
    this.floor.material = this.look;
    renderer.setRenderTarget(null);
  }

  override dispose(): void {
    for (const each of [this.nearness, this.painted, this.depth, this.painter]) each.dispose();
  }
}
