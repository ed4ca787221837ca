import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useRef, useState } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { setCurrentLanguage } from '../../text';
import { Modal } from '../Modal';
import { SelectBox } from '../SelectBox';
import { matchesKeys, shortcutText } from './shortcuts';
import { useShortcuts } from './useShortcuts';

const press = (key: string, held = '', code = '') => ({
  key,
  code,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('meta'),
  shiftKey: held.includes('shift'),
  altKey: held.includes('alt'),
});

it.each([
  ['Mod+S', press('s', 'ctrl'), false, true],
  ['Mod+S', press('s', 'meta'), true, true],
  ['Mod+S', press('s', 'ctrl'), true, false],
  ['Mod+S', press('S', 'ctrl shift'), false, false],
  ['Mod+Shift+Z', press('Z', 'ctrl shift'), false, true],
  ['Z', press('z', 'alt'), false, false],
  ['?', press('?', 'shift'), false, true],
  ['Mod++', press('+', 'ctrl shift'), false, true],
  ['Space', press(' '), false, true],
  ['Ctrl+C', press('c', 'ctrl'), true, true],
  ['Ctrl+C', press('c', 'meta'), false, false],
  // A French keyboard layout.
  ['Ctrl+M', press('m', 'ctrl', 'Semicolon'), false, true],
  ['Mod+A', press('q', 'ctrl', 'KeyA'), false, false],
  // A Korean keyboard layout.
  ['B', press('ㅠ', '', 'KeyB'), false, true],
])('%s matches %j on a Mac: %s → %s', (keys, pressed, mac, expected) => {
  expect(matchesKeys(pressed, keys, mac)).toBe(expected);
});

it('writes keys as each system does', () => {
  expect(shortcutText({ keys: ['Mod+Shift+Z', 'Mod+Y'] }, false)).toBe('Ctrl+Shift+Z');
  expect(shortcutText({ keys: 'Mod+Shift+Z' }, true)).toBe('⇧⌘Z');
  expect(shortcutText({ keys: 'Ctrl+C' }, true)).toBe('Ctrl+C');
  setCurrentLanguage('fr-FR');
  expect(shortcutText({ keys: 'Mod+Shift+PageUp' }, false)).toBe('Ctrl+Maj+Page préc.');
  setCurrentLanguage('en');
});

const actions = { brush: vi.fn(), nudge: vi.fn(), save: vi.fn(), commit: vi.fn() };
beforeEach(() => vi.resetAllMocks());

function Workspace() {
  const scope = useRef<HTMLDivElement>(null);
  const [dialog, setDialog] = useState(false);
  useShortcuts(
    {
      brush: { keys: 'B', run: actions.brush },
      nudge: { keys: 'ArrowRight', run: actions.nudge },
      save: { keys: 'Mod+S', run: actions.save, inTextFields: true },
      commit: { keys: 'Enter', run: actions.commit },
    },
    scope,
  );
  return (
    <>
      <button type="button">outside</button>
      <div ref={scope}>
        <input aria-label="name" />
        <input aria-label="size" type="range" />
        <input aria-label="duration" type="number" />
        <SelectBox ariaLabel="speed" options={[1, 2]} />
        <button type="button" onClick={() => setDialog(true)}>
          open
        </button>
      </div>
      <Modal open={dialog} label="question">
        <button type="button">fine</button>
      </Modal>
    </>
  );
}

it('leaves keys to dialogs, text fields, other places and the controls that use them', async () => {
  render(<Workspace />);
  const user = userEvent.setup();
  await user.keyboard('b{Enter}');
  expect([actions.brush, actions.commit].map((action) => action.mock.calls.length)).toEqual([1, 1]);

  await user.tab();
  await user.keyboard('b');
  await user.tab();
  await user.keyboard('b{Control>}s{/Control}');
  expect(screen.getByLabelText('name')).toHaveProperty('value', 'b');
  expect(actions.brush).toHaveBeenCalledTimes(1);
  expect(actions.save).toHaveBeenCalledTimes(1);

  await user.tab();
  await user.keyboard('{ArrowRight}b');
  expect(actions.nudge).not.toHaveBeenCalled();
  expect(actions.brush).toHaveBeenCalledTimes(2);
  // Who has just used it with the mouse goes on in the workspace, but for the arrows.
  await user.click(screen.getByLabelText('size'));
  await user.keyboard('{ArrowRight}{Enter}');
  expect(actions.nudge).not.toHaveBeenCalled();
  expect(actions.commit).toHaveBeenCalledTimes(2);
  await user.click(screen.getByRole('combobox'));
  await user.click(screen.getByRole('option', { name: '2' }));
  await user.keyboard('{Enter}');
  expect(actions.commit).toHaveBeenCalledTimes(3);
  expect(screen.queryByRole('option')).toBeNull();
  await user.click(screen.getByText('outside'));
  await user.keyboard('{ArrowRight}{Enter}');
  expect(actions.nudge).toHaveBeenCalledTimes(1);
  expect(actions.commit).toHaveBeenCalledTimes(4);

  await user.click(screen.getByRole('combobox'));
  await user.keyboard('{Escape}');
  await user.tab();
  await user.keyboard('{Enter}');
  await screen.findByRole('dialog');
  await user.keyboard('b');
  expect(actions.commit).toHaveBeenCalledTimes(4);
  expect(actions.brush).toHaveBeenCalledTimes(2);
});

it('leaves all keys to a field in which a number is written', async () => {
  render(<Workspace />);
  const user = userEvent.setup();
  await user.click(screen.getByLabelText('duration'));
  await user.keyboard('42b{ArrowRight}');
  expect([actions.brush, actions.nudge].map((action) => action.mock.calls.length)).toEqual([0, 0]);
});
