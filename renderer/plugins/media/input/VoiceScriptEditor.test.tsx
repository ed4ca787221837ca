import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { VoiceScriptEditor } from './VoiceScriptEditor';

it.each([
  ['a script with its own emotions', '[happy] Land!\r\nWhere?\n', '[happy] Land!\nWhere?'],
  ['a script that begins without one', 'Land!\n[sad] Gone.', 'Land!\n[sad] Gone.'],
  ['a line with an emotion', '[sad] Gone.', '[sad] Gone.'],
  ['a line without one', 'Gone.', '[angry] Gone.'],
])('replaces a sentence with %s', async (_, pasted, expected) => {
  const change = vi.fn();
  render(<VoiceScriptEditor prompt="[angry] Storm!" onPromptChange={change} maxLength={100} onSubmit={() => {}} />);
  const user = userEvent.setup();
  await user.tripleClick(screen.getByRole('textbox'));
  await user.paste(pasted);
  expect(change).toHaveBeenLastCalledWith(expected);
});
