/*
 * Checks that the selector keeps showing a current language that is missing from its options.
 */
import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { LanguageSelect } from './LanguageSelect';

it('shows a language that is no longer offered, without offering it', async () => {
  const onChange = vi.fn();
  // Neither value equals `fr-FR`, so the component puts an entry of its own in front, disabled and
  // labelled with the bare code.
  const options = [
    { value: 'ko', label: '한국어' },
    { value: 'en', label: 'English' },
  ];
  render(<LanguageSelect label="Language" value="fr-FR" options={options} onChange={onChange} />);
  await userEvent.click(screen.getByRole('combobox', { name: 'Language' }));
  const offered = screen.getAllByRole<HTMLButtonElement>('option');
  expect(offered.map((option) => [option.textContent, option.disabled])).toEqual([
    ['fr-FR', true],
    ['한국어', false],
    ['English', false],
  ]);
  // The extra entry doesn't get in the way of choosing an offered language.
  await userEvent.click(screen.getByRole('option', { name: 'English' }));
  expect(onChange).toHaveBeenCalledExactlyOnceWith('en');
});
