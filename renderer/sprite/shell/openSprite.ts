// Every animation is opened here: people are asked before unsaved work is replaced, and stale loads are dropped.
import { create } from 'zustand';
import type { StillCurrent } from '../codec/importAnimation';
import type { LoadedSprite } from '../document/loadedSprite';
import { beginLoad } from '../state/loads';
import { isSameWork, SpriteEditorStore, showLoadedProject } from '../state/spriteEditorStore';

interface DiscardQuestion {
  question: string;
  answer: ((discard: boolean) => void) | null;
}

export const discardQuestion = create<DiscardQuestion>()(() => ({ question: '', answer: null }));

const editor = () => SpriteEditorStore.getState();

/** Whether the open animation may go. */
function mayDiscard(question = 'Discard unsaved changes?'): Promise<boolean> {
  if (!editor().project || !editor().dirty) return Promise.resolve(true);
  discardQuestion.getState().answer?.(false);
  return new Promise((resolve) => {
    discardQuestion.setState({
      question,
      answer: (discard) => {
        discardQuestion.setState({ answer: null });
        resolve(discard);
      },
    });
  });
}

/** Returns whether the animation is shown now. Rejects only while nothing newer was opened. */
export async function openSprite(
  read: (isStillCurrent: StillCurrent) => Promise<LoadedSprite>,
  question?: string,
): Promise<boolean> {
  if (!(await mayDiscard(question))) return false;
  const load = beginLoad();
  const before = editor();
  let loaded: LoadedSprite;
  try {
    loaded = await read(load.isCurrent);
  } catch (error) {
    if (!load.isCurrent()) return false;
    throw error;
  }
  if (!load.isCurrent()) return false;
  // Somebody may have gone on painting.
  if (!isSameWork(editor(), before) && !(await mayDiscard(question))) {
    // Else the status would go on saying "Importing…".
    editor().setStatus('Ready');
    return false;
  }
  if (!load.isCurrent()) return false;
  showLoadedProject(loaded.project, loaded.bitmaps);
  editor().requestFit();
  return true;
}

export async function openBlankSprite(side: number): Promise<void> {
  if (!(await mayDiscard())) return;
  editor().newBlankProject(side, side);
  editor().requestFit();
}
