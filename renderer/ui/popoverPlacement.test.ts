// @vitest-environment node
import { expect, it } from 'vitest';
import { placeAtControl, placeAtPoint, placeList } from './popoverPlacement';

const window = { width: 1000, height: 800 };
const popup = { width: 216, height: 104 };
const button = (left: number, top: number, width = 240) => ({
  left,
  top,
  width,
  right: left + width,
  bottom: top + 40,
});

it.each([
  ['below, at most 320 high', button(100, 100), {}, { left: 100, width: 240, top: 144, maxHeight: 320 }],
  ['above when there is more room', button(100, 710), {}, { left: 100, width: 240, bottom: 94, maxHeight: 320 }],
  [
    'below in a tight spot that is tighter above',
    button(100, 20),
    {},
    { left: 100, width: 240, top: 64, maxHeight: 320 },
  ],
  ['above when told to', button(100, 100), { reverse: true }, { left: 100, width: 240, bottom: 704, maxHeight: 88 }],
  ['with no room at all', button(100, -50), { reverse: true }, { left: 100, width: 240, bottom: 854, maxHeight: 0 }],
  ['inside the right edge', button(950, 100), {}, { left: 752, width: 240, top: 144, maxHeight: 320 }],
  ['inside the left edge', button(-50, 100), { align: 'right' }, { left: 8, width: 240, top: 144, maxHeight: 320 }],
  ['wider than a button of one word', button(100, 100, 60), {}, { left: 100, width: 208, top: 144, maxHeight: 320 }],
  [
    'level with a small button at the edge',
    button(900, 100, 60),
    {},
    { left: 752, width: 208, top: 144, maxHeight: 320 },
  ],
  ['no wider than the window', button(0, 100, 1000), {}, { left: 8, width: 984, top: 144, maxHeight: 320 }],
] as const)('places the list %s', (_, trigger, options, expected) => {
  expect(placeList({ trigger, popup, window }, options)).toEqual(expected);
});

it.each([
  ['below', button(100, 100), { left: 100, top: 144, maxHeight: 648 }],
  ['below as long as it fits', button(100, 640), { left: 100, top: 684, maxHeight: 108 }],
  ['above where it does not', button(100, 650), { left: 100, bottom: 154, maxHeight: 638 }],
  ['inside the right edge', button(950, 100), { left: 776, top: 144, maxHeight: 648 }],
])('places a menu %s', (_, trigger, expected) => {
  expect(placeAtControl({ trigger, popup, window })).toEqual(expected);
});

it('places a menu where the pointer is, inside the window', () => {
  const place = (left: number, top: number) => placeAtPoint({ left, top }, { popup, window });
  expect([place(300, 200), place(990, 790), place(2, 2)]).toEqual([
    { left: 300, top: 200 },
    { left: 776, top: 688 },
    { left: 8, top: 8 },
  ]);
});
