/*
 * Checks that a reply's body is read whole up to a size limit, and that an endless one is refused.
 */
import { expect, it } from 'vitest';
import { replyText } from './replyText';

async function* pieces(count: number) {
  // Three bytes per character make 3,000,000 bytes a piece. Twenty pieces, 60 MB, stay below the
  // limit of 134,217,728 bytes; the 45th would exceed it.
  const piece = Buffer.from('한'.repeat(1_000_000));
  for (let n = 0; n < count; n += 1) yield piece;
}

it('takes replies of tens of megabytes, and gives up one that never ends', async () => {
  expect(await replyText({ body: pieces(20) })).toHaveLength(20_000_000);
  expect(await replyText({ body: null })).toBe('');
  await expect(replyText({ body: pieces(Number.POSITIVE_INFINITY) })).rejects.toThrow('ERR_FILE_TOO_BIG');
});
