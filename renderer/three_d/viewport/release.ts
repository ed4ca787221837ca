import type { LineSegments, Material, Mesh, Object3D, Texture } from 'three';

const isTexture = (value: unknown): value is Texture => (value as Texture | null)?.isTexture === true;

/** A material and its textures, whose pictures the browser would keep otherwise. Idempotent. */
export function releaseMaterial(material: Material): void {
  for (const value of Object.values(material)) {
    if (!isTexture(value)) continue;
    (value.source?.data as { close?(): void } | null)?.close?.();
    value.dispose();
  }
  material.dispose();
}

export const materialsOf = ({ material }: Mesh): Material[] => [material].flat();

/** Everything below `root`, which is empty then. */
export function disposeObjectTree(root: Object3D): void {
  root.traverse((object) => {
    const mesh = object as Mesh;
    if (!mesh.isMesh && !(object as LineSegments).isLineSegments) return;
    mesh.geometry.dispose();
    for (const material of materialsOf(mesh)) releaseMaterial(material);
  });
  root.clear();
}
