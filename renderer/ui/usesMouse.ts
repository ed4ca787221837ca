import { isTextField } from './workspace/shortcuts';

let lastUsed: 'mouse' | 'keyboard' = 'keyboard';
window.addEventListener('pointerdown', () => (lastUsed = 'mouse'), true);
window.addEventListener(
  'keydown',
  ({ key, target }) => {
    if (key === 'Tab' || !(target instanceof Element && isTextField(target))) lastUsed = 'keyboard';
  },
  true,
);

/** Whether people go by mouse, or by finger. Who types into a field that they have clicked still does. */
export const usesMouse = (): boolean => lastUsed === 'mouse';
