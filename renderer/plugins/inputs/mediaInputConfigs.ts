import { loadTexts } from '../../text';
import { IMAGE_SIZE_LABELS, IMAGE_SIZES, normalizeImageSize } from './imageSizes';
import type { CurationGroup, DropdownSpec, MediaInputConfig, MediaPluginType } from './mediaInputConfig';
import { MAX_VOICE_SCRIPT_LENGTH } from './voiceScript';

// Generations go on, and name their settings, where no screen has loaded them.
await loadTexts('media');

/** The settings of all plugins, by their ids. Requests tell them in this order. */
const settings = {
  ratio: {
    serviceName: 'aspectRatio',
    sent: normalizeImageSize,
    label: 'media.dropdownRatio',
    options: IMAGE_SIZES,
    defaultValue: '1024x1024',
    optionLabels: IMAGE_SIZE_LABELS,
  },
  imageDetail: {
    serviceName: 'imageType',
    label: 'media.dropdownImageStyle',
    options: ['illustration', 'photo'],
    defaultValue: 'illustration',
    optionLabels: { illustration: 'media.optIllustration', photo: 'media.optPhoto' },
  },
  duration: {
    serviceName: 'duration',
    sent: (value) => value?.replace(/\D/g, '') || undefined,
    label: 'media.dropdownDuration',
    options: ['30', '60', '120', '190'],
    defaultValue: '30',
    display: { kind: 'unit', unit: 'second' },
  },
  voice: {
    serviceName: 'voice',
    label: 'media.dropdownVoice',
    options: ['calm_female', 'calm_male', 'young_female', 'young_male', 'deep_male'],
    defaultValue: 'calm_female',
    optionLabels: {
      calm_female: 'media.optVoiceCalmFemale',
      calm_male: 'media.optVoiceCalmMale',
      young_female: 'media.optVoiceYoungFemale',
      young_male: 'media.optVoiceYoungMale',
      deep_male: 'media.optVoiceDeepMale',
    },
  },
  language: {
    serviceName: 'language',
    label: 'media.dropdownLanguage',
    options: ['auto', 'ko', 'en', 'ja'],
    defaultValue: 'auto',
    optionLabels: {
      auto: 'media.optLangAuto',
      ko: 'media.optLangKo',
      en: 'media.optLangEn',
      ja: 'media.optLangJa',
    },
  },
  speed: {
    serviceName: 'speed',
    label: 'media.dropdownSpeed',
    options: ['0.8', '1.0', '1.2'],
    defaultValue: '1.0',
    optionLabels: { '0.8': 'media.optSpeedSlow', '1.0': 'media.optSpeedNormal', '1.2': 'media.optSpeedFast' },
  },
} satisfies Record<string, Omit<DropdownSpec, 'id'>>;

type SettingId = keyof typeof settings;

const dropdowns = (...ids: SettingId[]): DropdownSpec[] => ids.map((id) => ({ id, ...settings[id] }));

export const mediaSettings = dropdowns(...(Object.keys(settings) as SettingId[]));

const genre: CurationGroup = {
  id: 'genre',
  label: 'media.curationGenre',
  options: ['RPG', 'FPS', 'Strategy', 'Horror', 'Casual', 'MOBA', 'Soulslike', 'Simulation'],
  allowCustom: true,
};

const style: CurationGroup = {
  id: 'style',
  label: 'media.curationStyle',
  options: ['Minimal', 'Fantasy', 'Modern', 'Dark'],
  allowCustom: true,
};

const uiCategory: CurationGroup = {
  id: 'uiCategory',
  label: 'media.curationUiCategory',
  options: ['Main lobby', 'Combat', 'Character growth', 'Inventory', 'Exploration', 'Rewards', 'Progression', 'Social'],
  allowCustom: true,
};

const mood: CurationGroup = {
  id: 'mood',
  label: 'media.curationMood',
  options: ['Calm', 'Tense', 'Combat', 'Melancholy', 'Upbeat', 'Epic'],
  allowCustom: true,
};

/** How the questions of a sound are asked: all of them, with the given answers only, and never without a question. */
export const AUDIO_CURATION_RULES = { requireAll: true, allowEmpty: false, allowCustom: false } as const;

const image = {
  outputKind: 'image',
  referenceLabel: 'media.refImage',
  referenceSlots: 6,
  dropdowns: dropdowns('ratio'),
  supportsTransparentBackground: true,
  creditCost: 10,
} as const satisfies Partial<MediaInputConfig>;

const sound = {
  outputKind: 'audio',
  referenceLabel: 'media.refSoundCover',
  referenceSlots: 1,
  dropdowns: [],
  curation: [],
} as const satisfies Partial<MediaInputConfig>;

export const mediaInputConfigs: Readonly<Record<MediaPluginType, MediaInputConfig>> = {
  'image.artwork': {
    ...image,
    promptPlaceholder: 'media.promptArtwork',
    dropdowns: dropdowns('imageDetail', 'ratio'),
    curation: [],
  },
  'image.standing_image': {
    ...image,
    promptPlaceholder: 'media.promptArtwork',
    dropdowns: dropdowns('imageDetail', 'ratio'),
    curation: [genre, style],
  },
  'image.turnaround_sheet': { ...image, promptPlaceholder: 'media.promptTurnaround', curation: [genre, style] },
  'sprite.sprite': {
    ...image,
    outputKind: 'spritesheet',
    referenceSlots: 1,
    referenceRequired: true,
    promptPlaceholder: 'media.promptSprite',
    dropdowns: [],
    curation: [],
    creditCost: 65,
  },
  'ui_icon.ui_panel': { ...image, promptPlaceholder: 'media.promptUiPanel', curation: [genre, style, uiCategory] },
  'ui_icon.ingame_icon': { ...image, promptPlaceholder: 'media.promptIcon', curation: [genre, style, uiCategory] },
  'ui_icon.skill_icon': { ...image, promptPlaceholder: 'media.promptSkillIcon', curation: [genre, style, uiCategory] },
  'ui_icon.app_icon': { ...image, promptPlaceholder: 'media.promptAppIcon', curation: [genre, style] },
  'sound.bgm': {
    ...sound,
    promptPlaceholder: 'media.promptBgm',
    dropdowns: dropdowns('duration'),
    curation: [genre, mood],
    creditCost: 50,
    creditFeatureDropdownId: 'duration',
  },
  'sound.sfx': { ...sound, promptPlaceholder: 'media.promptSfx', curation: [mood], creditCost: 20 },
  'sound.voice': {
    ...sound,
    promptPlaceholder: 'media.promptVoice',
    dropdowns: dropdowns('voice', 'language', 'speed'),
    creditCost: 10,
    promptCreditTiers: [
      { boundary: 200, feature: '200' },
      { boundary: 1000, feature: '1000' },
      { boundary: 5000, feature: '5000' },
    ],
    maxPromptLength: MAX_VOICE_SCRIPT_LENGTH,
    promptEditor: 'voiceScript',
  },
  'sound.code': { ...sound, outputKind: 'sound_code', promptPlaceholder: 'media.promptCodeSound', creditCost: 20 },
};
