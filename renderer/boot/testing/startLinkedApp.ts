import { vi } from 'vitest';
import { TransportClient, type TransportReply, type TransportRequest } from '../../core/api/transportClient';
import { ProjectSyncService } from '../../projects/link/projectSyncService';
import { createProject, type Project } from '../../projects/model/project';
import { createWorkChannelRecord, type WorkChannel } from '../../projects/model/workChannel';
import { TestDisk } from '../../projects/store/testing/testDisk';
import type { LocaleCatalogClient } from '../../text/localeCatalog';
import { createLocalRepositories } from '../projects/createLocalRepositories';
import { createRemoteAccessGuard } from '../projects/createRemoteAccessGuard';

class FakeServer extends TransportClient {
  declare protected readonly locales: LocaleCatalogClient;
  /** Every request as "METHOD /path", and its body where it has one. */
  readonly requests: unknown[][] = [];
  /** The replies by request; a number refuses with that status. */
  readonly answers: Record<string, () => unknown> = {
    'GET /ai-workspace/projects': () => ({ projects: [] }),
    'POST /ai-workspace/projects': () => ({ id: 7, name: '', createdAt: '', updatedAt: '' }),
  };

  protected async exchange({ method, path, body }: TransportRequest): Promise<TransportReply> {
    const request = `${method} ${path}`;
    this.requests.push(body === undefined ? [request] : [request, body]);
    const answer = await this.answers[request]?.();
    const status = typeof answer === 'number' ? answer : 200;
    return { status, statusText: '', bodyText: JSON.stringify(answer ?? {}) };
  }
}

/** Local projects of a signed-in account ("ann"), with a server behind them. */
export async function startLinkedApp() {
  const disk = new TestDisk();
  disk.picked = '/games';
  await disk.selectDirectory();
  const server = new FakeServer();
  let current = { accountId: 'ann' as string | null, sessionEpoch: 1 };
  const session = () => current;
  const onProjectsChanged = vi.fn();
  const keepHistory = vi.fn(async () => {});

  const build = () => {
    const stored = createLocalRepositories(disk);
    const guarded = createRemoteAccessGuard({ ...stored, api: server, session, onProjectsChanged });
    const sync = new ProjectSyncService({
      ...guarded,
      folders: stored.folders,
      storedWorkChannels: stored.workChannels,
      api: server,
      session,
      onProjectsChanged,
      keepHistory,
    });
    return { stored, ...guarded, sync };
  };

  return {
    disk,
    server,
    session,
    onProjectsChanged,
    keepHistory,
    ...build(),
    restart: build,
    signIn(accountId: string | null) {
      current = { accountId, sessionEpoch: current.sessionEpoch + 1 };
    },
    /** Past the guard, as an earlier session may have left it. */
    async addStored(name: string, changes: Partial<Project> = {}): Promise<Project> {
      const project = createProject({ name, storageMode: 'local', quorvelRootPath: `/games/${name}` });
      return this.stored.projects.save({ ...project, ...changes });
    },
    async addStoredChannel({ id }: Project, changes: Partial<WorkChannel> = {}): Promise<WorkChannel> {
      const channel = createWorkChannelRecord({
        projectId: id,
        folderId: null,
        name: 'Themes',
        category: 'sound',
        pluginType: 'sound.bgm',
        inputMode: 'prompt_only',
      });
      return this.stored.workChannels.save({ ...channel, ...changes });
    },
  };
}
