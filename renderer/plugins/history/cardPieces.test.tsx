import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { KeyedAudioPlayer } from './AudioPlayer';
import { SavedLocallyBadge } from './cardPieces';

it('marks only what is saved', () => {
  const { container, rerender } = render(<SavedLocallyBadge saved={false} label="Saved locally" />);
  expect(container.innerHTML).toBe('');
  rerender(<SavedLocallyBadge saved label="Saved locally" />);
  expect(screen.getByRole('img', { name: 'Saved locally' }).title).toBe('Saved locally');
});

describe('KeyedAudioPlayer', () => {
  const play = vi.fn(async () => {});
  const pause = vi.fn();
  beforeEach(() => {
    vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(play);
    vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(pause);
  });
  afterEach(() => {
    vi.restoreAllMocks();
    play.mockReset();
    pause.mockReset();
  });

  const onCardClick = vi.fn();
  const card = (src?: string) => (
    // biome-ignore lint/a11y: stands for the card around the player.
    <div onClick={onCardClick}>
      <KeyedAudioPlayer src={src} language="en" />
    </div>
  );
  const audio = () => screen.getByLabelText<HTMLAudioElement>('Play generated audio');
  const slider = () => screen.getByRole<HTMLInputElement>('slider', { name: 'Playback position' });
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  const load = (duration: number) => {
    Object.defineProperty(audio(), 'duration', { value: duration });
    fireEvent.loadedMetadata(audio());
  };

  it('plays, seeks and pauses without touching the card around it', async () => {
    render(card('/a.mp3'));
    expect(slider().disabled).toBe(true);
    load(75);
    expect(screen.getByText('1:15')).toBeDefined();
    await press('Play');
    expect(play).toHaveBeenCalledOnce();
    fireEvent.play(audio());
    fireEvent.change(slider(), { target: { value: '30.5' } });
    expect(audio().currentTime).toBe(30.5);
    expect(screen.getByText('0:30')).toBeDefined();
    await press('Pause');
    expect(pause).toHaveBeenCalledOnce();
    fireEvent.ended(audio());
    expect(screen.getByText('0:00')).toBeDefined();
    expect(onCardClick).not.toHaveBeenCalled();
  });

  it('stands at the beginning of a new sound', () => {
    const { rerender } = render(card('/a.mp3'));
    load(75);
    fireEvent.play(audio());
    fireEvent.change(slider(), { target: { value: '30' } });
    fireEvent.error(audio());
    rerender(card('/b.mp3'));
    expect(screen.getAllByText('0:00')).toHaveLength(2);
    expect(screen.getByRole('button', { name: 'Play' })).toBeDefined();
    expect(screen.queryByRole('alert')).toBeNull();
  });

  it('says when a sound cannot be played, until the next try', async () => {
    play.mockRejectedValueOnce(new DOMException('No source', 'NotSupportedError'));
    const { rerender } = render(card('/a.mp3'));
    await press('Play');
    expect(screen.getByRole('alert').textContent).toBe('Could not play the audio.');

    // A player that has failed goes on failing until it loads the sound again.
    const loadAgain = vi.spyOn(HTMLMediaElement.prototype, 'load').mockReturnValue();
    Object.defineProperty(audio(), 'error', { value: new Error('No connection') });
    await press('Play');
    expect(loadAgain).toHaveBeenCalledOnce();
    expect(screen.queryByRole('alert')).toBeNull();
    rerender(card());
    expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Play' }).disabled).toBe(true);
  });
});
