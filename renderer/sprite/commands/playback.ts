/*
 * Starts, stops and runs the playback of the animation. The store holds whether it plays and which
 * frame shows; the position within that frame lives only in the running effect. Switching
 * `playing` on starts a chain of animation frames, each of which turns the time passed into a new
 * playhead. Pausing or reaching the end makes the frame shown the current one, while stopping goes
 * back to the first.
 */
import { useEffect } from 'react';
import type { SpriteFrame } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { settle } from '../state/unfinishedWork';

const editor = () => SpriteEditorStore.getState();

/** Files of other programs may hold frames without a duration: playback would never get past them. */
const durationOf = (frame: SpriteFrame | undefined) => Math.max(10, frame?.durationMs ?? 100);

export function togglePlayback(): void {
  const { project, playback, setPlayback } = editor();
  if (!project) return;
  settle();
  setPlayback({ playing: !playback.playing });
  // `playback` is still the state from before the switch, so this runs on pausing.
  if (playback.playing) editor().setCurrentIndex(playback.playIndex);
}

export function stopPlayback(): void {
  const { project, setPlayback } = editor();
  if (!project) return;
  setPlayback({ playing: false, playIndex: 0 });
  editor().setCurrentIndex(0);
}

interface Playhead {
  index: number;
  /** Milliseconds into the frame. */
  elapsed: number;
}

/** Where playback is after some more time; `ended` only without a loop. */
export function advancePlayhead(
  { index, elapsed }: Playhead,
  milliseconds: number,
  frames: readonly SpriteFrame[],
  loop: boolean,
): Playhead & { ended: boolean } {
  // Frames may have been deleted since the last call.
  let at = Math.min(index, frames.length - 1);
  let rest = elapsed + milliseconds;
  // One call can pass several frames: with three of 100 ms, index 1 at 80 plus 150 ms leaves 230,
  // passes indices 1 and 2, and loops to index 0 at 30.
  for (let duration = durationOf(frames[at]); rest >= duration; duration = durationOf(frames[at])) {
    rest -= duration;
    if (at < frames.length - 1) at += 1;
    else if (loop) at = 0;
    else return { index: at, elapsed: 0, ended: true };
  }
  return { index: at, elapsed: rest, ended: false };
}

/** Moves the frame that plays, for as long as it plays. */
export function usePlaybackLoop(): void {
  const playing = SpriteEditorStore((state) => state.playback.playing);
  useEffect(() => {
    if (!playing || !editor().project) return;
    let playhead: Playhead = { index: editor().currentIndex, elapsed: 0 };
    let last: number | null = null;
    let request = 0;
    editor().setPlayback({ playIndex: playhead.index });
    const play = (now: number) => {
      const { project, playback, setPlayback } = editor();
      // Playback may have been paused before React cleans up the effect.
      if (!project || !playback.playing) return;
      // The first call only sets the clock; later, 16 ms at speed 2 count as 32.
      const passed = last === null ? 0 : (now - last) * playback.speed;
      last = now;
      const next = advancePlayhead(playhead, passed, project.frames, playback.loop);
      if (next.ended) {
        setPlayback({ playing: false, playIndex: next.index });
        editor().setCurrentIndex(next.index);
        return;
      }
      // Spares the store's subscribers an update when the same frame goes on.
      if (next.index !== playhead.index) setPlayback({ playIndex: next.index });
      playhead = next;
      request = requestAnimationFrame(play);
    };
    request = requestAnimationFrame(play);
    return () => cancelAnimationFrame(request);
  }, [playing]);
}
