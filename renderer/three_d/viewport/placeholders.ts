import {
  BoxGeometry,
  type BufferGeometry,
  CapsuleGeometry,
  CylinderGeometry,
  Group,
  IcosahedronGeometry,
  Mesh,
  MeshStandardMaterial,
  SphereGeometry,
  TorusKnotGeometry,
} from 'three';
import type { ModelKind } from './viewportOptions';

const BODY = 0x8b6dff;
const BASE = 0x37c2a6;

function part(geometry: BufferGeometry, y: number, { color = BODY, x = 0, z = 0 } = {}): Mesh {
  const mesh = new Mesh(geometry, new MeshStandardMaterial({ color, metalness: 0.1 }));
  mesh.position.set(x, y, z);
  return mesh;
}

const BUILDINGS = [
  { x: -1, height: 0.7, z: -0.8, width: 0.7 },
  { x: 0.9, height: 1, z: 0.4, width: 1 },
  { x: 0.2, height: 0.5, z: 1.1, width: 0.5 },
];

function partsOf(kind: ModelKind): Mesh[] {
  switch (kind) {
    case 'character':
      return [
        part(new CapsuleGeometry(0.55, 1.1, 6, 16), 1),
        part(new SphereGeometry(0.42, 24, 16), 2.1),
        part(new CylinderGeometry(0.7, 0.7, 0.15, 24), 0.08, { color: BASE }),
      ];
    case 'prop':
      return [part(new TorusKnotGeometry(0.7, 0.24, 120, 16), 1.1)];
    case 'environment':
      return [
        part(new BoxGeometry(4, 0.2, 4), 0.1, { color: BASE }),
        ...BUILDINGS.map(({ x, height, z, width }) =>
          part(new BoxGeometry(width, height, width), 0.2 + height / 2, { x, z }),
        ),
      ];
    default:
      return [part(new IcosahedronGeometry(1), 1.1)];
  }
}

/** Stands where a model will be. */
export const buildPlaceholder = (kind: ModelKind): Group => new Group().add(...partsOf(kind));
