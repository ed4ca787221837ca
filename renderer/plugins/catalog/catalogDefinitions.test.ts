// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { BuiltinPluginRepository } from './builtinPluginRepository';
import { mergeCatalogEntry, pluginFromCatalogEntry } from './catalogDefinitions';
import { CatalogPlugin, type CreditPrice } from './catalogPlugin';
import { defaultPersistPolicy } from './pluginRules';

const entryWith = (more: object) =>
  CatalogPlugin.parse({
    id: 1,
    title: 'Title',
    pluginKey: 'ANY',
    creditPrice: { billingType: 'TOKEN', credit: null },
    ...more,
  });
const item = (feature: string, credit: string) => ({ feature, credit });

describe('the price', () => {
  it.each<[CreditPrice['billingType'], string | null, [string, string][], unknown, unknown]>([
    ['FIXED', '10', [], { base: 10, variable: false }, undefined],
    ['FIXED', 'free', [], undefined, undefined],
    ['TOKEN', ' 20 ', [['a', '1']], { base: 20, variable: true }, undefined],
    ['EXTERNAL', null, [], undefined, undefined],
    [
      'SIZED_FIXED',
      '5',
      [
        ['large', '30'],
        ['small', '20'],
        ['other', 'x'],
      ],
      { base: 20, unit: 'from', variable: true },
      { large: 30, small: 20 },
    ],
    ['FEATURE_FIXED', '5', [['texture', 'x']], undefined, undefined],
  ])('%s %s', (billingType, credit, items, creditCost, featureCreditCosts) => {
    const creditPrice = { billingType, credit, items: items.map(([feature, price]) => item(feature, price)) };
    const { manifest } = pluginFromCatalogEntry('image.artwork', entryWith({ creditPrice }))!;
    expect([manifest.creditCost, manifest.featureCreditCosts]).toEqual([creditCost, featureCreditCosts]);
  });

  it('is refused unless it is a whole number', () => {
    expect(() => entryWith({ creditPrice: { billingType: 'FIXED', credit: '1.5' } })).toThrow('whole numbers');
  });
});

it.each([
  ['planning.game_planning', 'AgentChatWorkspace', 'document', 'agent'],
  ['three_d.ai_maker', 'Ai3dGenerationWorkspace', 'model3d', 'generation'],
  ['sound.bgm', 'AudioWorkspace', 'audio', undefined],
  ['sound.code', 'AudioWorkspace', 'code', undefined],
])('%s works as its category does', (pluginType, workspaceLayoutType, kind, pluginKind) => {
  const { manifest } = pluginFromCatalogEntry(pluginType, entryWith({}))!;
  expect(manifest).toMatchObject({ workspaceLayoutType, provisionalOutputSchema: { fields: [{ kind }] } });
  expect(manifest.pluginKind).toBe(pluginKind);
});

it('keeps what an entry leaves empty', async () => {
  const blank = entryWith({ title: '   ', description: null, iconUrl: '' });
  expect(pluginFromCatalogEntry('image.artwork', blank)).toMatchObject({
    displayName: 'image.artwork',
    shortDescription: '',
    iconUrl: undefined,
  });
  const [, editor] = await new BuiltinPluginRepository().list();
  const priced = { ...editor!, manifest: { ...editor!.manifest, creditCost: { base: 3, variable: false } } };
  expect(mergeCatalogEntry(priced, blank)).toEqual(priced);
});

it('saves results as the plugin works', () => {
  const policies = ['code.godot', 'three_d.animation', 'three_d.prop_curation', 'three_d.ai_maker'].map((pluginType) =>
    defaultPersistPolicy(pluginType === 'code.godot' ? 'code' : 'three_d', pluginType),
  );
  expect(policies).toEqual(['immediate', 'scene_autosave', 'snapshot_session', 'explicit_save']);
});
