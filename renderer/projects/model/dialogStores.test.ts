// @vitest-environment node
import { expect, it } from 'vitest';
import { PluginStartStore } from './dialogStores';

it('remembers the plugin until the project for it is there, once', () => {
  const { open, requestProjectCreation, consumePendingProjectCreation, cancelPendingProjectCreation } =
    PluginStartStore.getState();
  requestProjectCreation();
  expect(consumePendingProjectCreation()).toBeNull();

  open('sound.bgm');
  requestProjectCreation();
  expect(PluginStartStore.getState()).toMatchObject({ isOpen: false, pluginType: 'sound.bgm' });
  expect([consumePendingProjectCreation(), consumePendingProjectCreation()]).toEqual(['sound.bgm', null]);

  open('sound.bgm');
  requestProjectCreation();
  cancelPendingProjectCreation();
  expect(consumePendingProjectCreation()).toBeNull();
});
