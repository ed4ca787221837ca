import { safeFileName } from '../../projects/model/files/fileNames';
import { SpriteProject } from '../document/spriteProject';

const hasOwnIds = ({ frames }: SpriteProject) =>
  new Set(frames.map(({ id }) => id)).size === frames.length &&
  // Archives use the ids in file names.
  frames.every(({ id }) => safeFileName(id) === id);

/** A document that comes from a file. Whatever the editor can't work with is refused. */
export function parseStoredProject(json: string): SpriteProject {
  const { success, data: project, error } = SpriteProject.safeParse(JSON.parse(json));
  const problem = error?.issues[0]?.path.join('.') || 'its content';
  if (!success) throw new Error(`The project document is damaged: ${problem}`);
  const { frames, canvasWidth, canvasHeight } = project;
  if (frames.length === 0) throw new Error('The project document has no frames');
  if (!hasOwnIds(project)) throw new Error('The project document is damaged: frame ids');
  if (!Number.isInteger(canvasWidth) || !Number.isInteger(canvasHeight)) {
    throw new Error('The project document is damaged: canvas size');
  }
  return {
    ...project,
    frames: frames.map((frame) => ({ ...frame, durationMs: Math.max(10, Math.round(frame.durationMs)) })),
  };
}
