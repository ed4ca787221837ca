import type { AppServices } from '../../../core/services';

/** How many work channels each project has. One whose channels can't be read counts as empty. */
export async function countChannels(
  projectIds: readonly string[],
  workChannels: AppServices['workChannels'],
): Promise<Map<string, number>> {
  const counts = projectIds.map(async (id): Promise<[string, number]> => {
    const channels = await workChannels.listByProject(id).catch(() => []);
    return [id, channels.length];
  });
  return new Map(await Promise.all(counts));
}
