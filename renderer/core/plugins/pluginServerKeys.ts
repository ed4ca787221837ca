const PLUGIN_TYPE_BY_KEY = {
  ART_GENERATOR: 'image.artwork',
  CURATION_CHARACTER_TURNAROUND_GENERATOR: 'image.turnaround_sheet',
  CURATION_SPRITE_SHEET_GENERATOR: 'sprite.sprite',
  CURATION_UI_GENERATOR: 'ui_icon.ui_panel',
  CURATION_INGAME_ICON_GENERATOR: 'ui_icon.ingame_icon',
  CURATION_SKILL_ICON_GENERATOR: 'ui_icon.skill_icon',
  CURATION_GAME_ICON_GENERATOR: 'ui_icon.app_icon',
  CURATION_SOUND_BGM_GENERATOR: 'sound.bgm',
  CURATION_SOUND_SFX_GENERATOR: 'sound.sfx',
  CURATION_SOUND_VOICE_GENERATOR: 'sound.voice',
  CURATION_SOUND_CODE_GENERATOR: 'sound.code',
  GENERAL_3D_GENERATOR: 'three_d.ai_maker',
  UNITY_VIBE_CODING_AGENT: 'code.unity',
  GODOT_VIBE_CODING_AGENT: 'code.godot',
  LUA_VIBE_CODING_AGENT: 'code.roblox_lua',
  PLAN_AGENT: 'planning.game_planning',
} as const;

/** The server's names of the plugins, each with the type that the application knows it by. */
export const PLUGIN_TYPES_BY_SERVER_KEY: ReadonlyMap<string, string> = new Map(Object.entries(PLUGIN_TYPE_BY_KEY));

/** Older names, which the server may still send. */
export const LEGACY_PLUGIN_KEY_ALIASES: ReadonlyMap<string, string> = new Map<string, keyof typeof PLUGIN_TYPE_BY_KEY>([
  ['GENERAL_GAME_DESIGN_AGENT', 'PLAN_AGENT'],
  ['CURATION_MUSIC_BGM_GENERATOR', 'CURATION_SOUND_BGM_GENERATOR'],
  ['CURATION_MUSIC_SFX_GENERATOR', 'CURATION_SOUND_SFX_GENERATOR'],
]);

/** Whether the plugin is known by another name now. */
export function isLegacyPluginKey(key: string | null | undefined): boolean {
  return key != null && LEGACY_PLUGIN_KEY_ALIASES.has(key);
}

export function pluginTypeForServerKey(key: string): string | undefined {
  return PLUGIN_TYPES_BY_SERVER_KEY.get(LEGACY_PLUGIN_KEY_ALIASES.get(key) ?? key);
}

const SERVER_KEYS_BY_TYPE = new Map([...PLUGIN_TYPES_BY_SERVER_KEY].map(([key, pluginType]) => [pluginType, key]));

/** Also a name for plugins that the server doesn't have: saved results are called after it. */
export function serverKeyForPluginType(pluginType: string): string {
  return SERVER_KEYS_BY_TYPE.get(pluginType) ?? pluginType.toUpperCase().replace(/[^A-Z0-9]+/g, '_');
}
