// The names and descriptions of plugins where the catalogue has none, or where the application knows better.
import type { PluginDefinition } from '../model/pluginDefinition';

type Translate = (key: string) => string;

const NAME_KEYS: ReadonlyMap<string, string> = new Map([
  ['planning.game_planning', 'planningGamePlanningName'],
  ['image.artwork', 'imageArtworkName'],
  ['image.turnaround_sheet', 'imageTurnaroundName'],
  ['sprite.sprite', 'spriteSpriteName'],
  ['ui_icon.ui_panel', 'uiPanelName'],
  ['ui_icon.ingame_icon', 'uiIngameIconName'],
  ['ui_icon.skill_icon', 'uiSkillIconName'],
  ['ui_icon.app_icon', 'uiAppIconName'],
  ['three_d.ai_maker', 'threeDAiMakerName'],
  ['sound.bgm', 'soundBgmName'],
  ['sound.sfx', 'soundSfxName'],
  ['sound.voice', 'soundVoiceName'],
  ['sound.code', 'soundCodeName'],
  ['code.godot', 'codeEditorName'],
  ['code.unity', 'codeUnityName'],
  ['code.roblox_lua', 'codeRobloxName'],
  ['sprite.sprite_editor', 'spriteEditorName'],
]);

/** The plugins that run on this computer: whatever the catalogue says, they have these texts. */
const LOCAL_PLUGIN_TEXTS: ReadonlyMap<string, { name: string; description: string }> = new Map([
  ['code.godot', { name: 'codeEditorName', description: 'codeEditorDesc' }],
  ['sprite.sprite_editor', { name: 'spriteEditorName', description: 'spriteEditorDesc' }],
]);

export function localPluginName({ pluginType, displayName }: PluginDefinition, t: Translate): string {
  const texts = LOCAL_PLUGIN_TEXTS.get(pluginType);
  return texts ? t(`localPlugins.${texts.name}`) : displayName;
}

export function localPluginDescription({ pluginType, shortDescription }: PluginDefinition, t: Translate): string {
  const texts = LOCAL_PLUGIN_TEXTS.get(pluginType);
  return texts ? t(`localPlugins.${texts.description}`) : shortDescription;
}

/** The catalogue's name, which can be missing or be just the type; the plugin may also be one that is long gone. */
export function pluginDisplayName(pluginType: string, catalogName: string | undefined, t: Translate): string {
  if (catalogName && catalogName !== pluginType) return catalogName;
  const key = NAME_KEYS.get(pluginType);
  if (key) return t(`localPlugins.${key}`);
  const words = pluginType.split(/[._-]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}
