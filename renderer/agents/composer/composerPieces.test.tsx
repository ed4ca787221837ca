import { act, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { afterEach, expect, it, vi } from 'vitest';
import { switchUiLanguage } from '../../text';
import { ATTACHMENT_COUNT_MESSAGE, ATTACHMENT_LIMIT_MESSAGE } from './attachments';
import { ComposerError } from './ComposerError';
import { ContextChip } from './ContextChip';

afterEach(() => switchUiLanguage('en'));

it('tells in the language of the page why a file was refused', async () => {
  render(
    <>
      <ComposerError message={ATTACHMENT_LIMIT_MESSAGE} />
      <ComposerError message={ATTACHMENT_COUNT_MESSAGE} />
      <ComposerError message="Could not resolve @a.gd." />
    </>,
  );
  const shown = () => screen.getAllByRole('alert').map(({ textContent }) => textContent);
  expect(shown()).toEqual([
    'Each attachment must be 30 MB or smaller.',
    'You can attach up to 10 files.',
    'Could not resolve @a.gd.',
  ]);
  await act(() => switchUiLanguage('ko'));
  expect(shown().slice(0, 2)).toEqual([ATTACHMENT_LIMIT_MESSAGE, '파일은 최대 10개까지 첨부할 수 있습니다.']);
  await act(() => switchUiLanguage('fr-CA'));
  expect(shown().slice(0, 2)).toEqual([
    'Chaque pièce jointe doit faire 30 Mo au maximum.',
    'Vous pouvez joindre jusqu’à 10 fichiers.',
  ]);
});

it('removes a chip only where it can be removed', async () => {
  const onRemove = vi.fn();
  const { rerender } = render(<ContextChip kind="code" label="@a.gd" onRemove={onRemove} />);
  await userEvent.click(screen.getByRole('button', { name: 'Remove @a.gd' }));
  expect(onRemove).toHaveBeenCalledOnce();
  rerender(<ContextChip kind="code" label="@a.gd" />);
  expect(screen.queryByRole('button')).toBeNull();
});
