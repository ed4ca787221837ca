// @vitest-environment node
import '../testing/canvasInNode';
import { expect, it, vi } from 'vitest';
import { UnsavedCopy } from '../../core/unsavedCopy';
import { memoryUnsavedWork } from '../../withoutHost/memoryUnsavedWork';
import { paintCanvas } from '../document/canvas';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UnsavedSprite } from './unsavedSprite';

it('gives no half of a drawing for all of it', async () => {
  SpriteEditorStore.getState().newBlankProject(16, 8);
  const { project } = SpriteEditorStore.getState();
  const square = paintCanvas(8, 8, (context) => context.fillRect(0, 0, 8, 8));
  const png = (square as unknown as { toBuffer(type: string): Uint8Array }).toBuffer('image/png');
  const parts = ['left', 'right'].map((piece, at) => ({ piece, x: at * 8, y: 0 }));
  const store = memoryUnsavedWork();
  const copy = new UnsavedCopy(store, { projectId: 'p', editor: 'sprite' }, () => ({
    index: { document: JSON.stringify(project), pictures: [{ width: 16, height: 8, parts }] },
    pieces: new Map(parts.map(({ piece }) => [piece, () => png])),
  }));
  copy.changed();
  await copy.flush();

  const read = async () => {
    const left = await new UnsavedSprite(store, 'p').read();
    const [canvas] = left?.bitmaps.values() ?? [];
    const pixels = canvas?.getContext('2d')?.getImageData(0, 0, 16, 1).data;
    return { isWhole: left?.isWhole, painted: [pixels?.[3], pixels?.[8 * 4 + 3]] };
  };
  const held = vi.spyOn(store, 'readPiece').mockRejectedValueOnce(new Error('EBUSY'));
  await expect(read()).rejects.toThrow('EBUSY');
  expect(await read()).toEqual({ isWhole: true, painted: [255, 255] });
  held.mockRejectedValueOnce(Object.assign(new Error(), { code: 'ENOENT' }));
  expect(await read()).toEqual({ isWhole: false, painted: [0, 255] });
  held.mockResolvedValueOnce(new Uint8Array([1, 2, 3]));
  expect(await read()).toEqual({ isWhole: false, painted: [0, 255] });
});
