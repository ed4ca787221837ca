import { loadTexts } from '../../text';
import { IMAGE_SIZE_LABELS, IMAGE_SIZES } from './imageSizes';
import {
  APP_ICON_TYPES,
  artEndpoint,
  curationEndpoint,
  effectEndpoint,
  musicEndpoint,
  soundCodeEndpoint,
  spriteSheetEndpoint,
  voiceEndpoint,
} from './mediaEndpoints';
import type { CurationGroup, DropdownSpec, MediaInputConfig, MediaPluginType } from './mediaInputConfig';
import { MAX_VOICE_SCRIPT_LENGTH } from './voiceScript';

// The services read this table as well, and come before any workspace.
await loadTexts('media');

const ratio: DropdownSpec = {
  id: 'ratio',
  label: 'media.dropdownRatio',
  options: IMAGE_SIZES,
  defaultValue: '1024x1024',
  optionLabels: IMAGE_SIZE_LABELS,
};

const imageDetail: DropdownSpec = {
  id: 'imageDetail',
  label: 'media.dropdownImageStyle',
  options: ['illustration', 'photo'],
  defaultValue: 'illustration',
  optionLabels: { illustration: 'media.optIllustration', photo: 'media.optPhoto' },
};

const duration: DropdownSpec = {
  id: 'duration',
  label: 'media.dropdownDuration',
  options: ['30', '60', '120', '190'],
  defaultValue: '30',
  display: { kind: 'unit', unit: 'second' },
};

const voice: DropdownSpec = {
  id: 'voice',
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
};

const language: DropdownSpec = {
  id: 'language',
  label: 'media.dropdownLanguage',
  options: ['auto', 'ko', 'en', 'ja'],
  defaultValue: 'auto',
  optionLabels: {
    auto: 'media.optLangAuto',
    ko: 'media.optLangKo',
    en: 'media.optLangEn',
    ja: 'media.optLangJa',
  },
};

const speed: DropdownSpec = {
  id: 'speed',
  label: 'media.dropdownSpeed',
  options: ['0.8', '1.0', '1.2'],
  defaultValue: '1.0',
  optionLabels: { '0.8': 'media.optSpeedSlow', '1.0': 'media.optSpeedNormal', '1.2': 'media.optSpeedFast' },
};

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

const image = {
  referenceLabel: 'media.refImage',
  referenceSlots: 6,
  dropdowns: [ratio],
  outputKind: 'image',
  supportsTransparentBackground: true,
  creditCost: 10,
} as const satisfies Partial<MediaInputConfig>;

const sound = {
  referenceLabel: 'media.refSoundCover',
  referenceSlots: 1,
  dropdowns: [],
  curation: [],
  outputKind: 'audio',
} as const satisfies Partial<MediaInputConfig>;

export const mediaInputConfigs: Readonly<Record<MediaPluginType, MediaInputConfig>> = {
  'image.artwork': {
    ...image,
    promptPlaceholder: 'media.promptArtwork',
    dropdowns: [imageDetail, ratio],
    curation: [],
    endpoint: artEndpoint,
  },
  'image.standing_image': {
    ...image,
    promptPlaceholder: 'media.promptArtwork',
    dropdowns: [imageDetail, ratio],
    curation: [genre, style],
    endpoint: artEndpoint,
  },
  'image.turnaround_sheet': {
    ...image,
    promptPlaceholder: 'media.promptTurnaround',
    curation: [genre, style],
    endpoint: curationEndpoint('character-turnaround'),
  },
  'sprite.sprite': {
    ...image,
    referenceSlots: 1,
    referenceRequired: true,
    promptPlaceholder: 'media.promptSprite',
    dropdowns: [],
    curation: [],
    endpoint: spriteSheetEndpoint,
    outputKind: 'spritesheet',
    creditCost: 65,
  },
  'ui_icon.ui_panel': {
    ...image,
    promptPlaceholder: 'media.promptUiPanel',
    curation: [genre, style, uiCategory],
    endpoint: curationEndpoint('ui'),
  },
  'ui_icon.ingame_icon': {
    ...image,
    promptPlaceholder: 'media.promptIcon',
    curation: [genre, style, uiCategory],
    endpoint: curationEndpoint('ingame-icon'),
  },
  'ui_icon.skill_icon': {
    ...image,
    promptPlaceholder: 'media.promptSkillIcon',
    curation: [genre, style, uiCategory],
    endpoint: curationEndpoint('skill-icon'),
  },
  'ui_icon.app_icon': {
    ...image,
    promptPlaceholder: 'media.promptAppIcon',
    curation: [genre, style],
    endpoint: curationEndpoint('game-icon', APP_ICON_TYPES),
  },
  'sound.bgm': {
    ...sound,
    promptPlaceholder: 'media.promptBgm',
    dropdowns: [duration],
    curation: [genre, mood],
    endpoint: musicEndpoint,
    creditCost: 50,
    creditFeatureDropdownId: duration.id,
  },
  'sound.sfx': {
    ...sound,
    promptPlaceholder: 'media.promptSfx',
    curation: [mood],
    endpoint: effectEndpoint,
    creditCost: 20,
  },
  'sound.voice': {
    ...sound,
    promptPlaceholder: 'media.promptVoice',
    dropdowns: [voice, language, speed],
    endpoint: voiceEndpoint,
    creditCost: 10,
    promptCreditTiers: [
      { boundary: 200, feature: '200' },
      { boundary: 1000, feature: '1000' },
      { boundary: 5000, feature: '5000' },
    ],
    maxPromptLength: MAX_VOICE_SCRIPT_LENGTH,
    promptEditor: 'voiceScript',
  },
  'sound.code': {
    ...sound,
    promptPlaceholder: 'media.promptCodeSound',
    endpoint: soundCodeEndpoint,
    outputKind: 'sound_code',
    creditCost: 20,
  },
};
