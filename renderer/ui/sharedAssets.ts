// The pictures that are served with the page, and the smaller copies of them that a build makes.
import type { PluginType } from '../core/plugins/pluginTypes';

interface ImageVariant {
  src: string;
  width: number;
  height: number;
}

export const sharedAssetPaths = {
  placeholder: '/shared-assets/placeholders/placeholder.png',
  soundPlaceholder: '/shared-assets/placeholders/sound-placeholder.png',
  gradientPlaceholder: '/shared-assets/placeholders/gradient-placeholder.png',
  astronaut: '/shared-assets/auth/astronaut.png',
  homeScene: '/shared-assets/home/scene.webp',
  googleSymbol: '/shared-assets/auth/google-g.svg',
  kakaoSymbol: '/shared-assets/auth/kakao-symbol.svg',
} as const;

/** What projects without a picture of their own show, over a colour. */
export const projectCoverPaths = Array.from({ length: 12 }, (_, index) => `/shared-assets/covers/${index}.webp`);

export function pluginMediaPath(kind: 'icons' | 'thumbnails', name: string, ext = 'png'): string {
  return `/shared-assets/plugins/${kind}/${encodeURIComponent(name)}.${ext}`;
}

export type Size = readonly [width: number, height: number];

/** The size of every plugin's thumbnail. Each of them has an icon too; null for those that show their category's. */
const THUMBNAIL_SIZES = {
  'planning.game_planning': [800, 450],
  'image.artwork': [800, 450],
  // A row of figures: wider than the others.
  'image.standing_image': [800, 343],
  'image.turnaround_sheet': [800, 450],
  'sprite.sprite': [800, 450],
  'sprite.sprite_editor': [800, 450],
  'ui_icon.ui_panel': [800, 450],
  'ui_icon.ingame_icon': [800, 450],
  'ui_icon.skill_icon': [800, 450],
  'ui_icon.app_icon': [800, 450],
  'three_d.ai_maker': [800, 450],
  'three_d.character_curation': [800, 450],
  'three_d.prop_curation': [800, 450],
  'three_d.environment_curation': [800, 450],
  'sound.bgm': [800, 450],
  'sound.sfx': [800, 450],
  'sound.voice': null,
  'sound.code': null,
  'code.godot': [640, 360],
  'code.unity': [640, 360],
  'code.roblox_lua': [640, 360],
} as const satisfies Record<PluginType, Size | null>;

export type IllustratedPluginType = {
  [Type in PluginType]: (typeof THUMBNAIL_SIZES)[Type] extends Size ? Type : never;
}[PluginType];

/** One copy for each target width, which its name carries; none is wider than the picture, and no width comes twice. */
function copiesOf(path: string, [width, height]: Size, targets: readonly number[]): [string, ImageVariant[]] {
  const name = path.replace('/shared-assets/', '/shared-assets/generated/thumbnails/').replace(/\.png$/, '');
  const copies = targets.map((target) => {
    const copyWidth = Math.min(target, width);
    return { src: `${name}-${target}.webp`, width: copyWidth, height: Math.round((copyWidth * height) / width) };
  });
  return [path, copies.filter((copy, index) => copy.width !== copies[index - 1]?.width)];
}

export const thumbnails = Object.entries(THUMBNAIL_SIZES).flatMap(([type, size]) =>
  size ? [{ type: type as IllustratedPluginType, size }] : [],
);

/** The full-size pictures and their copies, the narrowest first. */
export const thumbnailManifest: ReadonlyMap<string, readonly ImageVariant[]> = new Map([
  ...thumbnails.map(({ type }) => copiesOf(pluginMediaPath('icons', type), [128, 128], [128])),
  ...thumbnails.map(({ type, size }) => copiesOf(pluginMediaPath('thumbnails', type), size, [384, 768])),
  copiesOf(sharedAssetPaths.placeholder, [256, 256], [384, 768]),
  copiesOf(sharedAssetPaths.soundPlaceholder, [768, 768], [384, 768]),
  copiesOf(sharedAssetPaths.gradientPlaceholder, [800, 450], [384, 768]),
  copiesOf(sharedAssetPaths.astronaut, [1000, 1200], [1000]),
]);

interface ResponsiveImage {
  src: string;
  srcSet?: string;
}

/** What to load in place of a shared picture; nothing for any other address. */
export function responsiveImageFor(path: string): ResponsiveImage | undefined {
  const copies = thumbnailManifest.get(path);
  const widest = copies?.at(-1);
  if (!copies || !widest) return undefined;
  if (copies.length === 1) return { src: widest.src };
  return { src: widest.src, srcSet: copies.map(({ src, width }) => `${src} ${width}w`).join(', ') };
}
