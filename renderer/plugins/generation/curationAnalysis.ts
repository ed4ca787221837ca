// What the service wants to know before it makes something: it reads the prompt, and its reply becomes questions.
import type { ApiClient } from '../../core/api/apiClient';
import { rowOfPlugin } from '../../core/plugins/pluginTypes';
import type { CurationGroup } from '../inputs/mediaInputConfig';
import { AUDIO_CURATION_RULES } from '../inputs/mediaInputConfigs';
import type { CurationQuestions } from './mediaGeneration';
import { mediaEndpoints } from './mediaRequests';
import { CurationAnalysis, SoundCurationAnalysis } from './serviceReplies';

interface AnalysisRequest {
  prompt: string;
  pluginType: string;
  hasReference?: boolean;
}

/** null for a plugin that analyses nothing. */
export async function analyzeCuration(
  api: ApiClient,
  { prompt, pluginType, hasReference = false }: AnalysisRequest,
): Promise<CurationQuestions | null> {
  const endpoint = rowOfPlugin(mediaEndpoints, pluginType);
  if (!endpoint?.analyzesPrompt) return null;
  const path = `${endpoint.path}/analyze`;
  return pluginType.startsWith('sound.')
    ? soundQuestions(await api.post(path, { user_prompt: prompt }, SoundCurationAnalysis))
    : imageQuestions(await api.post(path, { user_prompt: prompt, has_reference: hasReference }, CurationAnalysis));
}

function soundQuestions({ curationType, fields, questions, options }: SoundCurationAnalysis): CurationQuestions {
  const defaults = Object.entries(fields).flatMap(([field, value]) => (value === null ? [] : [[field, [`${value}`]]]));
  const groups = Object.entries(options).flatMap(([id, values]): CurationGroup[] => {
    const label = questions[id];
    if (label === undefined || values.length === 0) return [];
    const { allowCustom } = AUDIO_CURATION_RULES;
    const display = id === 'duration' ? { display: { kind: 'unit', unit: 'second' } } : {};
    return [{ id, label, options: values.map(String), allowCustom, ...display }];
  });
  return {
    groups,
    defaults: { ...Object.fromEntries(defaults), ...(curationType !== '' && { curation_type: [curationType] }) },
  };
}

/** What can't be taken from a reference that only gives the style, by the kind of image. */
const NEEDED_WITH_STYLE: ReadonlyMap<string, readonly string[]> = new Map([
  ['ui', ['component']],
  ['game-icon', ['motif']],
  ['skill-icon', ['element', 'skillType']],
  ['ingame-icon', ['object']],
]);

const WITHOUT_CUSTOM_ANSWER: ReadonlySet<string> = new Set(['facing', 'gender', 'intent']);

function imageQuestions(analysis: CurationAnalysis): CurationQuestions {
  const { curationType, detectedIntent, fields, options } = analysis;
  const { intent = [], ...others } = options;
  const asksIntent = intent.length > 0;
  const isStyleOnly = detectedIntent === 'style_ref' || asksIntent;
  const needed = isStyleOnly ? (NEEDED_WITH_STYLE.get(curationType ?? '') ?? []) : [];

  const groups: CurationGroup[] = asksIntent
    ? [{ id: 'intent', label: 'How should the reference be used?', options: intent, allowCustom: false }]
    : [];
  for (const [id, values] of Object.entries(others)) {
    if (values.length === 0 && !(needed.includes(id) && !fields[id])) continue;
    const label = id.replace(/[_-]+/g, ' ').trim();
    groups.push({ id, label, options: values, allowCustom: !WITHOUT_CUSTOM_ANSWER.has(id) });
  }

  const defaults = Object.entries(fields).flatMap(([field, value]) => (value ? [[field, [value]]] : []));
  return {
    groups,
    defaults: { ...Object.fromEntries(defaults), ...(detectedIntent && !asksIntent && { intent: [detectedIntent] }) },
  };
}
