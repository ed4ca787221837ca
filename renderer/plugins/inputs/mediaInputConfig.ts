import { type PluginTypeIn, rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { PluginCategory } from '../../projects/model/pluginDefinition';
import type { ValueFormatSpec } from '../../text';
import type { media } from '../../text/catalog/media';
import { mediaInputConfigs } from './mediaInputConfigs';

/** The plugins that generate pictures and sounds. */
export type MediaPluginType = Exclude<PluginTypeIn<'image' | 'sprite' | 'ui_icon' | 'sound'>, 'sprite.sprite_editor'>;

type MediaTextKey = `media.${keyof typeof media}`;

/**
 * What a media plugin asks people for, what that costs, and what kind of result it gives. Where it sends that stands in
 * `mediaRequests.ts`. Labels that begin with "media." are text keys; any other label is shown as it is.
 */
export interface MediaInputConfig {
  readonly referenceLabel: MediaTextKey;
  /** How many reference images it takes. */
  readonly referenceSlots: number;
  /** The first slot must be filled. */
  readonly referenceRequired?: boolean;
  readonly promptPlaceholder: MediaTextKey;
  readonly dropdowns: readonly DropdownSpec[];
  /** Asked before a generation; without any it begins at once. */
  readonly curation: readonly CurationGroup[];
  readonly outputKind: MediaWorkspaceOutputKind;
  readonly supportsTransparentBackground?: boolean;
  /** Credits for one generation. The catalogue's price replaces it. */
  readonly creditCost: number;
  /** The dropdown whose value names the price in `featureCreditCosts`. */
  readonly creditFeatureDropdownId?: string;
  /** The length of the prompt names the price in `featureCreditCosts`. */
  readonly promptCreditTiers?: readonly CreditTier[];
  readonly maxPromptLength?: number;
  /** Takes the place of the plain prompt field. */
  readonly promptEditor?: 'voiceScript';
  /** Only from the catalogue. */
  readonly featureCreditCosts?: Readonly<Record<string, number>>;
}

export type MediaWorkspaceOutputKind = 'image' | 'spritesheet' | 'audio' | 'sound_code';

/** A setting: how people choose it, how a request tells it, and how a history gives it back. */
export interface DropdownSpec {
  /** The value is stored under it. */
  readonly id: string;
  /** The field of the request. Histories name it so as well, or in snake case. */
  readonly serviceName: string;
  /** What is sent for a value that may be missing. Without it, that is the value, or else the default. */
  readonly sent?: (value: string | undefined) => string | undefined;
  readonly label: MediaTextKey;
  readonly options: readonly string[];
  readonly defaultValue: string;
  readonly optionLabels?: Readonly<Record<string, string>>;
  /** How values without a label are shown. */
  readonly display?: ValueFormatSpec;
}

/** One question with its answers. */
export interface CurationGroup {
  readonly id: string;
  readonly label: string;
  /** May be empty where people answer in their own words. */
  readonly options: readonly string[];
  readonly allowCustom: boolean;
  readonly display?: ValueFormatSpec;
}

export interface CreditTier {
  /** The longest prompt of the tier, in characters. */
  readonly boundary: number;
  readonly feature: string;
}

/** The types whose record stands in for those of their category that have none. */
const CATEGORY_FALLBACKS: Partial<Record<PluginCategory, MediaPluginType>> = {
  image: 'image.standing_image',
  sprite: 'sprite.sprite',
  ui_icon: 'ui_icon.ui_panel',
  sound: 'sound.bgm',
};

export function getMediaInputConfig(pluginType: string, category: PluginCategory): MediaInputConfig {
  return (
    rowOfPlugin(mediaInputConfigs, pluginType) ?? mediaInputConfigs[CATEGORY_FALLBACKS[category] ?? 'image.artwork']
  );
}
