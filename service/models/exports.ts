// Writes models in the formats of other programs.
import { strToU8, zipSync } from 'fflate';
import { Float32BufferAttribute, type Group } from 'three';
import { OBJExporter } from 'three/examples/jsm/exporters/OBJExporter.js';
import { STLExporter } from 'three/examples/jsm/exporters/STLExporter.js';
import { writeFbx } from './fbx';
import type { Format } from './formats';
import { type Model, writeGlb, writeGltf } from './glb';
import { loadScene, meshesOf, surfaceOf } from './surface';
import { writeUsdz } from './usdz';

export async function convert(model: Model, format: Format): Promise<Buffer> {
  if (format === 'glb') return writeGlb(model);
  if (format === 'gltf') return writeGltf(model);
  const { scene, animations } = await loadScene(model);
  switch (format) {
    case 'fbx':
      return writeFbx(scene, animations);
    case 'obj':
      return writeObj(scene);
    case 'stl':
      return Buffer.from((new STLExporter().parse(scene, { binary: true }) as DataView).buffer as ArrayBuffer);
    case 'usdz':
      return writeUsdz(scene, animations);
    case '3mf':
      return write3mf(scene);
  }
}

/** The format has no materials of its own: every corner brings its colour. */
function writeObj(scene: Group): Buffer {
  for (const { geometry, material } of meshesOf(scene)) {
    const { position, color } = geometry.attributes;
    const { r, g, b } = material.color;
    const colours = Array.from({ length: position!.count }, (_, corner) => [
      r * (color?.getX(corner) ?? 1),
      g * (color?.getY(corner) ?? 1),
      b * (color?.getZ(corner) ?? 1),
    ]);
    geometry.setAttribute('color', new Float32BufferAttribute(colours.flat(), 3));
    material.name = '';
  }
  return Buffer.from(new OBJExporter().parse(scene));
}

const xml = '<?xml version="1.0" encoding="UTF-8"?>\n';

/** For printers: millimetres, z up. */
function write3mf(scene: Group): Buffer {
  const { positions, materials } = surfaceOf(scene);
  const colours = new Map(meshesOf(scene).map(({ material }) => [material.name, material.color.getHexString()]));
  const names = [...colours.keys()];
  const points = new Map<string, number>();
  const corners: number[] = [];
  for (let at = 0; at < positions.length; at += 3) {
    const [x, y, z] = [0, 1, 2].map((axis) => positions[at + axis]! * 1000) as [number, number, number];
    const vertex = `<vertex x="${x.toFixed(2)}" y="${(-z).toFixed(2)}" z="${y.toFixed(2)}"/>`;
    const point = points.get(vertex) ?? points.size;
    points.set(vertex, point);
    corners.push(point);
  }
  const bases = names.map((name, index) => `<base name="material ${index + 1}" displaycolor="#${colours.get(name)}"/>`);
  const triangles = materials.map(
    (material, triangle) =>
      `<triangle v1="${corners[triangle * 3]}" v2="${corners[triangle * 3 + 1]}" v3="${corners[triangle * 3 + 2]}" pid="1" p1="${names.indexOf(material)}"/>`,
  );
  const model = `${xml}<model unit="millimeter" xmlns="http://schemas.microsoft.com/3dmanufacturing/core/2015/02"><resources><basematerials id="1">${bases.join('')}</basematerials><object id="2" type="model"><mesh><vertices>${[...points.keys()].join('')}</vertices><triangles>${triangles.join('')}</triangles></mesh></object></resources><build><item objectid="2"/></build></model>`;
  return Buffer.from(
    zipSync({
      '[Content_Types].xml': strToU8(
        `${xml}<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="model" ContentType="application/vnd.ms-package.3dmanufacturing-3dmodel+xml"/></Types>`,
      ),
      '_rels/.rels': strToU8(
        `${xml}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Target="/3D/3dmodel.model" Id="rel0" Type="http://schemas.microsoft.com/3dmanufacturing/2013/01/3dmodel"/></Relationships>`,
      ),
      '3D/3dmodel.model': strToU8(model),
    }),
  );
}
