import type { WorkChannelRepository } from '../model/repositories';
import type { WorkChannel } from '../model/workChannel';
import { LocalRecordRepository } from './localRecordRepository';

/** Look-ups by a channel or a folder, and not by a project, find only what has been read before. */
export class LocalLegacyWorkChannelRepository
  extends LocalRecordRepository<WorkChannel>
  implements WorkChannelRepository
{
  protected readonly name = 'LocalLegacyWorkChannelRepository';

  async listAtProjectRoot(projectId: string): Promise<WorkChannel[]> {
    return (await this.listByProject(projectId)).filter(({ folderId }) => folderId === null);
  }

  async listByFolder(folderId: string): Promise<WorkChannel[]> {
    return (await this.loaded()).filter((channel) => channel.folderId === folderId);
  }

  async getById(id: string): Promise<WorkChannel | null> {
    return (await this.loaded()).find((channel) => channel.id === id) ?? null;
  }

  /** With its directory and the files in it. */
  async delete(id: string): Promise<void> {
    const channel = await this.getById(id);
    if (!channel) return;
    await this.turns.run(channel.projectId, async () => {
      const root = await this.roots.rootFor(channel.projectId);
      if (root !== null) await this.store.deleteLegacyWorkChannel(root, id);
      (await this.load(channel.projectId)).delete(id);
    });
  }

  protected readAll(root: string): Promise<WorkChannel[]> {
    return this.store.listLegacyWorkChannels(root);
  }

  protected write(root: string, channel: WorkChannel): Promise<WorkChannel> {
    return this.store.writeLegacyWorkChannel(root, channel);
  }
}
