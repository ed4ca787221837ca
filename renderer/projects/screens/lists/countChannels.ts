import type { AppServices } from '../../../core/services';
import { LimitedRuns } from '../../model/files/limitedRuns';

/** The disk has others to serve meanwhile. */
const AT_ONCE = 10;

/** How many work channels each project has. One whose channels can't be read counts as empty. */
export async function countChannels(
  projectIds: readonly string[],
  workChannels: AppServices['workChannels'],
): Promise<Map<string, number>> {
  const runs = new LimitedRuns(AT_ONCE);
  const counts = projectIds.map(async (id): Promise<[string, number]> => {
    const channels = await runs.run(() => workChannels.listByProject(id)).catch(() => []);
    return [id, channels.length];
  });
  return new Map(await Promise.all(counts));
}
