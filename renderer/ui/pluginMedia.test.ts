import { afterEach, describe, expect, it } from 'vitest';
import { desktopAssetPath, nextMediaAttempt, pluginMediaSource } from './pluginMedia';

afterEach(() => window.history.replaceState(null, '', '/'));

describe('plugin media', () => {
  it('tries the wanted file, then webp, then gives up', () => {
    expect(pluginMediaSource('icon', 'code.godot', 'primary')).toBe('/shared-assets/plugins/icons/code.godot.png');
    expect(pluginMediaSource('thumbnail', 'a b/c', 'altExt', 'gif')).toBe(
      '/shared-assets/plugins/thumbnails/a%20b%2Fc.webp',
    );
    expect(pluginMediaSource('icon', 'code.godot', 'fallback')).toBeNull();
    expect([nextMediaAttempt('primary'), nextMediaAttempt('altExt'), nextMediaAttempt('fallback')]).toEqual([
      'altExt',
      'fallback',
      'fallback',
    ]);
  });

  it('finds application files under their own folder on local pages', () => {
    expect(desktopAssetPath('models/character.fbx')).toBe('models/character.fbx');
    window.history.replaceState(null, '', '/local/projects');
    expect(desktopAssetPath('models/character.fbx')).toBe('/desktop-assets/models/character.fbx');
  });
});
