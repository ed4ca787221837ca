import { expect, it, vi } from 'vitest';
import { gate } from '../../../core/testing/gate';
import { type Kept, noteArrival } from '../../generation/keepResult';
import { entry, output } from '../../history/testEntries';
import { readOutputPicture } from './readPicture';

vi.mock('./referencePicture', () => ({ usablePicture: async (file: File) => file }));

it('waits for the file of a new result that pages may not read where the service has it', async () => {
  const made = output({ url: 'https://x/hero.png' });
  const kept = gate<Kept>();
  noteArrival({ kind: 'entry', entry: entry({ outputs: [made] }) }, kept.passed);
  const readBlob = vi.fn(() => Promise.reject(new TypeError('Failed to fetch')));
  const readFileBase64 = vi.fn(async () => ({ contentsBase64: btoa('hero'), mimeHint: 'image/png' }));
  const files = { remoteAssets: { readBlob }, scopedFs: { readFileBase64 } };
  const reading = readOutputPicture(files as unknown as Parameters<typeof readOutputPicture>[0], made);
  await vi.waitFor(() => expect(readBlob).toHaveBeenCalled());
  kept.open({ isKept: true, entry: entry({ outputs: [{ ...made, localPath: '/game/2d/hero.png' }] }) });
  expect(await (await reading).text()).toBe('hero');
  expect(readFileBase64).toHaveBeenCalledWith('/game/2d/hero.png');
});
