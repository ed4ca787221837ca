/*
 * Checks the addresses that start a plugin or open the catalogue, and the catalogue's filter. The
 * plugins are built in the test itself, so no service is needed.
 */
import { expect, it } from 'vitest';
import { pluginLaunchPath, pluginLibraryPath } from './launchPaths';
import { filterCatalogPlugins } from './usePluginCatalogQuery';

// The last row has a known category and a project, yet expects null: its key is also the name of a
// property that objects inherit, and must not count as a plugin.
it.each([
  ['GENERAL_GAME_DESIGN_AGENT', 'GAME_DESIGN', 12, '/projects/12/game-design'],
  ['ART_GENERATOR', 'IMAGE_GENERATION', 12, '/projects/12/2d?plugin=art-generator'],
  ['ART_GENERATOR', 'IMAGE_GENERATION', undefined, '/projects?plugin=art-generator&category=2d'],
  ['GODOT_VIBE_CODING_AGENT', 'VIBE_CODING_AGENT', 12, '/projects?plugin=godot-vibe-coding'],
  ['PIXEL_WIZARD', 'NEW_CATEGORY', undefined, '/projects?plugin=pixel-wizard'],
  ['constructor', 'IMAGE_GENERATION', 12, null],
])('%s of %s starts in project %s at %s', (key, category, projectId, path) => {
  expect(pluginLaunchPath(key, category, projectId)).toBe(path);
});

it('opens the catalogue for a project only when the parameter is an id', () => {
  expect(pluginLibraryPath('007')).toBe('/plugin?projectId=7');
  // Twenty nines are more than a number holds exactly, and the number 7 is refused because it is
  // not text.
  for (const other of ['0', '-3', '12a', '1.5', '', '9'.repeat(20), null, 7]) {
    expect(pluginLibraryPath(other)).toBe('/plugin');
  }
});

it('finds plugins by category and by any of their words', () => {
  const plugin = (pluginKey: string, category: string, sortNum?: number) => ({
    ...{ pluginKey, category, sortNum },
    title: `The ${pluginKey}`,
    description: 'For games',
  });
  const plugins = [plugin('LORA_ICON', '2D', 2), plugin('VOICE', 'SOUND', 1), plugin('Lora_Pixel', '2D')];
  const keys = (category: string | undefined, search: string) =>
    filterCatalogPlugins(plugins, category, search).map(({ pluginKey }) => pluginKey);
  // The plugin without a `sortNum` comes first, ahead of 1 and 2.
  expect(keys(undefined, '')).toEqual(['Lora_Pixel', 'VOICE', 'LORA_ICON']);
  expect(keys('', '  LORA ')).toEqual(['Lora_Pixel', 'LORA_ICON']);
  // VOICE contains both words, but not in this order, so nothing is found; the next search shows
  // an order that matches.
  expect(keys('SOUND', 'games the')).toEqual([]);
  expect(keys('SOUND', 'GAMES voice')).toEqual(['VOICE']);
});
