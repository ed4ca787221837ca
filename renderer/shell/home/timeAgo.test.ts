// @vitest-environment node
import { expect, it } from 'vitest';
import { timeAgo } from './timeAgo';

const now = Date.parse('2026-06-18T12:00:00Z');

it.each([
  // Another computer's clock may go ahead of this one's.
  ['2026-06-18T12:00:30Z', 'now'],
  ['2026-06-18T11:59:01Z', 'now'],
  ['2026-06-18T11:48:00Z', '12 min. ago'],
  ['2026-06-18T09:30:00Z', '2 hr. ago'],
  ['2026-06-17T09:00:00Z', 'yesterday'],
  ['2026-06-11T12:00:00Z', 'Jun 11'],
])('calls %s %s', (moment, text) => {
  expect(timeAgo(moment, 'en', now)).toBe(text);
});
