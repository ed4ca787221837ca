// @vitest-environment node
import { expect, it } from 'vitest';
import { avatarGradient } from './avatarGradient';

it('derives two hues from the text', () => {
  expect(avatarGradient('')).toBe('linear-gradient(135deg, hsl(0 70% 58%), hsl(48 64% 46%))');
  // 'a' is 97, 'b' is 98: (97 × 31 + 98) mod 360 = 225.
  expect(avatarGradient('ab')).toBe('linear-gradient(135deg, hsl(225 70% 58%), hsl(273 64% 46%))');
});
