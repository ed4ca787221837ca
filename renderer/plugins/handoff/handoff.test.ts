// @vitest-environment node
import { afterEach, describe, expect, it } from 'vitest';
import { SessionStore } from '../../core/sessionStore';
import type { MediaHistoryOutput } from '../../projects/model/mediaHistory';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { pluginFromCatalogEntry } from '../catalog/catalogDefinitions';
import { reuseEntryStore, spriteEditorHandoffStore, useInQueueStore } from './handOffStores';
import { canUseOutputIn, createUseInEntry, useInOutputFor } from './useInTargets';

const output = (given: Partial<MediaHistoryOutput> = {}): MediaHistoryOutput => ({
  id: 'out_1',
  name: 'hero.png',
  kind: 'image',
  seed: '',
  aspect: '1:1',
  url: 'https://x/hero.png',
  ...given,
});

afterEach(() => SessionStore.setState({ accountId: null }));

describe('what one workspace hands to another', () => {
  it('is taken once, by the plugin that it was meant for', () => {
    const { queue, consume } = useInQueueStore.getState();
    queue('prj_1', 'image.artwork', output());
    queue('prj_1', 'sprite.sprite', output({ id: 'out_2' }));
    expect(consume('prj_1', 'image.artwork')).toBeNull();
    expect(consume('prj_2', 'sprite.sprite')).toBeNull();
    expect(consume('prj_1', 'sprite.sprite')?.id).toBe('out_2');
    expect(consume('prj_1', 'sprite.sprite')).toBeNull();

    const entry = createUseInEntry(output());
    expect(entry).toMatchObject({ id: 'use_in_out_1', outputs: [output()], creditCost: 0 });
    spriteEditorHandoffStore.getState().stash({ pluginWorkspaceKey: 'prj_1:sprite.sprite_editor', entry });
    expect(spriteEditorHandoffStore.getState().consume('prj_2:sprite.sprite_editor')).toBeNull();
    expect(spriteEditorHandoffStore.getState().consume('prj_1:sprite.sprite_editor')).toBe(entry);
  });

  it('never reaches another account, as far as it holds what somebody wrote', () => {
    const { queue, consume } = reuseEntryStore.getState();
    const entry = createUseInEntry(output());
    queue('prj_1', 'image.artwork', entry);
    SessionStore.getState().setAccount('bob');
    expect(consume('prj_1', 'image.artwork')).toBeNull();
    queue('prj_1', 'image.artwork', entry);
    expect(consume('prj_1', 'image.artwork')).toBe(entry);
  });
});

describe('an output', () => {
  const plugin = (pluginType: string, changes: Partial<PluginDefinition> = {}): PluginDefinition => {
    const made = pluginFromCatalogEntry(pluginType === 'sprite.sprite_editor' ? 'sprite.sprite' : pluginType)!;
    return { ...made, pluginType, availability: 'available', ...changes };
  };

  it.each([
    ['a picture in its own plugin', output(), plugin('image.artwork'), true],
    ['a picture as a cover', output(), plugin('sound.bgm'), true],
    ['a picture as a model', output(), plugin('three_d.ai_maker'), true],
    ['a picture in a conversation', output(), plugin('planning.game_planning'), false],
    ['a sound', output({ kind: 'audio' }), plugin('image.artwork'), false],
    ['one without a file', output({ url: undefined }), plugin('image.artwork'), false],
    ['a saved file', output({ url: undefined, localPath: '/a.png' }), plugin('image.artwork'), true],
    ['a placeholder', output({ isMock: true }), plugin('image.artwork'), false],
    ['for a plugin to come', output(), plugin('image.artwork', { availability: 'coming_soon' }), false],
    ['in the sprite editor', output({ name: 'HERO.PNG' }), plugin('sprite.sprite_editor'), true],
    ['of a form that the sprite editor can’t open', output({ name: 'a.webp' }), plugin('sprite.sprite_editor'), false],
  ])('can be used further: %s', (_what, given, target, expected) => {
    expect(canUseOutputIn(given, target)).toBe(expected);
  });

  it('goes to the sprite editor in its animated form', () => {
    const animated = output({ id: 'out_1_apng' });
    expect(useInOutputFor('sprite.sprite_editor', output(), animated)).toBe(animated);
    expect(useInOutputFor('image.artwork', output(), animated).id).toBe('out_1');
    expect(useInOutputFor('sprite.sprite_editor', output()).id).toBe('out_1');
  });
});
