import type { StreamingPatch } from '../sessions/chatMessage';
import type { PatchDelta } from './agentPatch';

/** The diffs that are being written, with one more piece. */
export function mergePatchDelta(patch: StreamingPatch | undefined, delta: PatchDelta): StreamingPatch {
  const { changeIndex, unifiedDiffDelta } = delta;
  const changes = patch?.changes ?? [];
  const known = changes.find((change) => change.changeIndex === changeIndex)?.text ?? '';
  return {
    changes: [
      ...changes.filter((change) => change.changeIndex !== changeIndex),
      { changeIndex, text: known + unifiedDiffDelta },
    ].sort((a, b) => a.changeIndex - b.changeIndex),
  };
}
