import { AsyncLocalStorage } from 'node:async_hooks';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fetch as send } from 'undici';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { ApiProxyManager } from '../host/api/apiProxy';
import { SseStreamManager } from '../host/api/progressStream';
import { TestPage } from '../host/api/testing/testPage';
import { UnifiedAgentSseManager } from '../host/api/unifiedAgentStream';
import { FsScopeRegistry } from '../host/fs/fsScopeRegistry';
import { ScopedFsManager } from '../host/fs/scopedFs';
import type { SessionFetchOptions } from '../host/shell/shell';
import type { UnifiedAgent } from '../renderer/agents/codeAgent/unifiedAgent';
import type { PlanningAgent } from '../renderer/agents/planning/planningAgent';
import type { ChatSessionStore } from '../renderer/agents/sessions/chatSession';
import { createProject, type Project } from '../renderer/projects/model/project';
import type { ProjectRepository } from '../renderer/projects/model/repositories';
import { type RunningService, startService } from '../service/createService';
import { DEMO_EMAIL, DEMO_PASSWORD } from '../service/seed';

// The services of agent conversations as the application builds them, over the host's own requests, streams and files,
// and the stand-in service behind them. Only the window is missing.

interface Services {
  auth: {
    getSession(): Promise<unknown>;
    signInWithEmail(email: string, password: string): Promise<unknown>;
    signOut(): Promise<void>;
  };
  projects: ProjectRepository;
  chatSessions: ChatSessionStore;
  planningAgent: PlanningAgent;
  unifiedCodeAgent: UnifiedAgent;
}

/** What stands in for the window, for everything that one start of the application runs. */
const windows = new AsyncLocalStorage<EventTarget>();
Object.defineProperty(globalThis, 'window', { get: () => windows.getStore(), configurable: true });

/** A computer with the application on it. Its files and its cookies outlive both. */
class Computer {
  readonly folder = mkdtempSync(join(tmpdir(), 'quorvel-agents-'));
  services!: Services;
  private readonly cookies = new Map<string, string>();
  private window = new EventTarget();
  /** As a power cut would. */
  kill = () => {};

  constructor(private readonly service: RunningService) {}

  /** Runs something as the page does. */
  inPage<T>(run: () => T): T {
    return windows.run(this.window, run);
  }

  async start(): Promise<void> {
    const scope = new FsScopeRegistry({ userDataDir: this.folder, profileDir: join(this.folder, 'profile') });
    const shell = { locale: 'en-US', pickFolder: async () => null, revealItem: async () => {} };
    const session = {
      fetch: (url: string, options: SessionFetchOptions) => this.fetch(url, options),
      cookies: async () => [...this.cookies.keys()].map((name) => ({ name, domain: '127.0.0.1', path: '/', secure: false })),
      removeCookie: async (_url: string, name: string) => void this.cookies.delete(name),
    };
    const proxy = new ApiProxyManager({ session, assertUploadPath: scope.assertUploadPath, packaged: true, log: () => {} });
    proxy.initialize(this.service.url);
    const source = { session, getBaseUrl: () => proxy.getBaseUrl() };
    const streams = [new SseStreamManager(source), new UnifiedAgentSseManager(source)] as const;
    const ops: Record<string, Record<string, (args: object, page: TestPage) => unknown>> = {
      'quorvel:fs': { ...new ScopedFsManager({ scope, shell }).ops },
      'quorvel:api': { ...streams[0].ops, ...streams[1].ops, ...proxy.ops },
    };

    let isRunning = true;
    const listeners = new Map<string, ((payload: unknown) => void)[]>();
    const window = new EventTarget();
    const page = new TestPage();
    page.send = (channel, payload) => {
      if (isRunning) windows.run(window, () => listeners.get(channel)?.forEach((listener) => listener(payload)));
    };
    this.window = Object.assign(window, {
      quorvelDesktop: {
        isDesktopShell: true,
        registerUpload: async () => null,
        on: (channel: string, listener: (payload: unknown) => void) =>
          listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
        invoke: async (channel: string, { op, args = {} }: { op: string; args?: object }) => {
          // Whoever was killed does nothing any more.
          if (!isRunning) return new Promise(() => {});
          if (op === 'clearSession') for (const stream of streams) stream.stopAll();
          const answer = await ops[channel]?.[op]?.(args, page);
          return isRunning ? answer : new Promise(() => {});
        },
      },
    });
    this.kill = () => {
      isRunning = false;
      page.destroy();
    };

    // A new page knows nothing of the one before.
    vi.resetModules();
    const page_ = '../renderer/boot/createAppServices';
    this.services = await this.inPage(async () => {
      const { createAppServices } = await import(page_);
      return createAppServices({
        runtime: 'desktop',
        apiMode: 'http',
        apiBaseUrl: `${this.service.url}/external-api`,
        quorvelWebUrl: this.service.url,
      });
    });
    await this.inPage(() => this.services.auth.getSession());
  }

  signIn(email = DEMO_EMAIL): Promise<unknown> {
    return this.inPage(() => this.services.auth.signInWithEmail(email, DEMO_PASSWORD));
  }

  private async fetch(url: string, { headers, ...options }: SessionFetchOptions) {
    const cookie = [...this.cookies].map((pair) => pair.join('=')).join('; ');
    const reply = await send(url, { ...options, headers: [...headers, ['cookie', cookie]] });
    for (const set of reply.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(set) ?? [];
      if (value) this.cookies.set(name, value);
      else this.cookies.delete(name);
    }
    return reply;
  }
}

let service: RunningService;
let computer: Computer;
let project: Project;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());

beforeEach(async () => {
  await service.control.reset();
  computer = new Computer(service);
  await computer.start();
  await computer.signIn();
  const quorvelRootPath = join(computer.folder, 'games/Harbour');
  mkdirSync(quorvelRootPath, { recursive: true });
  project = await computer.inPage(() =>
    computer.services.projects.save(createProject({ name: 'Harbour', storageMode: 'local', quorvelRootPath })),
  );
});
afterEach(() => {
  computer.kill();
  rmSync(computer.folder, { recursive: true });
});

it('plans', async () => {
  await service.control.planTurn({ agent: 'plan', eventsFirst: true, says: { text: 'Hello there.' } });
  const { planningAgent } = computer.services;
  const context = { projectId: project.id, pluginType: 'planning.game_planning' };
  const heard: string[] = [];
  const result = await computer.inPage(() =>
    planningAgent.processTurn({
      channelName: 'x',
      context,
      state: planningAgent.createInitialState(),
      text: 'A harbour game',
      onText: (text) => heard.push(text),
    }),
  );
  expect(result).toEqual({});
  expect(heard).toEqual([]);
});
