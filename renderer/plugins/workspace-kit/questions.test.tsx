import { act, fireEvent, render, renderHook, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ReactNode } from 'react';
import { expect, it, vi } from 'vitest';
import { CurationQuestions } from './CurationQuestions';
import { type CurationQuestion, useCurationAnswers } from './curationAnswers';
import { IntentQuestionnaire, type QuestionnaireQuestion } from './IntentQuestionnaire';
import { QuestionPanel } from './QuestionPanel';

const labels = {
  analyzing: 'Analyzing',
  custom: 'Custom',
  missing: 'Answer every question',
  cancel: 'Cancel',
  generate: 'Generate',
};
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const generate = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Generate' });
const asked = () => screen.getAllByRole('group').map((group) => group.querySelector('legend')?.textContent);

const component = { id: 'component', label: 'Component', options: ['Button', 'Window'] };

it('asks for the use of a reference first, and for the rest only when it lends its style', async () => {
  const onConfirm = vi.fn();
  const intent: QuestionnaireQuestion = {
    id: 'intent',
    label: 'How?',
    options: ['reproduce', 'edit', 'style_ref'],
    allowCustom: false,
  };
  const mood = { id: 'mood', label: 'Mood', options: [], showAlways: true };
  render(
    <IntentQuestionnaire
      {...{ title: 'Options', labels, onConfirm, questions: [intent, component, mood] }}
      onCancel={() => {}}
    />,
  );
  expect([asked(), generate().disabled]).toEqual([['How?'], true]);
  press('reproduce');
  press('Generate');
  press('style_ref');
  expect([asked(), generate().disabled]).toEqual([['How?', 'Component', 'Mood'], true]);
  press('Window');
  const [, own] = screen.getAllByRole('textbox', { name: 'Custom' });
  await userEvent.type(own!, '  ');
  expect(generate().disabled).toBe(true);
  await userEvent.type(own!, 'Calm ');
  press('Generate');
  expect(onConfirm.mock.calls).toEqual([
    [{ intent: 'reproduce' }],
    [{ intent: 'style_ref', component: 'Window', mood: 'Calm' }],
  ]);
});

it('keeps an own answer that is one of the options on its way', async () => {
  render(
    <IntentQuestionnaire
      {...{ title: 'Options', labels, questions: [component] }}
      onCancel={() => {}}
      onConfirm={() => {}}
    />,
  );
  const own = screen.getByRole<HTMLInputElement>('textbox');
  await userEvent.type(own, 'Window frame');
  expect(own.value).toBe('Window frame');
  press('Button');
  expect(own.value).toBe('');
  // As a double click does.
  press('Button');
  expect(generate().disabled).toBe(false);
});

it('leaves those alone who write something else when it comes late', async () => {
  const screenWith = (panel: ReactNode) => (
    <>
      <textarea />
      {panel}
    </>
  );
  const { rerender } = render(screenWith(null));
  const next = screen.getByRole<HTMLTextAreaElement>('textbox');
  await userEvent.type(next, 'A dra');
  rerender(screenWith(<QuestionPanel {...{ title: 'Options', footer: null, children: null }} comesLate />));
  await userEvent.keyboard('gon');
  expect(next.value).toBe('A dragon');
});

it.each([
  ['confirms without questions', [], {}, true],
  ['refuses to go on without any', [], { allowEmpty: false }, false],
  ['waits for the analysis', [], { loading: true }, false],
  ['knows a style from the reference', [{ id: 'motif', label: '', options: [], styleTarget: true }], {}, true],
  [
    'asks for what the style is given to',
    [{ id: 'motif', label: '', options: [], styleTarget: true }],
    { detectedIntent: 'style_ref' },
    false,
  ],
])('%s', (_, questions, rules, canConfirm) => {
  render(
    <IntentQuestionnaire
      {...{ title: 'Options', labels, questions, ...rules }}
      onCancel={() => {}}
      onConfirm={() => {}}
    />,
  );
  expect(generate().disabled).toBe(!canConfirm);
});

const question = (questionId: string): CurationQuestion => ({
  questionId,
  question: questionId,
  customInput: { id: `own_${questionId}` },
  options: [{ id: 'first', label: 'First', description: 'The first one' }],
});

it('collects the answers of a sprite sheet: an option, or an own one that is valid', async () => {
  const questions = [question('motion'), question('backgroundColor')];
  const { result } = renderHook(() => useCurationAnswers(questions));
  const texts = { custom: 'Custom', colorHint: 'Use #RRGGBB', colorError: 'No colour' };
  const view = () => <CurationQuestions questions={questions} {...result.current} labels={texts} />;
  const { rerender } = render(view());
  const write = (index: number, value: string) => {
    act(() => void fireEvent.change(screen.getAllByRole('textbox')[index]!, { target: { value } }));
    rerender(view());
  };
  expect(() => result.current.items()).toThrow('Incomplete curation answers.');

  act(() => void fireEvent.click(screen.getAllByRole('button')[0]!));
  rerender(view());
  write(1, '#fff');
  expect([screen.getByRole('alert').textContent, result.current.canSubmit]).toEqual(['No colour', false]);
  write(1, ' #FFaa00');
  expect(result.current.items()).toEqual([
    { questionId: 'motion', selectedOptionId: 'first' },
    { questionId: 'backgroundColor', customInputId: 'own_backgroundColor', text: '#FFaa00' },
  ]);
  write(0, 'Jump');
  expect(result.current.items()[0]).toEqual({ questionId: 'motion', customInputId: 'own_motion', text: 'Jump' });
  write(0, 'x'.repeat(301));
  expect(result.current.canSubmit).toBe(false);
});
