import { beforeEach, expect, it, vi } from 'vitest';
import { loadUploadedCovers, readFileAsDataUrl, saveUploadedCovers } from './projectCovers';

const KEY = 'quorvel_project_covers_v1';
const cover = { projectId: 'prj_1', dataUrl: 'data:,', mimeType: 'image/png', fileName: 'a.png', updatedAt: 1 };

beforeEach(() => localStorage.clear());

it('keeps the covers that are sound', () => {
  saveUploadedCovers(new Map([['pcv_1', cover]]));
  const stored = JSON.parse(localStorage.getItem(KEY) ?? '');
  localStorage.setItem(KEY, JSON.stringify({ ...stored, pcv_2: { ...cover, fileName: undefined }, pcv_3: null }));
  expect([...loadUploadedCovers()]).toEqual([['pcv_1', cover]]);
  for (const damaged of ['{', 'null', '5']) {
    localStorage.setItem(KEY, damaged);
    expect(loadUploadedCovers().size).toBe(0);
  }
});

it('reads them only once, whoever asks and whatever they do with them', () => {
  saveUploadedCovers(new Map([['pcv_1', cover]]));
  const parse = vi.spyOn(JSON, 'parse');
  loadUploadedCovers().clear();
  expect(loadUploadedCovers().size).toBe(1);
  expect(parse).toHaveBeenCalledTimes(1);
  vi.restoreAllMocks();
});

it('reads an image, or says that it can not', async () => {
  const file = new File(['a'], 'a.png', { type: 'image/png' });
  expect(await readFileAsDataUrl(file)).toBe('data:image/png;base64,YQ==');
  vi.spyOn(FileReader.prototype, 'result', 'get').mockReturnValue(null);
  await expect(readFileAsDataUrl(file)).rejects.toThrow('Could not read the image file.');
  vi.restoreAllMocks();
});
