// How the media plugins ask the service for something.
import type { ApiFormFile } from '../../core/api/apiClient';
import type { MediaHistoryInputs } from '../../projects/model/mediaHistory';
import type { PluginFormFields } from '../generation/pluginForm';
import { normalizeImageSize } from './imageSizes';

const CURATION_PATH = '/plugins/curation-generator';
export const SPRITE_SHEET_PATH = `${CURATION_PATH}/sprite-sheet/generate`;

export const newSpriteRequestId = () => `sprite-${crypto.randomUUID()}`;

export interface MediaRequest {
  inputs: MediaHistoryInputs;
  /** The reference images, in the order of their slots. */
  files: readonly ApiFormFile[];
}

export interface MediaEndpoint {
  readonly path: string;
  /** What it sends, beside the ids of the project and its work channel. */
  fields(request: MediaRequest): PluginFormFields;
  /** The service reads the prompt first, and asks what it leaves open. */
  readonly analyzesPrompt?: boolean;
}

export const artEndpoint: MediaEndpoint = {
  path: '/plugins/art-generator',
  fields: ({ inputs, files }) => ({
    ...imageFields(inputs),
    imageType: inputs.dropdowns.imageDetail || 'illustration',
    ...backgroundField(inputs),
    referenceImageFiles: files,
  }),
};

export const curationEndpoint = (slug: string, iconTypes?: ReadonlyMap<string, string>): MediaEndpoint => ({
  path: `${CURATION_PATH}/${slug}`,
  analyzesPrompt: true,
  fields: ({ inputs, files }) => ({
    ...imageFields(inputs),
    ...backgroundField(inputs),
    answers: JSON.stringify(joinedAnswers(inputs.curation, iconTypes)),
    referenceImageFiles: files,
  }),
});

const soundEndpoint = (name: string, fields: (inputs: MediaHistoryInputs) => PluginFormFields): MediaEndpoint => ({
  path: `${CURATION_PATH}/sound/${name}`,
  fields: ({ inputs, files }) => ({
    prompt: inputs.prompt,
    ...fields(inputs),
    backgroundImageFile: files.slice(0, 1),
  }),
});

/** The answers of the app icon that the service knows by names of its own. */
export const APP_ICON_TYPES: ReadonlyMap<string, string> = new Map([
  ['런처 아이콘', 'launcher_icon'],
  ['로고·타이틀', 'logo_title'],
]);

export const spriteSheetEndpoint: MediaEndpoint = {
  path: SPRITE_SHEET_PATH,
  fields: ({ inputs, files }) => ({
    action: 'start',
    requestId: newSpriteRequestId(),
    prompt: inputs.prompt,
    transparentBackground: inputs.background !== false,
    referenceImageFile: files.slice(0, 1),
  }),
};

export const musicEndpoint: MediaEndpoint = {
  ...soundEndpoint('bgm', ({ curation, dropdowns }) => ({
    answers: soundAnswers(curation),
    duration: dropdowns.duration?.replace(/\D/g, '') || undefined,
  })),
  analyzesPrompt: true,
};

export const effectEndpoint: MediaEndpoint = {
  ...soundEndpoint('sfx', ({ curation }) => ({ answers: soundAnswers(curation) })),
  analyzesPrompt: true,
};

export const voiceEndpoint = soundEndpoint('voice', ({ dropdowns }) => ({
  voice: dropdowns.voice || 'calm_female',
  language: dropdowns.language || 'auto',
  speed: dropdowns.speed || '1.0',
}));

export const soundCodeEndpoint = soundEndpoint('code', () => ({}));

function imageFields({ prompt, dropdowns }: MediaHistoryInputs): PluginFormFields {
  return { prompt, aspectRatio: normalizeImageSize(dropdowns.ratio) };
}

function backgroundField({ background }: MediaHistoryInputs): PluginFormFields {
  return { background: background ? true : undefined };
}

function joinedAnswers(
  curation: MediaHistoryInputs['curation'],
  iconTypes?: ReadonlyMap<string, string>,
): Record<string, string> {
  const answers = Object.fromEntries(
    Object.entries(curation)
      .filter(([, values]) => values.length > 0)
      .map(([group, values]) => [group, values.join(', ')]),
  );
  return iconTypes && answers.iconType ? { ...answers, iconType: iconTypeName(answers.iconType, iconTypes) } : answers;
}

function iconTypeName(answer: string, iconTypes: ReadonlyMap<string, string>): string {
  const named = iconTypes.get(answer);
  if (named) return named;
  const written = answer
    .trim()
    .toLowerCase()
    .replace(/[\s·/-]+/g, '_');
  return [...iconTypes.values()].includes(written) ? written : answer;
}

/** Only the first answer of a question counts; numbers are sent as such. Nothing answered is nothing sent. */
function soundAnswers(curation: MediaHistoryInputs['curation']): string | undefined {
  const answers = Object.entries(curation).flatMap(([group, [value]]) =>
    group === 'curation_type' || !value ? [] : [[group, /^\d+(\.\d+)?$/.test(value) ? Number(value) : value]],
  );
  return answers.length > 0 ? JSON.stringify(Object.fromEntries(answers)) : undefined;
}
