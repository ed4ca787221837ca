// @vitest-environment node
import { expect, it } from 'vitest';
import { pluginLaunchPath, pluginLibraryPath } from './launchPaths';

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
  for (const other of ['0', '-3', '12a', '1.5', '', '9'.repeat(20), null, 7]) {
    expect(pluginLibraryPath(other)).toBe('/plugin');
  }
});
