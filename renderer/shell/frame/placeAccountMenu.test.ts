import { expect, it } from 'vitest';
import { accountMenuWidth, placeAccountMenu } from './placeAccountMenu';

const window = { width: 1440, height: 900 };
const expanded = {
  trigger: { left: 12, right: 243, top: 830, width: 231 },
  collapsed: false,
  sidebarWidth: 256,
  window,
};
const collapsed = { ...expanded, trigger: { left: 12, right: 52, top: 600, width: 40 }, collapsed: true };

it.each([
  ['above its button, as wide as it', expanded, 200, { width: 231, left: 12, top: 622 }],
  ['beside its button while collapsed', collapsed, 200, { width: 232, left: 64, top: 600 }],
  ['inside the lower edge', { ...collapsed, trigger: { ...collapsed.trigger, top: 850 } }, 200, { left: 64, top: 688 }],
  ['at the upper edge when it is too high', expanded, 900, { top: 12 }],
  ['narrowed to a small window', { ...expanded, window: { width: 200, height: 900 } }, 200, { width: 176, left: 12 }],
])('stands %s', (_, around, height, expected) => {
  expect({ width: accountMenuWidth(around), ...placeAccountMenu(around, height) }).toMatchObject(expected);
});
