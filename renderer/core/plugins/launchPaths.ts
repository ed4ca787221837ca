import { LEGACY_PLUGIN_KEY_ALIASES } from './pluginServerKeys';
import { serverPlugins } from './pluginTypes';

/** The server's categories of plugins with the name that each has in addresses. The labels are source texts. */
export const PLUGIN_CATEGORIES = [
  { segment: 'game-design', categoryType: 'GAME_DESIGN', label: '게임기획 플러그인' },
  { segment: '2d', categoryType: 'IMAGE_GENERATION', label: '2D 플러그인' },
  { segment: '3d', categoryType: 'THREE_DIMENSION_GENERATION', label: '3D 플러그인' },
  { segment: 'vibe-coding', categoryType: 'VIBE_CODING_AGENT', label: '바이브코딩 플러그인' },
  { segment: 'sound', categoryType: 'SOUND_GENERATION', label: '사운드 플러그인' },
] as const;

type CategorySegment = (typeof PLUGIN_CATEGORIES)[number]['segment'];

/** The names in addresses of what works on the web only. */
const WEB_PLUGIN_SLUGS = {
  PIXEL_WIZARD: 'pixel-wizard',
  LORA_CHARACTER_GENERATOR: 'lora-character',
  LORA_CONCEPT_GENERATOR: 'lora-concept',
  LORA_ICON_GENERATOR: 'lora-icon',
  LORA_DARKFANTASY_GENERATOR: 'lora-darkfantasy',
  LORA_FANTASY_GENERATOR: 'lora-fantasy',
  LORA_SCIFI_GENERATOR: 'lora-scifi',
  LORA_CYBERPUNK_GENERATOR: 'lora-cyberpunk',
  LORA_POSTAPOCALYPTIC_GENERATOR: 'lora-postapocalyptic',
  LORA_PIXEL_ART_GENERATOR: 'lora-pixel-art',
};

/** By the server's names of the plugins. */
const PLUGIN_KEY_SLUGS: ReadonlyMap<string, string> = new Map([
  ...serverPlugins.map(({ key, slug }) => [key, slug] as const),
  ...Object.entries(WEB_PLUGIN_SLUGS),
]);

/** The tab of a project under which a category works; null for one that has none. */
export function categorySegmentFor(categoryType: string): Exclude<CategorySegment, 'vibe-coding'> | null {
  const segment = PLUGIN_CATEGORIES.find((category) => category.categoryType === categoryType)?.segment;
  return segment && segment !== 'vibe-coding' ? segment : null;
}

/** The plugin's name in addresses, also for an older name of the plugin. */
function pluginKeySlug(pluginKey: string): string | undefined {
  return PLUGIN_KEY_SLUGS.get(LEGACY_PLUGIN_KEY_ALIASES.get(pluginKey) ?? pluginKey);
}

/** Where a plugin of the server's catalogue starts; null for one that isn't known here. */
export function pluginLaunchPath(pluginKey: string, categoryType: string, projectId?: number): string | null {
  const slug = pluginKeySlug(pluginKey);
  if (!slug) return null;
  const segment = categorySegmentFor(categoryType);
  if (projectId && segment) {
    const path = `/projects/${projectId}/${segment}`;
    return segment === 'game-design' ? path : `${path}?plugin=${slug}`;
  }
  return `/projects?plugin=${slug}${segment ? `&category=${segment}` : ''}`;
}

/** The catalogue's address, for the project that an address parameter names. */
export function pluginLibraryPath(projectId: unknown): string {
  const id = typeof projectId === 'string' && /^[0-9]+$/.test(projectId) ? Number(projectId) : 0;
  return Number.isSafeInteger(id) && id > 0 ? `/plugin?projectId=${id}` : '/plugin';
}
