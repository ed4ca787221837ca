import {
  type Color,
  DataTexture,
  type Material,
  type Mesh,
  MeshNormalMaterial,
  MeshToonMaterial,
  NearestFilter,
  type Object3D,
  RedFormat,
  type Texture,
} from 'three';
import { materialsOf, releaseMaterial } from './release';
import { DEFAULT_ROUGHNESS, type ShadingMode } from './viewportOptions';

/** A mesh with its materials for each way of shading. */
export interface RegisteredMesh {
  mesh: Mesh;
  pbr: Material | Material[];
  toon: Material;
  normal: Material;
}

const NO_COLOUR = 0xcfcfcf;
type Look = Material & {
  color?: Color;
  map?: Texture | null;
  roughness?: number;
  shininess?: number;
  wireframe?: boolean;
};

function createToonGradient(): DataTexture {
  const gradient = new DataTexture(new Uint8Array([70, 130, 190, 255]), 4, 1, RedFormat);
  gradient.minFilter = NearestFilter;
  gradient.magFilter = NearestFilter;
  gradient.generateMipmaps = false;
  gradient.needsUpdate = true;
  return gradient;
}

/** How all displayed meshes look. Materials are made once for each mesh; a change only swaps them. */
export class MeshShading {
  private readonly toonGradient = createToonGradient();
  private meshes: RegisteredMesh[] = [];
  private mode: ShadingMode = 'pbr';
  private shownRoughness = DEFAULT_ROUGHNESS;
  private wireframe: boolean;

  constructor(wireframe: boolean) {
    this.wireframe = wireframe;
  }

  get roughness(): number {
    return this.shownRoughness;
  }

  registerLoadedMeshes(root: Object3D): RegisteredMesh[] {
    const added: RegisteredMesh[] = [];
    root.traverse((object) => {
      const mesh = object as Mesh;
      if (!mesh.isMesh) return;
      const [first] = materialsOf(mesh) as Look[];
      const color = first?.color ?? NO_COLOUR;
      const toon = new MeshToonMaterial({ color, map: first?.map ?? null, gradientMap: this.toonGradient });
      added.push({ mesh, pbr: mesh.material, toon, normal: new MeshNormalMaterial({ flatShading: true }) });
    });
    this.meshes.push(...added);
    this.setWireframe(this.wireframe);
    this.setMode(this.mode);
    this.setRoughness(this.shownRoughness);
    return added;
  }

  release(meshes: readonly RegisteredMesh[] = this.meshes): void {
    const released = new Set(meshes);
    this.meshes = this.meshes.filter((each) => !released.has(each));
    for (const { pbr, toon, normal } of released) for (const each of [pbr, toon, normal].flat()) releaseMaterial(each);
  }

  setMode(mode: ShadingMode): void {
    this.mode = mode;
    for (const registered of this.meshes) registered.mesh.material = registered[mode];
  }

  setRoughness(roughness: number): void {
    this.shownRoughness = roughness;
    for (const { pbr } of this.meshes) {
      for (const material of [pbr].flat() as Look[]) {
        if (material.roughness !== undefined) material.roughness = roughness;
        else if (material.shininess !== undefined) material.shininess = (1 - roughness) * 100;
      }
    }
  }

  setWireframe(on: boolean): void {
    this.wireframe = on;
    for (const { pbr, toon, normal } of this.meshes) {
      for (const material of [pbr, toon, normal].flat() as Look[]) material.wireframe = on;
    }
  }

  dispose(): void {
    this.release();
    this.toonGradient.dispose();
  }
}
