// Models: a finished one, in other colours or with fewer faces, as a file of any format or as a picture.
import { readFileSync } from 'node:fs';
import { encodePng } from '../drawing/png';
import { convert } from '../models/exports';
import type { Format } from '../models/formats';
import { type Model, readGlb } from '../models/glb';
import { paint } from '../models/paint';
import { drawPortrait } from '../models/portrait';
import { remesh } from '../models/remesh';
import { loadScene, surfaceOf } from '../models/surface';
import { artFile, findModel } from './art';

export interface ModelLook {
  /** Which finished model, and in what state: "textured", "rigged", "walk" and the like. */
  model: string;
  variant: string;
  mostFaces?: number | undefined;
  paint?: { colours: number[][]; share: number; isShiny: boolean } | undefined;
}

export interface ModelRecipe {
  kind: 'model';
  look: ModelLook;
  format: Format;
}

export interface PortraitRecipe {
  kind: 'portrait';
  look: ModelLook;
}

/** The finished remesh serves where it has at least this share of the wanted faces. */
const ENOUGH = 0.9;

async function build({ model, variant, mostFaces, paint: colours }: ModelLook): Promise<Model> {
  const { file, triangles } = findModel(model, variant)!;
  const careful = findModel(model, 'remesh');
  const read = (name: string) => readGlb(readFileSync(artFile(name)));
  let built: Model;
  if (mostFaces === undefined || mostFaces >= triangles) built = read(file);
  else if (careful && careful.triangles <= mostFaces && careful.triangles >= mostFaces * ENOUGH) {
    built = read(careful.file);
  } else {
    const whole = read(file);
    const { scene } = await loadScene(whole);
    built = remesh(surfaceOf(scene), whole.gltf.materials, model, mostFaces);
  }
  return colours ? paint(built, colours.colours, colours.share, colours.isShiny) : built;
}

export const writeModel = async ({ look, format }: ModelRecipe): Promise<Buffer> => convert(await build(look), format);

export async function drawModel({ look }: PortraitRecipe): Promise<Buffer> {
  const { scene } = await loadScene(await build(look));
  return encodePng(drawPortrait(surfaceOf(scene)));
}
