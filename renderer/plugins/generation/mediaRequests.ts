// What the media plugins ask the service for.
import type { ApiFormFile, ApiMultipartForm } from '../../core/api/apiClient';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { MediaHistoryInputs } from '../../projects/model/mediaHistory';
import type { MediaInputConfig, MediaPluginType } from '../inputs/mediaInputConfig';
import { mediaInputConfigs, mediaSettings } from '../inputs/mediaInputConfigs';
import { buildPluginForm, type PluginFormFields } from './pluginForm';

const CURATION_PATH = '/plugins/curation-generator';
export const SPRITE_SHEET_PATH = `${CURATION_PATH}/sprite-sheet/generate`;

export const newSpriteRequestId = () => `sprite-${crypto.randomUUID()}`;

interface MediaRequest {
  inputs: MediaHistoryInputs;
  /** The reference images, in the order of their slots. */
  files: readonly ApiFormFile[];
}

interface Entered extends MediaRequest {
  /** What was chosen in the plugin's dropdowns. */
  settings: PluginFormFields;
}

interface MediaEndpoint {
  readonly path: string;
  /** What it sends, beside the ids of the project and its work channel. */
  fields(entered: Entered): PluginFormFields;
  /** The service reads the prompt first, and asks what it leaves open. */
  readonly analyzesPrompt?: boolean;
}

const artwork: MediaEndpoint = {
  path: '/plugins/art-generator',
  fields: ({ inputs, files, settings }) => ({
    prompt: inputs.prompt,
    ...settings,
    ...backgroundField(inputs),
    referenceImageFiles: files,
  }),
};

const curated = (slug: string, iconTypes?: ReadonlyMap<string, string>): MediaEndpoint => ({
  path: `${CURATION_PATH}/${slug}`,
  analyzesPrompt: true,
  fields: ({ inputs, files, settings }) => ({
    prompt: inputs.prompt,
    ...settings,
    ...backgroundField(inputs),
    answers: JSON.stringify(joinedAnswers(inputs.curation, iconTypes)),
    referenceImageFiles: files,
  }),
});

const sound = (name: string, analyzesPrompt = false): MediaEndpoint => ({
  path: `${CURATION_PATH}/sound/${name}`,
  analyzesPrompt,
  fields: ({ inputs, files, settings }) => ({
    prompt: inputs.prompt,
    answers: analyzesPrompt ? soundAnswers(inputs.curation) : undefined,
    ...settings,
    backgroundImageFile: files.slice(0, 1),
  }),
});

/** The answers of the app icon that the service knows by names of its own. */
const APP_ICON_TYPES: ReadonlyMap<string, string> = new Map([
  ['런처 아이콘', 'launcher_icon'],
  ['로고·타이틀', 'logo_title'],
]);

export const mediaEndpoints: Readonly<Record<MediaPluginType, MediaEndpoint>> = {
  'image.artwork': artwork,
  'image.standing_image': artwork,
  'image.turnaround_sheet': curated('character-turnaround'),
  'sprite.sprite': {
    path: SPRITE_SHEET_PATH,
    fields: ({ inputs, files }) => ({
      action: 'start',
      requestId: newSpriteRequestId(),
      prompt: inputs.prompt,
      transparentBackground: inputs.background !== false,
      referenceImageFile: files.slice(0, 1),
    }),
  },
  'ui_icon.ui_panel': curated('ui'),
  'ui_icon.ingame_icon': curated('ingame-icon'),
  'ui_icon.skill_icon': curated('skill-icon'),
  'ui_icon.app_icon': curated('game-icon', APP_ICON_TYPES),
  'sound.bgm': sound('bgm', true),
  'sound.sfx': sound('sfx', true),
  'sound.voice': sound('voice'),
  'sound.code': sound('code'),
};

/** The server's ids of the project and of the plugin's work channel, as far as it has them. */
interface ServerIds {
  projectId: number | null | undefined;
  workChannelId: number | null | undefined;
}

/** Fails for a plugin that generates nothing, before anything is sent. */
export function generationEndpoint(pluginType: string) {
  const endpoint = rowOfPlugin(mediaEndpoints, pluginType);
  const config = rowOfPlugin(mediaInputConfigs, pluginType);
  if (!endpoint || !config) {
    throw new Error(
      `Plugin type "${pluginType}" has no backend execution endpoint yet (see docs/shared/api_gap_analysis_2026_07_07.md).`,
    );
  }
  return {
    path: endpoint.path,
    form: (request: MediaRequest, { projectId, workChannelId }: ServerIds): ApiMultipartForm =>
      buildPluginForm({
        projectId,
        workChannelId,
        ...endpoint.fields({ ...request, settings: settingFields(config, request.inputs) }),
      }),
  };
}

function settingFields({ dropdowns }: MediaInputConfig, { dropdowns: chosen }: MediaHistoryInputs): PluginFormFields {
  const own = mediaSettings.filter(({ id }) => dropdowns.some((dropdown) => dropdown.id === id));
  return Object.fromEntries(
    own.map(({ id, serviceName, defaultValue, sent = (value) => value || defaultValue }) => [
      serviceName,
      sent(chosen[id]),
    ]),
  );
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
