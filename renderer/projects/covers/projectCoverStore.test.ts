/*
 * Checks which uploads become covers, in what form they are stored, and that a refused or failed
 * upload leaves the earlier cover alone. Shrinking and the test for animation are replaced by
 * functions that decode nothing, so sizes alone decide the outcome. The store keeps its covers in
 * `localStorage`, so clearing that is enough to start afresh with the same `covers` object.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { loadUploadedCovers, saveUploadedCovers } from '../model/projectCovers';
import { ProjectCoverStore, validateCoverFile } from './projectCoverStore';

const image = (size: number, type = 'image/png') => new File([new Uint8Array(size)], 'cover', { type });
/**
 * The length grows with the size, prefix included: 80,023 characters for 800, 40,023 for 400 and
 * 20,023 for 200.
 */
const smaller = (size: number) => `data:image/webp;base64,${'A'.repeat(size * 100)}`;
const shrink = vi.fn(async (_file: Blob, size: number) => smaller(size));
const isAnimated = async ({ type }: Blob) => type === 'image/gif';
const covers = new ProjectCoverStore({ shrink, isAnimated });

beforeEach(() => {
  localStorage.clear();
  shrink.mockClear();
});
afterEach(() => vi.restoreAllMocks());

it('keeps one cover for each project', async () => {
  const [first, other] = [await covers.storeFromFile('prj_1', image(3)), await covers.storeFromFile('prj_2', image(3))];
  const second = await covers.storeFromFile('prj_1', image(6));
  expect([first, second, other].map((id) => covers.resolveUrl(id))).toEqual([
    null,
    'data:image/png;base64,AAAAAAAA',
    'data:image/png;base64,AAAA',
  ]);
  covers.removeByProject('prj_2');
  covers.remove(second);
  expect([second, other].map((id) => covers.resolveUrl(id))).toEqual([null, null]);
  expect(shrink).not.toHaveBeenCalled();
});

it.each([
  ['text/plain', 1, 'Cover must be an image file (PNG, JPEG, WebP, or GIF).'],
  ['image/svg+xml', 1, 'Cover must be PNG, JPEG, WebP, or GIF.'],
  ['image/png', 5_242_881, 'Cover image must be 5 MB or smaller.'],
])('refuses %s of %i bytes, and the earlier cover stays', async (type, size, message) => {
  const earlier = await covers.storeFromFile('prj_1', image(3));
  // Validation reads just type and size, so a pretended size saves building a file of 5 MB.
  const file = Object.defineProperty(image(0, type), 'size', { value: size });
  await expect(covers.storeFromFile('prj_1', file)).rejects.toThrow(message);
  expect(covers.resolveUrl(earlier)).not.toBeNull();
  expect(() => validateCoverFile({ type: 'image/gif', size: 5_242_880 })).not.toThrow();
});

it('keeps an animated cover moving, up to a quarter of the room', async () => {
  const typeOf = async (size: number) => {
    const id = await covers.storeFromFile('prj_1', image(size, 'image/gif'));
    return loadUploadedCovers().get(id)?.mimeType;
  };
  // A quarter of 4,500,000 is 1,125,000 characters. As base64, 800,000 bytes take 1,066,690 with
  // the prefix and stay a GIF; 900,000 bytes take 1,200,022 and are shrunk.
  expect([await typeOf(800_000), await typeOf(900_000)]).toEqual(['image/gif', 'image/webp']);
});

it('scales a large cover down, further the less room there is', async () => {
  const large = image(200_000);
  const earlier = await covers.storeFromFile('prj_1', large);
  expect(covers.resolveUrl(earlier)).toBe(smaller(800));

  const cover = { projectId: 'prj_2', mimeType: 'image/png', fileName: 'a.png', updatedAt: 0 };
  // This leaves room for 1,000,000 characters, and a thirtieth of it is 33,333. The results for
  // 800 and 400 are too long, so the loop goes on to 200.
  saveUploadedCovers(loadUploadedCovers().set('pcv_2', { ...cover, dataUrl: 'A'.repeat(3_500_000) }));
  const kept = await covers.storeFromFile('prj_1', large);
  expect(covers.resolveUrl(kept)).toBe(smaller(200));
  expect(loadUploadedCovers().get(kept)?.mimeType).toBe('image/webp');

  const full = new DOMException('The quota has been exceeded.', 'QuotaExceededError');
  // The new cover exists just in memory when the write fails, so the stored one must still
  // resolve.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw full;
  });
  await expect(covers.storeFromFile('prj_1', large)).rejects.toBe(full);
  expect(covers.resolveUrl(kept)).not.toBeNull();
});
