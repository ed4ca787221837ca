// Every drawn picture of the application as SVG text, with the files that the build makes of it.
import type { ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { CATEGORY_GLYPHS, type GlyphCategory } from '../renderer/ui/categoryGlyphs';
import {
  type IllustratedPluginType,
  pluginMediaPath,
  sharedAssetPaths,
  THUMBNAIL_SIZES,
  thumbnailManifest,
} from '../renderer/ui/sharedAssets';
import { AstronautArt } from './AstronautArt';
import { mix } from './drawing';
import { Landscape } from './Landscape';
import { PluginIconArt } from './PluginIconArt';
import { GradientPlaceholder, ImagePlaceholder, SoundPlaceholder } from './placeholders';
import { PLUGIN_SCENES } from './pluginScenes';

interface Picture {
  svg: string;
  files: { path: string; width: number; height: number }[];
}

function picture(path: string, [width, height]: readonly [number, number], drawing: ReactNode): Picture {
  const svg = (
    <svg
      aria-hidden
      xmlns="http://www.w3.org/2000/svg"
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
    >
      {drawing}
    </svg>
  );
  const copies = thumbnailManifest.get(path) ?? [];
  return {
    svg: renderToStaticMarkup(svg),
    files: [{ path, width, height }, ...copies.map(({ src, ...size }) => ({ path: src, ...size }))],
  };
}

function thumbnail(type: IllustratedPluginType, seed: number): ReactNode {
  const [width, height] = THUMBNAIL_SIZES[type];
  const tones = CATEGORY_GLYPHS[type.split('.')[0] as GlyphCategory];
  return (
    <>
      <Landscape width={width} height={height} seed={seed} sky={tones.to} hills={mix(tones.from, tones.to, 0.35)} />
      <g transform={`translate(${width / 2} ${height / 2}) scale(${(height / 450) * 1.12})`}>
        {PLUGIN_SCENES[type](tones)}
      </g>
    </>
  );
}

const pluginTypes = Object.keys(THUMBNAIL_SIZES) as IllustratedPluginType[];

export const pictures: Picture[] = [
  ...pluginTypes.map((type) => picture(pluginMediaPath('icons', type), [128, 128], <PluginIconArt type={type} />)),
  ...pluginTypes.map((type, index) =>
    picture(pluginMediaPath('thumbnails', type), THUMBNAIL_SIZES[type], thumbnail(type, index + 1)),
  ),
  picture(sharedAssetPaths.placeholder, [256, 256], <ImagePlaceholder />),
  picture(sharedAssetPaths.soundPlaceholder, [768, 768], <SoundPlaceholder />),
  picture(sharedAssetPaths.gradientPlaceholder, [800, 450], <GradientPlaceholder />),
  picture(sharedAssetPaths.astronaut, [1000, 1200], <AstronautArt />),
];
