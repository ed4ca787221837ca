import { expect, it } from 'vitest';
import { placeAccountMenu } from './placeAccountMenu';

const expanded = { trigger: { left: 12, right: 243, top: 830, bottom: 870, width: 231 }, collapsed: false };
const collapsed = { trigger: { left: 12, right: 52, top: 600, bottom: 640, width: 40 }, collapsed: true };
const low = { ...collapsed, trigger: { ...collapsed.trigger, top: 850 } };

it.each([
  ['above its button, as wide as it', expanded, 200, 1440, { width: 231, left: 12, top: 622 }],
  ['beside its button while collapsed', collapsed, 200, 1440, { width: 232, left: 64, top: 600 }],
  ['inside the lower edge', low, 200, 1440, { left: 64, top: 688 }],
  ['at the upper edge when it is too high', expanded, 900, 1440, { top: 12 }],
  ['narrowed to a small window', expanded, 200, 200, { width: 176, left: 12 }],
])('stands %s', (_, { trigger, collapsed }, height, width, expected) => {
  const around = { trigger, popup: { width: 300, height }, window: { width, height: 900 } };
  expect(placeAccountMenu(around, { collapsed, sidebarWidth: 256 })).toMatchObject(expected);
});
