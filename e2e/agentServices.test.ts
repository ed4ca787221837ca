import { AsyncLocalStorage } from 'node:async_hooks';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fetch as send } from 'undici';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { ApiProxyManager } from '../host/api/apiProxy';
import { SseStreamManager } from '../host/api/progressStream';
import { TestPage } from '../host/api/testing/testPage';
import { UnifiedAgentSseManager } from '../host/api/unifiedAgentStream';
import { FsScopeRegistry } from '../host/fs/fsScopeRegistry';
import { ScopedFsManager } from '../host/fs/scopedFs';
import type { SessionFetchOptions } from '../host/shell/shell';
import type { SourceResolver } from '../renderer/agents/codeAgent/codeQueries';
import type {
  AgentOutcome,
  EarlierTurn,
  TurnListener,
  TurnTaker,
  UnifiedAgent,
} from '../renderer/agents/codeAgent/unifiedAgent';
import type { ComposerMessage } from '../renderer/agents/composer/buildComposerMessage';
import { pendingCurationOf } from '../renderer/agents/planning/pendingCuration';
import type { PlanDocumentStreamEvent, PlanningAgent, PlanPrompt } from '../renderer/agents/planning/planningAgent';
import type { ChatSessionStore } from '../renderer/agents/sessions/chatSession';
import type { ScopedFileSystem } from '../renderer/core/ports/scopedFileSystem';
import { createProject, type Project } from '../renderer/projects/model/project';
import type { ProjectRepository } from '../renderer/projects/model/repositories';
import { removeFolder } from '../scripts/removeFolder.mjs';
import { CodeFolder } from '../service/agents/testing/codeFolder';
import { type RunningService, startService } from '../service/createService';
import { DEMO_EMAIL, DEMO_PASSWORD, SECOND_EMAIL } from '../service/seed';

// The services of agent conversations as the application builds them, over the host's own requests, streams and files,
// and the stand-in service behind them. Only the window is missing.

interface Services {
  auth: {
    getSession(): Promise<unknown>;
    signInWithEmail(email: string, password: string): Promise<unknown>;
    signOut(): Promise<void>;
  };
  projects: ProjectRepository;
  scopedFs: ScopedFileSystem;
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
    const shell = { locale: () => 'en-US', pickFolder: async () => null, revealItem: async () => {} };
    const session = {
      fetch: (url: string, options: SessionFetchOptions) => this.fetch(url, options),
      cookies: async () =>
        [...this.cookies.keys()].map((name) => ({ name, domain: '127.0.0.1', path: '/', secure: false })),
      removeCookie: async (_url: string, name: string) => void this.cookies.delete(name),
    };
    const proxy = new ApiProxyManager({
      session,
      assertUploadPath: scope.assertUploadPath,
      packaged: true,
      log: () => {},
    });
    proxy.initialize(this.service.url);
    const { streamSource } = proxy;
    const streams = [new SseStreamManager(streamSource), new UnifiedAgentSseManager(streamSource)] as const;
    const ops: Record<string, Record<string, (args: object, page: TestPage) => unknown>> = {
      'quorvel:fs': { ...new ScopedFsManager({ scope, shell }).ops },
      'quorvel:api': { ...streams[0].ops, ...streams[1].ops, ...proxy.ops },
    };

