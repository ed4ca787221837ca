// @vitest-environment node
import { describe, expect, it } from 'vitest';
import { pluginMediaPath, responsiveImageFor, sharedAssetPaths, thumbnailManifest } from './sharedAssets';

const COPIES = '/shared-assets/generated/thumbnails';

describe('shared assets', () => {
  it('offers copies at the target widths, never wider than the picture itself', () => {
    const thumbnail = `${COPIES}/plugins/thumbnails/code.godot`;
    expect(responsiveImageFor(pluginMediaPath('thumbnails', 'code.godot'))).toEqual({
      src: `${thumbnail}-768.webp`,
      srcSet: `${thumbnail}-384.webp 384w, ${thumbnail}-768.webp 640w`,
    });
    const sizes = (path: string) => thumbnailManifest.get(path)?.map(({ width, height }) => [width, height]);
    expect(sizes(pluginMediaPath('thumbnails', 'code.godot'))).toEqual([
      [384, 216],
      [640, 360],
    ]);
    expect(sizes(pluginMediaPath('thumbnails', 'image.standing_image'))).toEqual([
      [384, 165],
      [768, 329],
    ]);
  });

  it('has no source set where there is one copy, and nothing for other addresses', () => {
    expect(responsiveImageFor(pluginMediaPath('icons', 'code.godot'))).toEqual({
      src: `${COPIES}/plugins/icons/code.godot-128.webp`,
    });
    expect(responsiveImageFor(sharedAssetPaths.placeholder)).toEqual({
      src: `${COPIES}/placeholders/placeholder-384.webp`,
    });
    for (const path of ['https://cdn.example/cover.png', pluginMediaPath('icons', 'code.godot', 'webp'), 'constructor'])
      expect(responsiveImageFor(path)).toBeUndefined();
  });
});
