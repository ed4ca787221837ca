// The names and descriptions of plugins where the catalogue has none, or where the application knows better.
import { type PluginType, rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { localPlugins } from '../../text/catalog/localPlugins';
import type { PluginDefinition } from '../model/pluginDefinition';

type Translate = (key: string) => string;
type LocalPluginText = keyof typeof localPlugins;

interface PluginTexts {
  name: LocalPluginText;
  /** Given only for plugins that run on this computer: whatever the catalogue says, they have these texts. */
  description?: LocalPluginText;
}

/** null for plugins that no catalogue has; their type names them. */
const PLUGIN_TEXTS: Record<PluginType, PluginTexts | null> = {
  'planning.game_planning': { name: 'planningGamePlanningName' },
  'image.artwork': { name: 'imageArtworkName' },
  'image.standing_image': null,
  'image.turnaround_sheet': { name: 'imageTurnaroundName' },
  'sprite.sprite': { name: 'spriteSpriteName' },
  'sprite.sprite_editor': { name: 'spriteEditorName', description: 'spriteEditorDesc' },
  'ui_icon.ui_panel': { name: 'uiPanelName' },
  'ui_icon.ingame_icon': { name: 'uiIngameIconName' },
  'ui_icon.skill_icon': { name: 'uiSkillIconName' },
  'ui_icon.app_icon': { name: 'uiAppIconName' },
  'three_d.ai_maker': { name: 'threeDAiMakerName' },
  'three_d.character_curation': null,
  'three_d.prop_curation': null,
  'three_d.environment_curation': null,
  'sound.bgm': { name: 'soundBgmName' },
  'sound.sfx': { name: 'soundSfxName' },
  'sound.voice': { name: 'soundVoiceName' },
  'sound.code': { name: 'soundCodeName' },
  'code.godot': { name: 'codeEditorName', description: 'codeEditorDesc' },
  'code.unity': { name: 'codeUnityName' },
  'code.roblox_lua': { name: 'codeRobloxName' },
};

export function localPluginName({ pluginType, displayName }: PluginDefinition, t: Translate): string {
  const texts = rowOfPlugin(PLUGIN_TEXTS, pluginType);
  return texts?.description ? t(`localPlugins.${texts.name}`) : displayName;
}

export function localPluginDescription({ pluginType, shortDescription }: PluginDefinition, t: Translate): string {
  const description = rowOfPlugin(PLUGIN_TEXTS, pluginType)?.description;
  return description ? t(`localPlugins.${description}`) : shortDescription;
}

/** The catalogue's name, which can be missing or be just the type; the plugin may also be one that is long gone. */
export function pluginDisplayName(pluginType: string, catalogName: string | undefined, t: Translate): string {
  if (catalogName && catalogName !== pluginType) return catalogName;
  const texts = rowOfPlugin(PLUGIN_TEXTS, pluginType);
  if (texts) return t(`localPlugins.${texts.name}`);
  const words = pluginType.split(/[._-]+/).filter(Boolean);
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ');
}
