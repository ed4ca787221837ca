import { expect, it } from 'vitest';
import { fittingBounds } from './fittingBounds';

const maximized = { windowState: 'maximized' };

it.each([
  ['1440×900', '1920×1040', null],
  ['1440×900', '1440×930', maximized],
  ['1440×900', '1366×728', maximized],
  ['1440×900', '1280×1024', maximized],
  ['480×720', '1366×768', null],
  ['480×720', '1366×728', { width: 480, height: 688 }],
])('shows a window of %s whole, with its title bar, where %s are free', (window, free, bounds) => {
  const sizeOf = (text: string) => {
    const [width = 0, height = 0] = text.split('×').map(Number);
    return { width, height };
  };
  expect(fittingBounds(sizeOf(window), sizeOf(free))).toEqual(bounds);
});
