export const pluginCategories = ['planning', 'image', 'sprite', 'ui_icon', 'three_d', 'sound', 'code'] as const;
type Category = (typeof pluginCategories)[number];

interface ServerNames {
  /** What the server calls the plugin. */
  key: string;
  /** An older name, which the server may still send. */
  formerKey?: string;
  /** The plugin's name in addresses. */
  slug: string;
}

/**
 * The plugins that the application knows, each with its names on the server; null where the server has none. A room that
 * must know more of them has one table over `PluginType`, so that a new plugin compiles only when every room knows it.
 */
const SERVER_NAMES = {
  'planning.game_planning': { key: 'PLAN_AGENT', formerKey: 'GENERAL_GAME_DESIGN_AGENT', slug: 'game-design-agent' },
  'image.artwork': { key: 'ART_GENERATOR', slug: 'art-generator' },
  'image.standing_image': null,
  'image.turnaround_sheet': { key: 'CURATION_CHARACTER_TURNAROUND_GENERATOR', slug: 'character-turnaround' },
  'sprite.sprite': { key: 'CURATION_SPRITE_SHEET_GENERATOR', slug: 'curation-sprite-sheet' },
  'sprite.sprite_editor': null,
  'ui_icon.ui_panel': { key: 'CURATION_UI_GENERATOR', slug: 'ui' },
  'ui_icon.ingame_icon': { key: 'CURATION_INGAME_ICON_GENERATOR', slug: 'ingame-icon' },
  'ui_icon.skill_icon': { key: 'CURATION_SKILL_ICON_GENERATOR', slug: 'skill-icon' },
  'ui_icon.app_icon': { key: 'CURATION_GAME_ICON_GENERATOR', slug: 'game-icon' },
  'three_d.ai_maker': { key: 'GENERAL_3D_GENERATOR', slug: '3d-generator' },
  'three_d.character_curation': null,
  'three_d.prop_curation': null,
  'three_d.environment_curation': null,
  'sound.bgm': {
    key: 'CURATION_SOUND_BGM_GENERATOR',
    formerKey: 'CURATION_MUSIC_BGM_GENERATOR',
    slug: 'curation-sound-bgm',
  },
  'sound.sfx': {
    key: 'CURATION_SOUND_SFX_GENERATOR',
    formerKey: 'CURATION_MUSIC_SFX_GENERATOR',
    slug: 'curation-sound-sfx',
  },
  'sound.voice': { key: 'CURATION_SOUND_VOICE_GENERATOR', slug: 'curation-sound-voice' },
  'sound.code': { key: 'CURATION_SOUND_CODE_GENERATOR', slug: 'curation-sound-code' },
  'code.godot': { key: 'GODOT_VIBE_CODING_AGENT', slug: 'godot-vibe-coding' },
  'code.unity': { key: 'UNITY_VIBE_CODING_AGENT', slug: 'unity-vibe-coding' },
  'code.roblox_lua': { key: 'LUA_VIBE_CODING_AGENT', slug: 'lua-vibe-coding' },
} as const satisfies Record<`${Category}.${string}`, ServerNames | null>;

export type PluginType = keyof typeof SERVER_NAMES;

export type PluginTypeIn<Of extends Category> = Extract<PluginType, `${Of}.${string}`>;

/** What the server calls the plugins of these types. */
export type ServerPluginKey<Of extends PluginType = PluginType> = NonNullable<(typeof SERVER_NAMES)[Of]>['key'];

/** The plugins that the server has. */
export const serverPlugins = Object.entries<ServerNames | null>(SERVER_NAMES).flatMap(([pluginType, names]) =>
  names ? [{ pluginType: pluginType as PluginType, ...names }] : [],
);

/** The row of a room's table. The types of saved projects and of the server's catalogue may be any text. */
export function rowOfPlugin<Row>(
  table: Readonly<Partial<Record<PluginType, Row>>>,
  pluginType: string,
): Row | undefined {
  return Object.hasOwn(table, pluginType) ? table[pluginType as PluginType] : undefined;
}
