import { expect, it } from 'vitest';
import { fittingBounds } from './fittingBounds';

it.each([
  ['1440×900', '1920×1040', null],
  ['1440×900', '1440×930', { width: 1440, height: 890, isMaximized: true }],
  ['1440×900', '1366×728', { width: 1366, height: 688, isMaximized: true }],
  ['1440×900', '1280×1024', { width: 1280, height: 900, isMaximized: true }],
  ['480×720', '1366×768', null],
  ['480×720', '1366×728', { width: 480, height: 688, isMaximized: false }],
])('shows a window of %s whole, with its title bar, where %s are free', (window, free, bounds) => {
  const sizeOf = (text: string) => {
    const [width = 0, height = 0] = text.split('×').map(Number);
    return { width, height };
  };
  expect(fittingBounds(sizeOf(window), sizeOf(free))).toEqual(bounds);
});
