// What models stand on: a grid that fades out toward its edge, and a soft shadow below whatever is near the floor.
import {
  BufferGeometry,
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
  PlaneGeometry,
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
    for (const [x, z] of ends) {
      points.push(x, 0, z);
      colours.push(...colour.toArray(), 1 - MathUtils.smoothstep(Math.hypot(x, z), HALF / 4, HALF));
    }
  };
  for (let line = 0; line <= CELLS; line += 1) {
    const colour = new Color(line === CELLS / 2 ? 0x6c5cff : 0x2c2740);
    for (let cell = 0; cell < CELLS; cell += 1) {
      draw(colour, [at(cell), at(line)], [at(cell + 1), at(line)], [at(line), at(cell)], [at(line), at(cell + 1)]);
    }
  }
  const geometry = new BufferGeometry();
  geometry.setAttribute('position', new Float32BufferAttribute(points, 3));
  geometry.setAttribute('color', new Float32BufferAttribute(colours, 4));
  const material = { vertexColors: true, toneMapped: false, transparent: true, depthWrite: false };
  return new LineSegments(geometry, new LineBasicMaterial(material));
}

const PLACE = `
  varying vec2 place;
  void main() {
    place = uv;
    gl_Position = `;

/** Blurs what is near the floor into a shadow, in a round of light. */
const createPainter = (nearness: Texture) =>
  new ShaderMaterial({
    uniforms: { nearness: { value: nearness } },
    blending: NoBlending,
    vertexShader: `${PLACE} vec4(position.xy, 0.0, 1.0); }`,
    fragmentShader: `
      uniform sampler2D nearness;
      varying vec2 place;
      void main() {
        float close = 0.0;
        float wide = 0.0;
        for (int x = -1; x <= 1; x++) {
          for (int y = -1; y <= 1; y++) {
            // The smaller copies of the picture are blurred ones.
            close += textureLod(nearness, place + vec2(x, y) / 100.0, 1.5).r / 9.0;
            wide += textureLod(nearness, place + vec2(x, y) / 30.0, 3.5).r / 9.0;
          }
        }
        float shadow = 0.8 * (1.0 - exp(-1.5 * close - 4.0 * wide));
        float light = 0.22 * (1.0 - smoothstep(0.0, 0.42, distance(place, vec2(0.5)))) * (1.0 - shadow);
        gl_FragColor = vec4(vec3(0.36, 0.32, 0.55) * light, shadow + light);
      }`,
  });

const createFloor = (painted: Texture) =>
  new ShaderMaterial({
    uniforms: { painted: { value: painted } },
    transparent: true,
    premultipliedAlpha: true,
    depthWrite: false,
    vertexShader: `${PLACE} projectionMatrix * modelViewMatrix * vec4(position, 1.0); }`,
    fragmentShader: `
      uniform sampler2D painted;
      varying vec2 place;
      // It was painted from below.
      void main() { gl_FragColor = texture2D(painted, vec2(place.x, 1.0 - place.y)); }`,
  });

export class Ground extends Group {
  readonly grid = createGrid();
  /** How near the floor things are, seen from below. */
  private readonly nearness = new WebGLRenderTarget(256, 256, {
    generateMipmaps: true,
    minFilter: LinearMipmapLinearFilter,
  });
  private readonly fromBelow = new OrthographicCamera(-HALF, HALF, HALF, -HALF, 0, SHADOW_HEIGHT);
  private readonly depth = new MeshDepthMaterial({ side: DoubleSide });
  /** The floor as it looks. Painted when something moves, it costs next to nothing while people look around. */
  private readonly painted = new WebGLRenderTarget(128, 128, { depthBuffer: false });
  private readonly painter = new Mesh(new PlaneGeometry(2, 2), createPainter(this.nearness.texture));

  constructor() {
    super();
    this.fromBelow.up.set(0, 0, 1);
    this.fromBelow.position.y = -0.02;
    this.fromBelow.lookAt(0, 1, 0);
    this.painter.frustumCulled = false;
    const floor = new Mesh(new PlaneGeometry(2 * HALF, 2 * HALF), createFloor(this.painted.texture));
    floor.rotation.x = -Math.PI / 2;
    this.add(floor, this.grid);
  }

  /** Of everything else in the scene. */
  drawShadow(renderer: WebGLRenderer, scene: Scene): void {
    this.visible = false;
    scene.overrideMaterial = this.depth;
    renderer.setRenderTarget(this.nearness);
    renderer.render(scene, this.fromBelow);
    scene.overrideMaterial = null;
    this.visible = true;
    renderer.setRenderTarget(this.painted);
    renderer.render(this.painter, this.fromBelow);
    renderer.setRenderTarget(null);
  }

  override dispose(): void {
    const { geometry, material } = this.painter;
    for (const each of [this.nearness, this.painted, this.depth, geometry, material]) each.dispose();
  }
}
