import type { MediaHistoryOutput } from '../../../projects/model/mediaHistory';
import { avatarGradient } from '../../../ui';
import { useIsUnreadable } from '../../history/outputSources';
import { PictureWait } from './PictureWait';

/** While the output's file is being read, and for results without one. */
export function OutputPlaceholder({ output }: { output: MediaHistoryOutput }) {
  const isMissing = useIsUnreadable(output);
  const hasFile = output.url || output.localPath;
  return (
    <div
      className="grid aspect-square max-h-full min-h-0 w-full flex-1 place-items-center rounded-xl"
      style={{ background: hasFile ? undefined : avatarGradient(output.seed) }}
    >
      {hasFile && <PictureWait isMissing={isMissing} />}
    </div>
  );
}
