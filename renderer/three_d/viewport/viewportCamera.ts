import { type Box3, MathUtils, OrthographicCamera, PerspectiveCamera, Vector3 } from 'three';
import type { AxisId, CameraView, OrientationAxis } from './viewportOptions';

const FIELD_OF_VIEW = 45;
const HALF_VIEW = Math.tan(MathUtils.degToRad(FIELD_OF_VIEW / 2));
const [NEAR, FAR] = [0.01, 1000];
const [NEAREST, FARTHEST] = [0.05, 200];
/** The poles themselves have no left and right. */
const POLE = 0.001;
const SNAP_MS = 320;
const FIT_MARGIN = 1.35;
const WORLD_UP = new Vector3(0, 1, 0);

const START = { radius: 5, theta: Math.PI / 2, phi: 0.4 * Math.PI, target: [0, 0.6, 0] as const };
const AXES: readonly AxisId[] = ['x', 'y', 'z'];
const VIEW_AXES: Readonly<Record<CameraView, [AxisId, 1 | -1]>> = {
  front: ['z', 1],
  back: ['z', -1],
  left: ['x', -1],
  right: ['x', 1],
  top: ['y', 1],
  bottom: ['y', -1],
};

const clampPhi = (phi: number) => MathUtils.clamp(phi, POLE, Math.PI - POLE);

/** Two cameras in one place, on a sphere around the point that they look at. */
export class ViewportCamera {
  private readonly perspective: PerspectiveCamera;
  private readonly orthographic = new OrthographicCamera(-1, 1, 1, -1, NEAR, FAR);
  readonly target = new Vector3(...START.target);
  radius = START.radius;
  theta = START.theta;
  phi = START.phi;
  isOrtho = false;
  /** Another one after each change of what the camera sees. */
  revision = 0;
  private animation: { theta: number; phi: number; toTheta: number; toPhi: number; start: number } | null = null;

  constructor(aspect: number) {
    this.perspective = new PerspectiveCamera(FIELD_OF_VIEW, aspect, NEAR, FAR);
    this.updateCamera();
  }

  get activeCamera(): PerspectiveCamera | OrthographicCamera {
    return this.isOrtho ? this.orthographic : this.perspective;
  }

  get isAnimated(): boolean {
    return this.animation !== null;
  }

  /** Where it stands and how it looks, to come back to. */
  get place() {
    const { radius, theta, phi, isOrtho, target } = this;
    return { radius, theta, phi, isOrtho, target: target.clone() };
  }

  set place({ target, ...view }) {
    this.stopAnimation();
    Object.assign(this, view);
    this.target.copy(target);
    this.updateCamera();
  }

  setAspect(aspect: number): void {
    this.perspective.aspect = aspect;
    this.perspective.updateProjectionMatrix();
    this.updateCamera();
  }

  orbit(dx: number, dy: number): void {
    this.isOrtho = false;
    this.theta += dx * 0.006;
    this.phi = clampPhi(this.phi - dy * 0.006);
    this.updateCamera();
  }

  turn(angle: number): void {
    this.theta += angle;
    this.updateCamera();
  }

  /** The scene follows the pointer. */
  pan(dx: number, dy: number): void {
    const { right, up } = this.basis();
    const distance = this.radius * 0.0016;
    this.target.addScaledVector(right, -dx * distance).addScaledVector(up, dy * distance);
    this.updateCamera();
  }

  zoom(deltaY: number): void {
    this.radius = MathUtils.clamp(this.radius * Math.exp(deltaY * 0.001), NEAREST, FARTHEST);
    this.updateCamera();
  }

  fit(centre: Vector3, extent: number): void {
    this.target.copy(centre);
    // Upright views show less to the sides than above and below.
    const distance = Math.max(extent, 0.1) / (2 * HALF_VIEW * Math.min(1, this.perspective.aspect));
    this.radius = MathUtils.clamp(distance * FIT_MARGIN, NEAREST, FARTHEST);
    this.isOrtho = false;
    this.updateCamera();
  }

  /** Whether all of it can be seen. */
  shows({ min, max }: Box3): boolean {
    const { activeCamera } = this;
    activeCamera.updateMatrixWorld();
    const corner = new Vector3();
    return [min.x, max.x].every((x) =>
      [min.y, max.y].every((y) =>
        [min.z, max.z].every((z) => {
          corner.set(x, y, z).project(activeCamera);
          return Math.max(Math.abs(corner.x), Math.abs(corner.y), Math.abs(corner.z)) <= 1;
        }),
      ),
    );
  }

  look(view: CameraView, now: number): void {
    this.snap(...VIEW_AXES[view], now);
  }

  snap(axis: AxisId, sign: 1 | -1, now: number): void {
    const direction = new Vector3().setComponent(AXES.indexOf(axis), sign);
    this.isOrtho = true;
    this.animateTo(Math.atan2(direction.z, direction.x), Math.acos(direction.y), now);
    this.updateCamera();
  }

  reset(now: number): void {
    this.radius = START.radius;
    this.target.set(...START.target);
    this.isOrtho = false;
    this.animateTo(START.theta, START.phi, now);
    this.updateCamera();
  }

  stopAnimation(): void {
    this.animation = null;
  }

  animate(now: number): void {
    if (!this.animation) return;
    const { theta, phi, toTheta, toPhi, start } = this.animation;
    const t = MathUtils.clamp((now - start) / SNAP_MS, 0, 1);
    const eased = t < 0.5 ? 2 * t * t : 1 - (2 - 2 * t) ** 2 / 2;
    this.theta = MathUtils.lerp(theta, toTheta, eased);
    this.phi = MathUtils.lerp(phi, toPhi, eased);
    if (t >= 1) this.animation = null;
    this.updateCamera();
  }

  /** The six ends of the axes as they lie on the screen. */
  axes(): OrientationAxis[] {
    const { forward, right, up } = this.basis();
    return ([1, -1] as const).flatMap((sign) =>
      AXES.map((id, index) => {
        const axis = new Vector3().setComponent(index, sign);
        return { id, sign, label: id.toUpperCase(), x: axis.dot(right), y: -axis.dot(up), depth: -axis.dot(forward) };
      }),
    );
  }

  /** The short way round. */
  private animateTo(theta: number, phi: number, now: number): void {
    const turn = MathUtils.euclideanModulo(theta - this.theta + Math.PI, 2 * Math.PI) - Math.PI;
    const to = { toTheta: this.theta + turn, toPhi: clampPhi(phi) };
    this.animation = { theta: this.theta, phi: this.phi, ...to, start: now };
  }

  private basis(): { forward: Vector3; right: Vector3; up: Vector3 } {
    const forward = this.target.clone().sub(this.perspective.position).normalize();
    const right = forward.clone().cross(WORLD_UP);
    // Only at a pole itself: the views from above and below stop just before it, where the screen's sides are known.
    if (right.lengthSq() < 1e-9) right.set(1, 0, 0);
    right.normalize();
    return { forward, right, up: right.clone().cross(forward).normalize() };
  }

  private updateCamera(): void {
    this.revision += 1;
    const { theta, phi, radius, target } = this;
    for (const camera of [this.perspective, this.orthographic]) {
      camera.position
        .set(Math.sin(phi) * Math.cos(theta), Math.cos(phi), Math.sin(phi) * Math.sin(theta))
        .multiplyScalar(radius)
        .add(target);
      camera.lookAt(target);
    }
    const height = radius * HALF_VIEW;
    const width = height * this.perspective.aspect;
    Object.assign(this.orthographic, { left: -width, right: width, top: height, bottom: -height });
    this.orthographic.updateProjectionMatrix();
  }
}
