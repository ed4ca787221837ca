// @vitest-environment node
import { describe, expect, it } from 'vitest';
import type { MediaHistoryInputs } from '../../projects/model/mediaHistory';
import { mediaInputConfigs } from '../inputs/mediaInputConfigs';
import { ScriptedServer } from '../testing/generationApp';
import { analyzeCuration } from './curationAnalysis';
import { historyInputs, historyOutputKind } from './historyInspector';
import { generationEndpoint } from './mediaRequests';

const file = { field: '', filename: 'hero.png', mimeType: 'image/png' };

function formOf(pluginType: string, inputs: Partial<MediaHistoryInputs> = {}, files = [file, file]) {
  const given = { prompt: 'a hero', referenceCount: 0, dropdowns: {}, curation: {}, ...inputs };
  const { path, form } = generationEndpoint(pluginType);
  const { fields, files: sent = [] } = form({ inputs: given, files }, { projectId: 7, workChannelId: undefined });
  return { path, fields: Object.entries(fields).flat().join(' '), files: sent.map(({ field }) => field) };
}

const references = ['referenceImageFiles', 'referenceImageFiles'];

describe('the request of a generation', () => {
  it.each([
    [
      'image.artwork',
      { dropdowns: { ratio: '16:9' } },
      '/plugins/art-generator',
      'projectId 7 prompt a hero aspectRatio 2048x1152 imageType illustration',
      references,
    ],
    [
      'image.turnaround_sheet',
      { background: true },
      '/plugins/curation-generator/character-turnaround',
      'projectId 7 prompt a hero aspectRatio 1024x1024 background true answers {}',
      references,
    ],
    [
      'ui_icon.ui_panel',
      { curation: { genre: ['RPG', 'FPS'], style: [] } },
      '/plugins/curation-generator/ui',
      'projectId 7 prompt a hero aspectRatio 1024x1024 answers {"genre":"RPG, FPS"}',
      references,
    ],
    [
      'sound.bgm',
      { dropdowns: { duration: '120 s' }, curation: { mood: ['Calm', 'Epic'], tempo: ['120'], curation_type: ['x'] } },
      '/plugins/curation-generator/sound/bgm',
      'projectId 7 prompt a hero answers {"mood":"Calm","tempo":120} duration 120',
      ['backgroundImageFile'],
    ],
    [
      'sound.sfx',
      { dropdowns: { duration: '120' }, curation: { curation_type: ['x'], mood: [''] } },
      '/plugins/curation-generator/sound/sfx',
      'projectId 7 prompt a hero',
      ['backgroundImageFile'],
    ],
    [
      'sound.voice',
      { dropdowns: { voice: 'deep_male' } },
      '/plugins/curation-generator/sound/voice',
      'projectId 7 prompt a hero voice deep_male language auto speed 1.0',
      ['backgroundImageFile'],
    ],
    [
      'sound.code',
      { curation: { mood: ['Calm'] } },
      '/plugins/curation-generator/sound/code',
      'projectId 7 prompt a hero',
      ['backgroundImageFile'],
    ],
  ])('of %s', (pluginType, inputs, path, fields, files) => {
    expect(formOf(pluginType, inputs)).toEqual({ path, fields, files });
  });

  it('of a sprite sheet takes one picture, and a transparent background unless it was refused', () => {
    const { path, fields, files } = formOf('sprite.sprite');
    expect(path).toBe('/plugins/curation-generator/sprite-sheet/generate');
    expect(fields).toMatch(
      /^projectId 7 action start requestId sprite-[0-9a-f-]{36} prompt a hero transparentBackground true$/,
    );
    expect(files).toEqual(['referenceImageFile']);
    expect(formOf('sprite.sprite', { background: false }).fields).toContain('transparentBackground false');
    expect(formOf('sprite.sprite', {}, []).files).toEqual([]);
  });

  it.each([
    ['런처 아이콘', 'launcher_icon'],
    ['Logo / Title', 'logo_title'],
    ['Custom', 'Custom'],
  ])('names the app icon %s as the service does', (iconType, sent) => {
    expect(formOf('ui_icon.app_icon', { curation: { iconType: [iconType] } }).fields).toContain(
      `{"iconType":"${sent}"}`,
    );
  });

  it('is none for a plugin that generates nothing', () => {
    expect(() => generationEndpoint('three_d.ai_maker')).toThrow(
      '"three_d.ai_maker" has no backend execution endpoint',
    );
  });
});

