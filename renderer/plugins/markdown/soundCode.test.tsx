import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { gate } from '../../core/testing/gate';
import { KeyedSoundCodePlayer } from './SoundCodePlayer';
import { createSoundCodeRunner } from './soundSandbox/soundCodeRunner';

afterEach(() => {
  vi.restoreAllMocks();
  Reflect.deleteProperty(globalThis, 'Tone');
});

it('runs sound code with the library that it is written against, and fails as it fails', async () => {
  const library = { start: vi.fn(async () => {}), played: [] as string[] };
  const load = vi.fn(async () => library);
  load.mockRejectedValueOnce(new Error('Offline'));
  const run = createSoundCodeRunner(load);
  const code = 'const tune = await Promise.resolve("la"); async function playSound() { Tone.played.push(tune) } // end';

  await expect(run(code)).rejects.toThrow('Offline');
  await run(code);
  await run('Tone = null; function playSound() {}');
  await run(code);
  expect(library.played).toEqual(['la', 'la']);
  expect([load.mock.calls.length, library.start.mock.calls.length]).toEqual([2, 3]);
  await expect(run('function playSound() { throw new Error("Flat") }')).rejects.toThrow('Flat');
  await expect(run('const tune = 1')).rejects.toThrow('playSound');
});

it('plays one sound at a time, says when it fails, and shows its code', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const sound = gate<void>();
  const onPlay = vi.fn(() => sound.passed);
  const { rerender } = render(<KeyedSoundCodePlayer code="play()" language="en" onPlay={onPlay} />);
  const button = () => screen.getByRole<HTMLButtonElement>('button', { name: 'Play sound code' });
  fireEvent.click(button());
  fireEvent.click(button());
  expect(onPlay).toHaveBeenCalledExactlyOnceWith('play()');
  expect(button()).toMatchObject({ disabled: true, title: 'Playing…' });
  await act(async () => sound.open());
  expect(button().disabled).toBe(false);

  onPlay.mockRejectedValueOnce(new Error('Flat'));
  await act(async () => void fireEvent.click(button()));
  expect(screen.getByRole('alert').textContent).toBe('Could not run the generated sound code.');
  expect(button().disabled).toBe(false);

  fireEvent.click(screen.getByRole('button', { name: 'View code' }));
  expect(screen.getByRole('button', { name: 'Hide code' }).getAttribute('aria-expanded')).toBe('true');
  expect(screen.getByText('play()')).toBeDefined();
  rerender(<KeyedSoundCodePlayer code="" language="en" onPlay={onPlay} />);
  expect(screen.queryByRole('alert')).toBeNull();
  expect(button().disabled).toBe(true);
});
