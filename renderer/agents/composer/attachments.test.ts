// @vitest-environment node
import { describe, expect, it } from 'vitest';
import {
  ATTACHMENT_COUNT_MESSAGE,
  ATTACHMENT_LIMIT_MESSAGE,
  admitAttachments,
  dedupeDroppedFiles,
  ensureFileName,
  isImageFile,
  MAX_ATTACHMENT_BYTES,
} from './attachments';

/**
 * The size is defined on the object itself and hides the getter of File, so a test can claim
 * 30,000,001 bytes while the content stays a single "x". The fixed lastModified matters too: File
 * would otherwise take the current time, and two files of one name might not count as the same.
 */
const file = (name: string, { size = 1, type = '', lastModified = 5 } = {}) =>
  Object.defineProperty(new File(['x'], name, { type, lastModified }), 'size', { value: size });
const names = (files: File[]) => files.map(({ name }) => name);

it('names what was pasted without a name', async () => {
  const pasted = ensureFileName(new File(['art'], '', { type: 'image/png', lastModified: 7 }));
  expect([pasted.name, pasted.type, pasted.lastModified]).toEqual(['pasted-image.png', 'image/png', 7]);
  // The three bytes of "art" show that the content moved into the renamed file.
  expect(pasted.size).toBe(3);

  const unknown = ensureFileName(new File(['?'], ''));
  expect([unknown.name, unknown.type]).toEqual(['attachment', 'application/octet-stream']);

  const named = file('hero.png');
  expect(ensureFileName(named)).toBe(named);
});

it('knows images by their type or their name', () => {
  expect(['a.PNG', 'a.jpeg', 'a.webp'].map((name) => isImageFile(file(name)))).toEqual([true, true, true]);
  expect(isImageFile(file('scan', { type: 'image/tiff' }))).toBe(true);
  expect(isImageFile(file('png.txt'))).toBe(false);
});

it('takes a file once that a drop lists twice', () => {
  const files = [file('a'), file('a', { lastModified: 6 }), file('a', { size: 2 }), file('a', { type: 'text/plain' })];
  // The second file differs from the first only in lastModified, which this comparison leaves out.
  // Another size or type makes another file.
  expect(dedupeDroppedFiles(files)).toEqual([files[0], files[2], files[3]]);
});

describe('admitAttachments', () => {
  it('takes files up to the limit of size, and not a byte more', () => {
    const fitting = file('fits', { size: MAX_ATTACHMENT_BYTES });
    expect(admitAttachments([fitting], 0)).toEqual({ files: [fitting], problem: null });
    // The file that is too big comes first, to show that it doesn't stop the one after it.
    const { files, problem } = admitAttachments([file('big', { size: MAX_ATTACHMENT_BYTES + 1 }), fitting], 0);
    expect(names(files)).toEqual(['fits']);
    expect(problem).toBe(ATTACHMENT_LIMIT_MESSAGE);
  });

  it('takes as many as there are places, each once', () => {
    const eleven = Array.from({ length: 11 }, (_, index) => file(`${index}`));
    // Repeats go before places are counted: ten different files and a second "1" fill exactly ten
    // places.
    expect(admitAttachments([...eleven.slice(1), file('1')], 0)).toEqual({ files: eleven.slice(1), problem: null });
    expect(admitAttachments(eleven, 0)).toEqual({ files: eleven.slice(0, 10), problem: ATTACHMENT_COUNT_MESSAGE });
    // Eight are attached already, so 10 - 8 = 2 places remain for the first two.
    expect(names(admitAttachments(eleven, 8).files)).toEqual(['0', '1']);
    expect(admitAttachments(eleven, 10)).toEqual({ files: [], problem: ATTACHMENT_COUNT_MESSAGE });
  });
});
