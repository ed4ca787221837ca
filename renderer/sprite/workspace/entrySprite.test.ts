// @vitest-environment node
import { expect, it } from 'vitest';
import { readEntrySprite } from './entrySprite';

it('opens what was kept of an animation, and how it looks where nothing was', async () => {
  const [document, animation] = [Uint8Array.of(1), Uint8Array.of(2)];
  const sources = {
    scopedFs: { readFileBytes: async () => animation },
    remoteAssets: { readArrayBuffer: () => Promise.reject(new Error('offline')) },
    mediaHistory: { readDocument: async (_: unknown, id: string) => (id === 'edit_1' ? document : null) },
  };
  const context = {
    projectId: 'prj_1',
    pluginType: 'sprite.sprite_editor',
    category: 'sprite',
    pluginName: '',
  } as const;
  // As another workspace hands it over: without the entry.
  const read = async (seed: string) => {
    const output = {
      id: 'out_1',
      name: 'walk.png',
      kind: 'spritesheet',
      seed,
      aspect: '1:1',
      localPath: '/a',
    } as const;
    return (await readEntrySprite(sources, context, { outputs: [output] })).bytes;
  };
  expect([await read('edit_1'), await read('edit_2')]).toEqual([document, animation]);
});
