import { expect, it } from 'vitest';
import { placeList } from './selectPlacement';

const viewport = { width: 1000, height: 800 };
const button = (left: number, top: number, width = 200) => ({
  left,
  top,
  width,
  right: left + width,
  bottom: top + 40,
});

it.each([
  ['below, at most 320 high', button(100, 100), {}, { left: 100, width: 200, top: 144, maxHeight: 320 }],
  ['above when there is more room', button(100, 710), {}, { left: 100, width: 200, bottom: 94, maxHeight: 320 }],
  [
    'below in a tight spot that is tighter above',
    button(100, 20),
    {},
    { left: 100, width: 200, top: 64, maxHeight: 320 },
  ],
  ['above when told to', button(100, 100), { reverse: true }, { left: 100, width: 200, bottom: 704, maxHeight: 88 }],
  ['with no room at all', button(100, -50), { reverse: true }, { left: 100, width: 200, bottom: 854, maxHeight: 0 }],
  ['inside the right edge', button(950, 100), {}, { left: 792, width: 200, top: 144, maxHeight: 320 }],
  ['inside the left edge', button(-50, 100), { align: 'right' }, { left: 8, width: 200, top: 144, maxHeight: 320 }],
  ['no wider than the window', button(0, 100, 1000), {}, { left: 8, width: 984, top: 144, maxHeight: 320 }],
] as const)('places the list %s', (_, rect, options, expected) => {
  expect(placeList(rect, viewport, options)).toEqual(expected);
});
