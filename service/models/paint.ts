// Gives a model the colours of a picture: its darkest material takes the darkest one, and so on.
import sharp from 'sharp';
import type { Model } from './glb';

const COLOURS = 8;

/** The main colours of a picture from dark to light, as red, green and blue from 0 to 1. */
export async function coloursOf(picture: Uint8Array): Promise<number[][]> {
  const few = await sharp(picture)
    .resize(96, 96, { fit: 'inside' })
    .png({ palette: true, colours: COLOURS + 1, dither: 0 })
    .toBuffer();
  const { data } = await sharp(few).ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  const counts = new Map<string, number>();
  for (let at = 0; at < data.length; at += 4) {
    if (data[at + 3]! < 128) continue;
    const colour = `${data[at]} ${data[at + 1]} ${data[at + 2]}`;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  return [...counts.keys()]
    .map((colour) => colour.split(' ').map((value) => Number(value) / 255))
    .sort((one, other) => lightnessOf(one) - lightnessOf(other));
}

const lightnessOf = ([red = 0, green = 0, blue = 0]: number[]) => 0.3 * red + 0.59 * green + 0.11 * blue;

/** `share` is how much of the picture's colours it takes. Without `isShiny` nothing of it is metal. */
export function paint({ gltf, binary }: Model, colours: number[][], share: number, isShiny: boolean): Model {
  const colourOf = (material: number) =>
    gltf.materials[material]!.pbrMetallicRoughness?.baseColorFactor ?? [1, 1, 1, 1];
  const order = [...gltf.materials.keys()].sort(
    (one, other) => lightnessOf(colourOf(one)) - lightnessOf(colourOf(other)),
  );
  const materials = gltf.materials.map((material, index) => {
    const place = order.indexOf(index) / Math.max(1, order.length - 1);
    const picked = colours[Math.round(place * (colours.length - 1))] ?? [1, 1, 1];
    const own = colourOf(index);
    return {
      ...material,
      pbrMetallicRoughness: {
        ...material.pbrMetallicRoughness,
        baseColorFactor: [
          ...picked.map((value, channel) => own[channel]! + (value ** 2.2 - own[channel]!) * share),
          own[3] ?? 1,
        ],
        ...(!isShiny && { metallicFactor: 0, roughnessFactor: 0.9 }),
      },
    };
  });
  return { gltf: { ...gltf, materials }, binary };
}
