import { vi } from 'vitest';
import type { ApiMultipartForm } from '../../core/api/apiClient';
import { TransportClient, type TransportReply, type TransportRequest } from '../../core/api/transportClient';
import type { PluginStream } from '../../core/pluginStreamClient';
import type { PluginStreamEvent } from '../../core/pluginStreamEvent';
import { FaultyFileSystem } from '../../core/testing/faultyFileSystem';
import type { GenerationContext } from '../../projects/model/generationContext';
import { createProject, type Project } from '../../projects/model/project';
import { ProjectRemoteAccessError } from '../../projects/model/remoteAccess';
import { FileJobQueue } from '../../projects/results/fileJobQueue';
import { MediaHistoryArchive } from '../../projects/results/mediaHistoryArchive';
import type { LocaleCatalogClient } from '../../text';
import type { GenerationPorts } from '../generation/generationJobs';

interface SentRequest {
  path: string;
  body?: unknown;
  form?: ApiMultipartForm;
}

type Answer = (request: SentRequest) => unknown;

/** The service, as far as a test answers for it. A number refuses with that status. */
export class ScriptedServer extends TransportClient {
  declare protected readonly locales: LocaleCatalogClient;
  readonly requests: (SentRequest & { method: string })[] = [];
  private readonly answers: { method: string; path: string; answer: Answer }[] = [];

  /** For all requests to the path, whatever their query; the last one that was given counts. */
  on(method: string, path: string, answer: Answer): this {
    this.answers.unshift({ method, path, answer });
    return this;
  }

  /** The requests to a path without its query. */
  to(path: string) {
    return this.requests.filter((request) => request.path.split('?')[0] === path);
  }

  protected async exchange({ method, path, body, form }: TransportRequest): Promise<TransportReply> {
    const request = { method, path, ...(body !== undefined && { body }), ...(form && { form }) };
    this.requests.push(request);
    const known = this.answers.find((given) => given.method === method && given.path === path.split('?')[0]);
    const answer = known ? await known.answer(request) : 404;
    const isRefused = typeof answer === 'number';
    return {
      status: isRefused ? answer : 200,
      statusText: isRefused ? `Refused ${answer}` : 'OK',
      bodyText: JSON.stringify(isRefused ? null : answer),
    };
  }
}

export class ScriptedStream implements PluginStream {
  private readonly listeners = new Set<(event: PluginStreamEvent) => void>();
  private readonly connectionListeners = new Set<() => void>();
  readonly ensureStarted = vi.fn(async () => {});
  readonly stop = async () => {};

  subscribe(listener: (event: PluginStreamEvent) => void) {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  subscribeConnection(listener: () => void) {
    this.connectionListeners.add(listener);
    return () => void this.connectionListeners.delete(listener);
  }

  /** An event of channel 5, unless it says otherwise. */
  emit(status: string, messageId?: number | null, data?: unknown, channel = 5): void {
    const event = { status, work_channel_id: channel, work_channel_message_id: messageId, data };
    for (const listener of [...this.listeners]) listener(event);
  }

  /** The stream opens again; what was sent meanwhile is lost. */
  reopen(): void {
    for (const listener of [...this.connectionListeners]) listener();
  }

  get listenerCount(): number {
    return this.listeners.size + this.connectionListeners.size;
  }
}

/** One project of a signed-in account, with a service and a disk that a test steers. */
export async function startGenerationApp() {
  const disk = new FaultyFileSystem();
  const server = new ScriptedServer();
  const stream = new ScriptedStream();
  const current = { accountId: 'ann' as string | null, sessionEpoch: 1 };
  let project: Project = {
    ...createProject({ name: 'Moon', storageMode: 'local', quorvelRootPath: '/games/Moon' }),
    remoteProjectId: 7,
  };
  const isOwner = () => current.accountId === 'ann';
  const visible = (): Project => (isOwner() ? project : { ...project, remoteConnectionAccess: 'other-account' });
  const projects: GenerationPorts['projects'] = {
    getById: async () => visible(),
    save: async (saved) => {
      project = saved;
      return saved;
    },
  };
  const openHistory = () => new MediaHistoryArchive({ fs: disk, projects });
  // As the store of the projects leaves it.
  await disk.writeTextFile('/games/Moon/.quorvel/project.json', '{}');
  const ports: GenerationPorts = {
    api: server,
    stream,
    projects,
    queue: new FileJobQueue(disk),
    projectSync: {
      async ensureProjectLinked() {
        if (!isOwner()) throw new ProjectRemoteAccessError();
        return project.remoteProjectId ?? null;
      },
      linkAnew: async () => null,
    },
    mediaHistory: openHistory(),
    session: () => ({ ...current }),
    onQueueChanged: vi.fn(),
    onProjectsChanged: vi.fn(),
  };

  return {
    disk,
    server,
    stream,
    ports,
    get project() {
      return project;
    },
    contextOf: (pluginType: string): GenerationContext => ({
      projectId: project.id,
      pluginType,
      category: pluginType.split('.')[0] as GenerationContext['category'],
      pluginName: 'Maker',
    }),
    /** The newest first. */
    jobs: () => ports.queue.listByProject(project.id),
    signIn(accountId: string | null) {
      current.accountId = accountId;
      current.sessionEpoch += 1;
    },
    /** The application has ended, however it did, and begins again on the same disk. */
    restart() {
      disk.restart();
      ports.queue = new FileJobQueue(disk);
      ports.mediaHistory = openHistory();
    },
    /** What was saved where people find it. */
    results: () => Object.keys(disk.texts()).filter((path) => /^\/games\/Moon\/[^.]/.test(path)),
  };
}
