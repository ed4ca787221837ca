// What the 3D view can be told, without anything that draws.

export interface ViewportToggles {
  grid: boolean;
  wireframe: boolean;
  turntable: boolean;
}

export interface ViewportLighting {
  keyIntensity: number;
  /** In degrees: 0 lies on the X axis, 90 on the Z axis. */
  keyAzimuth: number;
  /** In degrees above the floor. */
  keyElevation: number;
  fillIntensity: number;
  rimIntensity: number;
}

export type ShadingMode = 'pbr' | 'toon' | 'normal';
/** Which placeholder stands where no model is; any other value is a plain body. */
export type ModelKind = 'character' | 'prop' | 'environment' | (string & {});
export const CAMERA_VIEWS = ['front', 'back', 'left', 'right', 'top', 'bottom'] as const;
export type CameraView = (typeof CAMERA_VIEWS)[number];
export type AxisId = 'x' | 'y' | 'z';

/** One end of an axis as it appears on the screen, in a circle of radius 1 whose y grows downwards. */
export interface OrientationAxis {
  id: AxisId;
  sign: 1 | -1;
  label: string;
  x: number;
  y: number;
  /** Positive toward the viewer. */
  depth: number;
}

export type Vector = readonly [number, number, number];

/** A model among others on the floor. */
export interface StagedModel {
  id: string;
  url: string;
  visible: boolean;
  /** The position adds to where the model stands by itself; the rotation is in radians. */
  transform: { position: Vector; rotation: Vector; scale: number };
}

export const DEFAULT_TOGGLES: ViewportToggles = { grid: true, wireframe: false, turntable: false };
export const DEFAULT_LIGHTING: ViewportLighting = {
  keyIntensity: 3,
  keyAzimuth: 45,
  keyElevation: 50,
  fillIntensity: 1.2,
  rimIntensity: 1,
};
export const DEFAULT_ROUGHNESS = 0.6;
