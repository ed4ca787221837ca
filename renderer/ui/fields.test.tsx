import { createEvent, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { describe, expect, it, vi } from 'vitest';
import { ImageSlot } from './ImageSlot';
import { InputField } from './InputField';
import { PromptTextarea } from './PromptTextarea';
import { TextArea } from './TextArea';
import { TextareaField } from './TextareaField';

describe('fields', () => {
  it('tie the control to its label and to the one message that shows', () => {
    const { rerender } = render(<InputField label="Project   Name" hint="The folder gets this name." />);
    const input = screen.getByLabelText('Project Name');
    const description = () => document.getElementById(input.getAttribute('aria-describedby') ?? '')?.textContent;
    expect(input.id).toBe('input-project-name');
    expect(description()).toBe('The folder gets this name.');

    rerender(<InputField label="Project   Name" hint="The folder gets this name." error="Name it." />);
    expect(description()).toBe('Name it.');
    expect(screen.getByRole('alert').textContent).toBe('Name it.');
    expect(input.getAttribute('aria-invalid')).toBe('true');
    expect(screen.queryByText('The folder gets this name.')).toBeNull();

    rerender(<TextareaField label="Notes" aria-invalid aria-describedby="elsewhere" />);
    const notes = screen.getByLabelText('Notes');
    expect(notes.id).toBe('textarea-notes');
    expect([notes.getAttribute('aria-invalid'), notes.getAttribute('aria-describedby')]).toEqual(['true', 'elsewhere']);
  });
});

function ShortText() {
  const [text, setText] = useState('a');
  return <TextArea value={text} onChange={({ target }) => setText(target.value.slice(0, 3))} />;
}

it('shows no more in a text area than its owner takes', async () => {
  render(<ShortText />);
  const box = screen.getByRole<HTMLTextAreaElement>('textbox');
  await userEvent.type(box, 'bcde');
  expect(box.value).toBe('abc');
});

describe('PromptTextarea', () => {
  it('sends on Enter, breaks the line on Shift+Enter, and leaves a composition alone', async () => {
    const onSubmit = vi.fn();
    render(<PromptTextarea onSubmit={onSubmit} />);
    const box = screen.getByRole<HTMLTextAreaElement>('textbox');

    await userEvent.type(box, 'a{Shift>}{Enter}{/Shift}b');
    const composing = createEvent.keyDown(box, { key: 'Enter', isComposing: true });
    fireEvent(box, composing);
    expect([onSubmit.mock.calls.length, composing.defaultPrevented]).toEqual([0, false]);

    await userEvent.type(box, '{Enter}');
    expect(onSubmit).toHaveBeenCalledOnce();
    expect(box.value).toBe('a\nb');
  });

  it('submits its form, unless the caller took the key', async () => {
    const onSubmit = vi.fn((event: React.FormEvent) => event.preventDefault());
    const form = (onKeyDown?: (event: React.KeyboardEvent) => void) => (
      <form onSubmit={onSubmit}>
        <PromptTextarea onKeyDown={onKeyDown} />
      </form>
    );
    const { rerender } = render(form());
    await userEvent.type(screen.getByRole('textbox'), '{Enter}');
    expect(onSubmit).toHaveBeenCalledOnce();
    rerender(form((event) => event.preventDefault()));
    await userEvent.type(screen.getByRole('textbox'), '{Enter}');
    expect(onSubmit).toHaveBeenCalledOnce();
  });
});

describe('ImageSlot', () => {
  it('asks for an image while empty and offers to remove the one it shows', async () => {
    const onPick = vi.fn();
    const onRemove = vi.fn();
    const labels = { uploadLabel: 'Upload', removeLabel: 'Remove', onPick, onRemove };
    const { rerender } = render(<ImageSlot {...labels} pickerLabel="Pick an image" primary={false} />);
    await userEvent.click(screen.getByRole('button', { name: 'Pick an image' }));
    expect(onPick).toHaveBeenCalledOnce();
    expect(screen.queryByText('Upload')).toBeNull();

    rerender(<ImageSlot {...labels} src="blob:1" name="island.png" renderImage={() => null} />);
    expect(screen.getByAltText('island.png').getAttribute('src')).toBe('blob:1');
    await userEvent.click(screen.getByRole('button', { name: 'Remove' }));
    expect(onRemove).toHaveBeenCalledOnce();
  });
});