    let isRunning = true;
    const listeners = new Map<string, ((payload: unknown) => void)[]>();
    const window = new EventTarget();
    const page = new TestPage();
    page.send = (channel, payload) => {
      if (!isRunning) return;
      for (const listener of listeners.get(channel) ?? []) windows.run(window, () => listener(payload));
    };
    this.window = Object.assign(window, {
      quorvelDesktop: {
        isDesktopShell: true,
        registerUpload: async () => null,
        on: (channel: string, listener: (payload: unknown) => void) =>
          listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
        invoke: async (channel: string, { op, args = {} }: { op: string; args?: object }) => {
          // A killed application does nothing any more.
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
    const { createAppServices } = await this.load('../renderer/boot/createAppServices');
    this.services = this.inPage(() =>
      createAppServices({
        runtime: 'desktop',
        apiMode: 'http',
        apiBaseUrl: `${this.service.url}/external-api`,
        quorvelWebUrl: this.service.url,
      }),
    );
    await this.inPage(() => this.services.auth.getSession());
  }

  /** A module of the running page. */
  load(path: string) {
    return this.inPage(() => import(path));
  }

  signIn(email = DEMO_EMAIL): Promise<unknown> {
    return this.inPage(() => this.services.auth.signInWithEmail(email, DEMO_PASSWORD));
  }

  private async fetch(url: string, { headers, withoutCookie, ...options }: SessionFetchOptions) {
    const sent = [...this.cookies].filter(([name]) => name !== withoutCookie);
    const cookie = sent.map((pair) => pair.join('=')).join('; ');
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

/** Somebody signs in on a new computer, and has a project there. */
async function begin(at: RunningService): Promise<void> {
  computer = new Computer(at);
  await computer.start();
  await computer.signIn();
  const quorvelRootPath = join(computer.folder, 'games/Harbour');
  mkdirSync(quorvelRootPath, { recursive: true });
  project = await computer.inPage(() =>
    computer.services.projects.save(createProject({ name: 'Harbour', storageMode: 'local', quorvelRootPath })),
  );
}
async function end(): Promise<void> {
  computer.kill();
  await removeFolder(computer.folder);
}
beforeEach(async () => {
  await service.control.reset();
  await begin(service);
});
afterEach(end);

/** A conversation about the harbour game, as its screen leads it. */
const planning = {
  get context() {
    return { projectId: project.id, pluginType: 'planning.game_planning' };
  },
  say(text: string, more: Partial<PlanPrompt> = {}) {
    const { planningAgent } = computer.services;
    const state = planningAgent.createInitialState();
    return computer.inPage(() =>
      planningAgent.processTurn({ channelName: 'Harbour', context: this.context, state, text, ...more }),
    );
  },
};
const bodyOf = (request?: { body: string | null }) => JSON.parse(request?.body ?? 'null');

describe('planning', () => {
  it('ends a turn at once whose answer was faster than its reply, and tells every word once', async () => {
    await service.control.planTurn({ agent: 'plan', messageId: 40, eventsFirst: true, says: { text: 'Ships, then.' } });
    const heard: string[] = [];
    const onAccepted = vi.fn();
    const { messages, workChannelMessageId } = await planning.say('A harbour game', {
      onText: (text) => heard.push(text),
      onAccepted,
    });
    expect(messages).toMatchObject([{ kind: 'text', text: 'Ships, then.', workChannelMessageId: 40 }]);
    expect(heard).toEqual(['Ships,', ' then.']);
    expect([workChannelMessageId, ...onAccepted.mock.calls]).toEqual([40, [40]]);

    // The next turn goes on in the same conversation.
    await planning.say('And lighthouses');
    const [first, second] = (await service.control.requests('POST /agent/plan')).map(bodyOf);
    expect(first.workChannelId).toBeUndefined();
    expect(second.workChannelId).toBeGreaterThan(0);
  });

  it('can be answered after a restart', async () => {
    await service.control.planTurn({
      agent: 'plan',
      workChannelId: 5,
      messageId: 40,
      events: [
        {
          data: {
            type: 'curation_request',
            interaction_id: 'int_7',
            questions: [
              { question_id: 'q1', question: 'How big?', options: [{ id: 'small', label: 'Small' }] },
              { question_id: 'q2', question: 'What else?', options: [], custom_input: { id: 'own', label: 'Other' } },
            ],
          },
        },
      ],
    });
    const { messages } = await planning.say('A harbour game');
    const sessions = [{ id: 's', title: 'Harbour', createdAt: '', messages }];
    await computer.inPage(() =>
      computer.services.chatSessions.save(planning.context, { activeSessionId: 's', sessions }),
    );

    computer.kill();
    await computer.start();
    const stored = await computer.inPage(() => computer.services.chatSessions.load(planning.context));
    const card = stored?.sessions[0]?.messages[0];
    if (card?.role !== 'assistant' || card.kind !== 'curation') throw new Error('The questions are gone.');
    expect(card.park.prompts.map(({ required, allowFreeText }) => [required, allowFreeText])).toEqual([
      [true, false],
      [true, true],
    ]);
    await service.control.planTurn({ agent: 'plan', says: { text: 'Small it is.' } });
    const { planningAgent } = computer.services;
    const answered = await computer.inPage(() =>
      planningAgent.continueCuration({
        channelName: 'Harbour',
        context: planning.context,
        state: { ...planningAgent.createInitialState(), pendingCuration: pendingCurationOf(card) },
        answers: [
          { questionId: 'q1', selectedOptionIds: ['small'] },
          { questionId: 'q2', selectedOptionIds: [], freeText: ' gulls ', customInputId: 'own' },
        ],
      }),
    );
    expect(answered.messages).toMatchObject([{ text: 'Small it is.' }]);
    expect(bodyOf((await service.control.requests('POST /agent/plan'))[1])).toMatchObject({
      action: 'continue',
      workChannelId: 5,
      workChannelMessageId: 40,
      interactionId: 'int_7',
      input: {
        type: 'curation_answers',
        answers: [
          { questionId: 'q1', selectedOptionIds: ['small'] },
          { questionId: 'q2', customInputId: 'own', text: 'gulls' },
        ],
      },
    });
  });

  it('brings each version of a document into the project once', async () => {
    const documents = [{ documentId: 57, name: 'GDD.md', version: 2, markdown: '# Harbour\n\nShips come and go.' }];
    await service.control.planTurn({ agent: 'plan', says: { text: 'Here it is.', documents } });
    const written: PlanDocumentStreamEvent[] = [];
    await planning.say('A harbour game', { onDocument: (event) => written.push(event) });
    expect(written[0]).toEqual({ type: 'started', id: '57', name: 'GDD.md', version: 2, isNewDocument: false });
    expect(written.map((event) => (event.type === 'markdown_delta' ? event.markdown : '')).join('')).toBe(
      documents[0]?.markdown,
    );

    const { planningAgent, scopedFs } = computer.services;
    const { autosavePlanningDocuments } = await computer.load('../renderer/agents/documents/planningDocuments');
    for (const _ of [1, 2]) {
      const listed = await computer.inPage(() => planningAgent.listDocuments(planning.context));
      expect(listed).toMatchObject([{ id: '57', version: 2, markdown: documents[0]?.markdown }]);
      await computer.inPage(() => autosavePlanningDocuments(scopedFs, project, listed));
    }
    expect(readdirSync(join(project.quorvelRootPath!, 'game-design'))).toEqual(['GDD__3537_v2.md']);
  });

  it('finds the end of a turn that the stream was silent for', async () => {
    await service.control.planTurn({ agent: 'plan', holdAfter: 1, says: { text: 'All ships are in.' } });
    const heard = vi.fn();
    const turn = planning.say('A harbour game', { onText: heard });
    await vi.waitFor(() => expect(heard).toHaveBeenCalled());
    await service.control.dropStreams({ broken: true });
    await service.control.release();
    expect((await turn).messages).toMatchObject([{ text: 'All ships are in.' }]);
  });

  it('has the prompt and its answer once when the application was killed in between', async () => {
    await service.control.planTurn({ agent: 'plan', holdAfter: 1, says: { text: 'All ships are in.' } });
    const onAccepted = vi.fn();
    void planning.say('A harbour game', { onAccepted });
    await vi.waitFor(() => expect(onAccepted).toHaveBeenCalled());
    await vi.waitFor(async () => {
      const bound = await computer.inPage(() => computer.services.projects.getById(project.id));
      expect(bound?.pluginBindings).not.toEqual({});
    });
    computer.kill();
    await service.control.release();
    await computer.start();
    const { planningAgent } = computer.services;
    const { items } = await computer.inPage(() => planningAgent.listMessages(planning.context));
    expect(items.map(({ role, text }) => `${role}: ${text}`)).toEqual([
      'assistant: All ships are in.',
      'user: A harbour game',
    ]);
    const conversations = await computer.inPage(() => planningAgent.listConversations?.(planning.context));
    expect(conversations).toMatchObject([{ messageCount: 2, preview: 'All ships are in.' }]);
  });
});

/** Hears of a turn of the code agent. */
function listen(more: Partial<TurnListener> = {}) {
  const onProgress = vi.fn<TurnListener['onProgress']>();
  let onOutcome: TurnListener['onOutcome'] = async () => {};
  const outcome = new Promise<AgentOutcome>((resolve) => {
    onOutcome = async (told) => resolve(told);
  });
  return { listener: { sourceResolver, onProgress, onOutcome, ...more }, onProgress, outcome };
}

/** A code chat about the harbour's scripts. */
const coding = {
  editor: () => ({ localProjectId: project.id, pluginType: 'code.godot' }),
  enter: (resume: (turn: EarlierTurn) => TurnTaker | null = () => null) =>
    computer.inPage(() =>
      computer.services.unifiedCodeAgent.enterEditor(coding.editor(), { resume, onKnown: () => {} }),
    ),
  leave: () => computer.inPage(() => computer.services.unifiedCodeAgent.leaveEditor()),
  say(text: string, { content = [], ...input }: Partial<ComposerMessage> = {}, sessionId = 's', more = {}) {
    const { contextManifest, context, mode, model, reasoningEffort } = new CodeFolder(files).startRequest(text);
    const told = listen(more);
    computer.inPage(() =>
      computer.services.unifiedCodeAgent.runTurn(
        {
          ...this.editor(),
          contextManifest,
          context,
          model,
          reasoningEffort,
          mode: mode === 'ask' ? 'ask' : 'agent',
          sessionId,
          messageId: 'm1',
          input: {
            displayText: text,
            pendingFiles: [],
            references: [],
            content: [{ type: 'text', text }, ...content],
            ...input,
          },
        },
        told.listener,
      ),
    );
    return told;
  },
  /** The project knows where the stream tells the turn. */
  whenUnderWay: () =>
    vi.waitFor(() => expect(coding.journal()).toMatchObject({ phase: 'running', taskId: expect.any(String) })),
  journal(): Record<string, unknown> | null {
    const path = join(project.quorvelRootPath!, '.quorvel/plugins/code.godot/agent-task.json');
    return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null;
  },
};
const files = { 'scripts/airship.gd': 'extends Node2D\n\nfunc dock(pier):\n\tposition = pier.position\n' };
const sourceResolver: SourceResolver = {
  resolveCodeQueries: (queries, deliver) =>
    Promise.all(
      queries.map(async ({ queryId, path }) => {
        const content = files[path as keyof typeof files];
        if (!content || !deliver) return { queryId, matches: [], totalMatches: 0 };
        const { attachmentId } = await deliver(new File([content], 'airship.gd'), { queryId, path });
        const match = { type: 'file' as const, path, sizeBytes: content.length, attachmentId };
        return { queryId, matches: [match], totalMatches: 1 };
      }),
    ),
  resolveHistoryQueries: async () => [],
};

describe('the code agent', () => {
  it('gets the files that it asks for, and answers with a patch that fits them', async () => {
    await coding.enter();
    const outcome = await coding.say('Add comments to airship.gd').outcome;
    if (outcome.status !== 'completed') throw new Error(JSON.stringify(outcome));
    expect(outcome.answer.patch?.changes).toMatchObject([
      { path: 'scripts/airship.gd', operation: 'update', reason: '' },
    ]);
    expect(outcome.settlement?.openaiResponseId).toBe(outcome.answer.responseId);
    await vi.waitFor(() => expect(coding.journal()).toBeNull());
  });

  it('gets each file of a message once, and the pictures last', async () => {
    const reference = (path: string, content: string) => ({ path, startLine: 1, endLine: 1, label: path, content });
    const [ship, pier] = [reference('ship.gd', 'ship'), reference('pier.gd', 'pier')];
    await coding.enter();
    const { outcome } = coding.say('Look', {
      content: [ship, ship, pier].map((item) => ({ type: 'code_reference', ...item })),
      references: [ship, pier].map(({ content: _, ...item }) => ({ ...item, fullFile: true })),
      pendingFiles: [new File(['art'], 'harbour.png', { type: 'image/png' })],
    });
    await outcome;
    const uploads = await service.control.requests('POST /agent/files');
    expect(uploads.map(({ parts }) => parts?.find(({ name }) => name === 'file')?.filename).sort()).toEqual([
      'harbour.png',
      'pier.gd',
      'ship.gd',
    ]);
    const [, ...sent] = bodyOf((await service.control.requests('POST /agent'))[0]).userInput.content;
    expect(sent.map(({ label }: { label: string }) => label)).toEqual(['ship.gd', 'ship.gd', 'pier.gd', 'harbour.png']);
    expect(sent[0].attachmentId).toBe(sent[1].attachmentId);
    expect(new Set(sent.map(({ attachmentId }: { attachmentId: string }) => attachmentId)).size).toBe(3);
  });

  const answer = {
    type: 'delta',
    data: {
      delta_type: 'response_item',
      item: { responseType: 'answer', responseId: 'r1', answerKind: 'text', data: { displayText: '', summary: '' } },
    },
  };

  it('resumes after the last event that was applied, and hears none twice', async () => {
    await coding.enter();
    await service.control.planTurn({
      agent: 'code',
      twice: true,
      holdAfter: 2,
      events: [
        { id: '1700-2', type: 'started' },
        { id: '1700-3', type: 'delta', data: { text: 'Ships ' } },
        { id: '1700-4', type: 'delta', data: { text: 'come in.' } },
        { id: '1700-5', ...answer },
        { id: '1700-6', type: 'completed' },
      ],
    });
    const { onProgress, outcome } = coding.say('Hello');
    await vi.waitFor(() => expect(onProgress).toHaveBeenCalled());
    await service.control.dropStreams({ stream: 'agent', broken: true });
    await service.control.release();
    expect(await outcome).toMatchObject({ status: 'completed', text: 'Ships come in.' });
    expect((await service.control.waitForStream('agent')).lastEventId).toBe('1700-3');
  });

  it('says so when the service no longer knows what has happened', async () => {
    await coding.enter();
    await service.control.planTurn({ agent: 'code', holdAfter: 2 });
    const { onProgress, outcome } = coding.say('Say something about nothing');
    await vi.waitFor(() => expect(onProgress).toHaveBeenCalled());
    await service.control.dropStreams({ forget: true });
    expect(await outcome).toEqual({
      status: 'error',
      text: 'The Agent event history could not be resumed. Please send the request again.',
      code: 'EVENT_REPLAY_RESET',
    });
    await vi.waitFor(() => expect(coding.journal()).toMatchObject({ failureCode: 'EVENT_REPLAY_RESET' }));

    // The next turn isn't held up by what was lost.
    await coding.leave();
    await coding.enter();
    expect(await coding.say('Say something about nothing').outcome).toMatchObject({ status: 'completed' });
  });

  it('finishes the turns of two conversations that the application was killed in before it heard of either', async () => {
    await service.control.answer({ path: '/agent/events', times: 'always', hold: true });
    await coding.enter();
    for (const sessionId of ['s', 't']) coding.say('Add comments to airship.gd', {}, sessionId);
    await vi.waitFor(() => expect(coding.journal()).toMatchObject({ taskId: expect.any(String), others: [{}] }));
    await service.control.waitForRequests('POST /agent', 2);
    computer.kill();
    await service.control.clearAnswers();
    await computer.start();
    const turns = { s: listen(), t: listen() };
    await coding.enter(({ sessionId }) => turns[sessionId as 's' | 't']);
    for (const { outcome } of Object.values(turns)) {
      expect(await outcome).toMatchObject({ status: 'completed', answer: { answerKind: 'patch' } });
    }
    await vi.waitFor(() => expect(coding.journal()).toBeNull());
  });

  it('finishes the very first turn of an account, with a service that resumes only after events that it has told', async () => {
    await end();
    const awkward = await startService({ manner: 'difficult' });
    onTestFinished(() => awkward.close());
    await begin(awkward);
    // Else the turn could be over before the application is killed.
    await awkward.control.answer({ method: 'POST', path: '/agent', hold: true });
    await coding.enter();
    coding.say('Say something about nothing');
    await awkward.control.waitForRequests('POST /agent');
    computer.kill();
    await awkward.control.release();
    await computer.start();
    const told = listen();
    await coding.enter(() => told);
    expect(await told.outcome).toMatchObject({ status: 'completed' });
  });

  it('tells an outcome again that was not kept before the application ended', async () => {
    await coding.enter();
    const onOutcome = vi.fn(() => new Promise<never>(() => {}));
    coding.say('Say something about nothing', {}, 's', { onOutcome });
    await vi.waitFor(() => expect(onOutcome).toHaveBeenCalled());
    computer.kill();
    await computer.start();
    const told = listen();
    await coding.enter(() => told);
    expect(await told.outcome).toMatchObject({ status: 'completed' });
  });

  it('leaves a turn to its account, which finds it again', async () => {
    await coding.enter();
    await service.control.planTurn({ agent: 'code', holdAfter: 2 });
    const { onProgress } = coding.say('Say something about nothing');
    await vi.waitFor(() => expect(onProgress).toHaveBeenCalled());
    await computer.inPage(() => computer.services.auth.signOut());
    await coding.leave();
    await computer.signIn(SECOND_EMAIL);
    const resume = vi.fn(() => null);
    await coding.enter(resume);
    expect(resume).not.toHaveBeenCalled();
    await service.control.release();
    await coding.leave();

    await computer.inPage(() => computer.services.auth.signOut());
    await computer.signIn();
    const told = listen();
    await coding.enter(() => told);
    expect(await told.outcome).toMatchObject({ status: 'completed' });
  });
});
