// How the inputs of an earlier generation are read back from the service's message of it.
import { z } from 'zod';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { MediaHistoryInputs } from '../../projects/model/mediaHistory';
import type { MediaWorkspaceOutputKind } from '../inputs/mediaInputConfig';
import { mediaInputConfigs, mediaSettings } from '../inputs/mediaInputConfigs';

interface HistoryInspector {
  /** The addresses of the reference images. */
  references: string[];
  inspectorTags: Record<string, string>[];
  /** All tags in one; a later tag wins. */
  options: Record<string, string>;
}

const Content = z.record(z.string(), z.unknown()).catch({});

/** Understands whatever a message holds; what isn't as expected is left out. */
function parseHistoryInspector(content: unknown): HistoryInspector {
  const { reference_images, refsImages, inspector_tags, inspectorTags } = Content.parse(content);
  const tags = listOf(inspector_tags ?? inspectorTags).flatMap((tag) =>
    typeof tag === 'object' && tag !== null && !Array.isArray(tag) ? [shownValues(tag)] : [],
  );
  return {
    references: listOf(reference_images ?? refsImages).filter(isText),
    inspectorTags: tags,
    options: Object.assign({}, ...tags),
  };
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

function shownValues(tag: object): Record<string, string> {
  const shown = Object.entries(tag).filter(([, value]) => ['string', 'number', 'boolean'].includes(typeof value));
  return Object.fromEntries(shown.map(([name, value]) => [name, String(value)]));
}

const snakeCase = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);

/** The names that the service has for dropdowns of the application. A later one wins. */
const OPTION_ALIASES = new Map([
  ...mediaSettings.flatMap(({ id, serviceName }): [string, string][] => [
    [snakeCase(serviceName), id],
    [serviceName, id],
  ]),
  // Settings that only histories have.
  ['posterize_step', 'posterizeStep'],
  ['scale_down', 'scaleDown'],
]);

/** The options with the names of the dropdowns added. */
function normalizeHistoryOptionKeys(options: Readonly<Record<string, string>>): Record<string, string> {
  const named = [...OPTION_ALIASES].flatMap(([alias, id]) =>
    options[alias] === undefined ? [] : [[id, options[alias]]],
  );
  return { ...options, ...Object.fromEntries(named) };
}

/** The inputs as a workspace can take them up again. */
export function historyInputs(content: unknown): MediaHistoryInputs {
  const { references, inspectorTags, options } = parseHistoryInspector(content);
  const { prompt } = Content.parse(content);
  return {
    // Older messages have CRLF line ends.
    prompt: isText(prompt) ? prompt.replaceAll('\r', '') : '',
    referenceCount: references.length,
    inspectorTags,
    references: references.map((url, index) => ({ name: `reference-${index + 1}`, localPath: url })),
    dropdowns: normalizeHistoryOptionKeys(options),
    background: options.background === 'true',
    curation: Object.fromEntries(Object.entries(options).map(([name, value]) => [name, [value]])),
  };
}

/** What a result is that the service lists under a category. */
export function historyOutputKind(pluginType: string | null, categoryCode: string): MediaWorkspaceOutputKind {
  const maker = rowOfPlugin(mediaInputConfigs, pluginType ?? '');
  return maker?.outputKind ?? (categoryCode === 'SOUND_GENERATION' ? 'audio' : 'image');
}
