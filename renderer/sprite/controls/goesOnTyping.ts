import { SpriteEditorStore } from '../state/spriteEditorStore';

let last: { field: Element; frames: readonly number[] } | null = null;

/**
 * Whether a change goes on with the last one. What is typed into a field before people leave it is one step: each letter
 * would push out a stroke, and from 250 the way back would lead through 25.
 */
export function goesOnTyping(): boolean {
  const field = document.activeElement?.matches('input, textarea') ? document.activeElement : null;
  const frames = SpriteEditorStore.getState().selectedIndices;
  if (field && field === last?.field && frames === last.frames) return true;
  last = field && { field, frames };
  field?.addEventListener('blur', () => (last = null), { once: true });
  return false;
}
