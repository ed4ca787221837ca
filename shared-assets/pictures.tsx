// Every drawn picture of the application as SVG text, with the files that the build makes of it.
import type { ReactNode } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { CATEGORY_GLYPHS, type GlyphCategory } from '../renderer/ui/categoryGlyphs';
import {
  type IllustratedPluginType,
  pluginMediaPath,
  projectCoverPaths,
  type Size,
  sharedAssetPaths,
  thumbnailManifest,
  thumbnails,
} from '../renderer/ui/sharedAssets';
import { COVER_ART } from './coverArt';
import { mix } from './drawing';
import { Landscape } from './Landscape';
import { PluginIconArt } from './PluginIconArt';
import { GradientPlaceholder, ImagePlaceholder, SoundPlaceholder } from './placeholders';
import { PLUGIN_ART } from './pluginArt';
import { HomeScene, SignInScene } from './sceneArt';

interface Picture {
  svg: string;
  /**
   * The drawing's own file comes first, then its copies in other sizes. All of them are made from
   * the one SVG text.
   */
  files: { path: string; width: number; height: number }[];
}

function picture(path: string, [width, height]: Size, drawing: ReactNode): Picture {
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
  // A path without an entry in the manifest has no copies and yields only its own file.
  const copies = thumbnailManifest.get(path) ?? [];
  return {
    svg: renderToStaticMarkup(svg),
    files: [{ path, width, height }, ...copies.map(({ src, ...size }) => ({ path: src, ...size }))],
  };
}

function thumbnail(type: IllustratedPluginType, [width, height]: Size, seed: number): ReactNode {
  // The scene has its origin in the middle, hence the move to half the width and height. Its scale
  // follows the height alone: 1.12 at 450 high, 0.56 at 225.
  const tones = CATEGORY_GLYPHS[type.split('.')[0] as GlyphCategory];
  return (
    <>
      <Landscape width={width} height={height} seed={seed} sky={tones.to} hills={mix(tones.from, tones.to, 0.35)} />
      <g transform={`translate(${width / 2} ${height / 2}) scale(${(height / 450) * 1.12})`}>
        {PLUGIN_ART[type].scene(tones)}
      </g>
    </>
  );
}

/** Each drawing twice, the second time mirrored. */
function cover(index: number): ReactNode {
  // The drawings beyond the first round are mirrored: with six covers, index 7 is the second one
  // turned round. Read from the right, the transform enlarges, flips to negative x and moves back
  // by 960, so the left edge lands on the right one.
  const mirror = index < COVER_ART.length ? '' : 'translate(960) scale(-1 1) ';
  return <g transform={`${mirror}scale(1.5)`}>{COVER_ART[index % COVER_ART.length]}</g>;
}

/**
 * Everything here is rendered as soon as the module is imported. The sizes of the fixed pictures
 * repeat those their components draw at, so both have to change together. A plugin's place in the
 * list is the seed of its landscape, and reordering changes the backgrounds.
 */
export const pictures: Picture[] = [
  ...thumbnails.map(({ type }) => picture(pluginMediaPath('icons', type), [128, 128], <PluginIconArt type={type} />)),
  ...thumbnails.map(({ type, size }, index) =>
    picture(pluginMediaPath('thumbnails', type), size, thumbnail(type, size, index + 1)),
  ),
  picture(sharedAssetPaths.placeholder, [256, 256], <ImagePlaceholder />),
  picture(sharedAssetPaths.soundPlaceholder, [768, 768], <SoundPlaceholder />),
  picture(sharedAssetPaths.gradientPlaceholder, [800, 450], <GradientPlaceholder />),
  picture(sharedAssetPaths.astronaut, [1000, 1200], <SignInScene />),
  picture(sharedAssetPaths.homeScene, [1280, 480], <HomeScene />),
  ...projectCoverPaths.map((path, index) => picture(path, [960, 408], cover(index))),
];
