// @vitest-environment node
import '../testing/canvasInNode';
import { expect, it } from 'vitest';
import { nudgeSelectionOrFrames } from '../commands/editingCommands';
import { liftSelection } from '../commands/floatingSelection';
import { commitPixelEdit } from '../state/pixelEdit';
import { resetSpriteEditor, SpriteEditorStore } from '../state/spriteEditorStore';
import { createDemoProject } from './demoSprite';
import { discardQuestion, openSprite } from './openSprite';

const editor = () => SpriteEditorStore.getState();
const frameId = () => editor().project?.frames[0]?.id ?? '';
const paint = () => commitPixelEdit('Paint', [frameId()], null, (context) => context.fillRect(2, 2, 4, 4));

it.each([
  ['painted', () => paint()],
  ['moved what floats', () => nudgeSelectionOrFrames(1, 0)],
  ['renamed it', () => editor().renameProject('walk')],
])('asks again when somebody has %s while the next animation was being read', async (_, goOn) => {
  resetSpriteEditor();
  editor().newBlankProject(16, 16);
  paint();
  editor().setSelection({ rect: { x: 0, y: 0, w: 8, h: 8 } });
  liftSelection();
  const { project } = editor();
  const opening = openSprite(async () => {
    goOn();
    return createDemoProject();
  });
  discardQuestion.getState().answer?.(true);
  await expect.poll(() => discardQuestion.getState().answer).not.toBeNull();
  discardQuestion.getState().answer?.(false);
  expect(await opening).toBe(false);
  expect(editor().project?.id).toBe(project?.id);
});
