import { render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { type ChoiceAnswer, ChoiceQuestion } from './ChoiceQuestion';

const choices = [
  { id: 'a', label: 'Pixel', description: '8 bit' },
  { id: 'b', label: 'Ink' },
];
const questionProps = { question: 'Style?', choices, own: { label: 'Other' } };

function Question({ allowMultiple }: { allowMultiple?: boolean }) {
  const [answer, setAnswer] = useState<ChoiceAnswer>({ selectedIds: [], freeText: '' });
  return <ChoiceQuestion {...questionProps} answer={answer} onChange={setAnswer} allowMultiple={allowMultiple} />;
}

const press = (name: string) => userEvent.click(screen.getByRole('button', { name }));
const pressed = () => screen.queryAllByRole('button', { pressed: true }).map((button) => button.ariaLabel);
const text = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Other' });

it('takes one choice or a text, never both', async () => {
  render(<Question />);
  await press('Pixel: 8 bit');
  await press('Ink');
  expect(pressed()).toEqual(['Ink']);
  await userEvent.type(text(), 'Oil');
  expect(pressed()).toEqual([]);
  expect(text().value).toBe('Oil');
  await press('Ink');
  expect(text().value).toBe('');
  await press('Ink');
  expect(pressed()).toEqual([]);
});

it('takes several choices where they are allowed', async () => {
  render(<Question allowMultiple />);
  await press('Ink');
  await press('Pixel: 8 bit');
  expect(pressed()).toEqual(['Pixel: 8 bit', 'Ink']);
  await press('Ink');
  expect(pressed()).toEqual(['Pixel: 8 bit']);
});

it('only shows an answer that was given', () => {
  const answered = (answer: ChoiceAnswer) => (
    <ChoiceQuestion {...questionProps} answer={answer} onChange={vi.fn()} readOnly />
  );
  const { rerender } = render(answered({ selectedIds: ['b'], freeText: '' }));
  expect(pressed()).toEqual(['Ink']);
  expect(screen.getAllByRole<HTMLButtonElement>('button').every(({ disabled }) => disabled)).toBe(true);
  expect(screen.queryByText('Other')).toBeNull();
  rerender(answered({ selectedIds: [], freeText: 'Oil' }));
  expect(screen.getByText('Oil').tagName).toBe('P');
});