describe('the questions before a generation', () => {
  const ask = (pluginType: string, slug: string, reply: unknown, hasReference?: boolean) => {
    const server = new ScriptedServer().on('POST', `/plugins/curation-generator/${slug}/analyze`, () => reply);
    return { server, questions: analyzeCuration(server, { prompt: 'a hero', pluginType, hasReference }) };
  };

  it('ask what a style reference leaves open', async () => {
    const reply = {
      detectedIntent: 'style_ref',
      curationType: 'ui',
      options: { component: [], theme: [] },
      fields: {},
    };
    const { server, questions } = ask('ui_icon.ui_panel', 'ui', reply, true);
    expect(await questions).toEqual({
      groups: [{ id: 'component', label: 'component', options: [], allowCustom: true }],
      defaults: { intent: ['style_ref'] },
    });
    expect(server.requests[0]?.body).toEqual({ user_prompt: 'a hero', has_reference: true });
  });

  it('begin with what the reference is for', async () => {
    const reply = {
      detectedIntent: 'edit',
      curationType: 'skill-icon',
      fields: { element: 'fire', level: 3, glow: null },
      options: { hair_color: ['red', 2], facing: ['left'], intent: ['edit'], element: [], skillType: [] },
    };
    expect(await ask('ui_icon.skill_icon', 'skill-icon', reply).questions).toEqual({
      groups: [
        { id: 'intent', label: 'How should the reference be used?', options: ['edit'], allowCustom: false },
        { id: 'hair_color', label: 'hair color', options: ['red', '2'], allowCustom: true },
        { id: 'facing', label: 'facing', options: ['left'], allowCustom: false },
        { id: 'skillType', label: 'skillType', options: [], allowCustom: true },
      ],
      defaults: { element: ['fire'], level: ['3'] },
    });
  });

  it('are the service’s own for music', async () => {
    const reply = {
      curationType: 'bgm',
      fields: { tempo: 90, mood: null },
      questions: { duration: 'How long?', mood: 'Which mood?' },
      options: { duration: [30, 60], mood: [], key: ['C'] },
    };
    const { server, questions } = ask('sound.bgm', 'sound/bgm', reply);
    const display = { kind: 'unit', unit: 'second' };
    expect(await questions).toEqual({
      groups: [{ id: 'duration', label: 'How long?', options: ['30', '60'], allowCustom: false, display }],
      defaults: { tempo: ['90'], curation_type: ['bgm'] },
    });
    expect(server.requests[0]?.body).toEqual({ user_prompt: 'a hero' });
    expect(await analyzeCuration(server, { prompt: '', pluginType: 'image.artwork' })).toBeNull();
  });
});

describe('an earlier generation', () => {
  it('gives back every setting that was sent, in either spelling of its name', () => {
    for (const [plugin, { dropdowns }] of Object.entries(mediaInputConfigs)) {
      const chosen = Object.fromEntries(dropdowns.map(({ id, options }) => [id, options.at(-1)!]));
      const inputs = { prompt: '', referenceCount: 0, dropdowns: chosen, curation: {} };
      const ids = { projectId: 7, workChannelId: 8 };
      const { fields } = generationEndpoint(plugin).form({ inputs, files: [] }, ids);
      const snakeCased = Object.entries(fields).map(([name, value]) => [
        name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`),
        value,
      ]);
      expect(historyInputs({ inspector_tags: [fields] }).dropdowns).toMatchObject(chosen);
      expect(historyInputs({ inspectorTags: [Object.fromEntries(snakeCased)] }).dropdowns).toMatchObject(chosen);
    }
  });

  it('gives back its inputs under the names of the dropdowns', () => {
    const tags = [{ aspect_ratio: '1:1', seed: 5, extra: { a: 1 } }, { aspectRatio: '16:9', background: true }, 'odd'];
    const content = { prompt: 'a hero', reference_images: ['https://x/a.png', '', 4], inspector_tags: tags };
    const inputs = historyInputs(content);
    expect(inputs).toMatchObject({
      prompt: 'a hero',
      referenceCount: 1,
      references: [{ name: 'reference-1', localPath: 'https://x/a.png' }],
      inspectorTags: [
        { aspect_ratio: '1:1', seed: '5' },
        { aspectRatio: '16:9', background: 'true' },
      ],
      background: true,
    });
    expect(inputs.dropdowns).toMatchObject({ ratio: '16:9', seed: '5' });
    expect(inputs.curation.seed).toEqual(['5']);
    expect(historyInputs('a text')).toMatchObject({ prompt: '', referenceCount: 0, background: false });
  });

  it.each([
    ['sound.code', 'SOUND_GENERATION', 'sound_code'],
    ['sound.bgm', 'SOUND_GENERATION', 'audio'],
    ['sprite.sprite', 'IMAGE_GENERATION', 'spritesheet'],
    [null, 'IMAGE_GENERATION', 'image'],
  ])('of %s is what it is', (pluginType, category, kind) => {
    expect(historyOutputKind(pluginType, category)).toBe(kind);
  });
});
