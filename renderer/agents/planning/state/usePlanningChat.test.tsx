import { act, renderHook, waitFor } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { type AppServices, ServicesProvider } from '../../../core/services';
import { SessionStore } from '../../../core/sessionStore';
import { FaultyFileSystem } from '../../../core/testing/faultyFileSystem';
import { gate } from '../../../core/testing/gate';
import { GenerationUnanswered } from '../../../plugins/generation/generationErrors';
import { createProject } from '../../../projects/model/project';
import { MemoryChatSessionStore } from '../../../withoutHost/memoryChatSessionStore';
import type { ComposerMessage } from '../../composer/buildComposerMessage';
import { keepDraft, keptDraft, sendDraft } from '../../composer/keptDrafts';
import { MockPlanningAgent } from '../../offline/mockPlanningAgent';
import type { ChatMessage, CurationMessage } from '../../sessions/chatMessage';
import { type ChatSessionStore, chatScopeKey } from '../../sessions/chatSession';
import {
  type PlanCurationReply,
  type PlanDocumentStreamEvent,
  type PlanningDocument,
  type PlanPrompt,
  type PlanTurn,
  PlanTurnFailed,
  type PlanTurnResult,
  type SaidBefore,
} from '../planningAgent';
import { resumePlanningTurns } from '../resumePlanningTurns';
import { PlanTurnJournal } from './planTurnJournal';
import { usePlanningChat } from './usePlanningChat';

const project = createProject({ name: 'Sky', storageMode: 'local', quorvelRootPath: '/p/Sky' });
const context = { projectId: project.id, pluginType: 'planning.game_planning' };
const said = (id: string, text: string, turn?: number): ChatMessage => ({
  id,
  role: 'assistant',
  kind: 'text',
  text,
  ...(turn !== undefined && { workChannelMessageId: turn }),
});

/** The service's agent: a test decides what comes of each turn. */
class ScriptedAgent extends MockPlanningAgent {
  turns: { given: PlanPrompt | PlanCurationReply; end: ReturnType<typeof gate<PlanTurnResult>> }[] = [];
  refusal: Error | null = null;
  history: ChatMessage[] = [];
  documents: PlanningDocument[] = [];
  listConversations = async () => [];
  followed: (number | undefined)[] = [];
  followTurn = async (given: PlanTurn, { workChannelMessageId }: SaidBefore) => {
    this.followed.push(workChannelMessageId);
    return workChannelMessageId === undefined ? null : this.begin(given as PlanPrompt);
  };
  override processTurn = (given: Partial<PlanPrompt>) => this.begin(given as PlanPrompt);
  override continueCuration = (given: PlanCurationReply) => this.begin(given);
  override listMessages = async () => ({ items: this.history.toReversed(), nextCursor: null, hasNext: false });
  override listDocuments = async () => this.documents;

  private async begin(given: PlanPrompt | PlanCurationReply): Promise<PlanTurnResult> {
    const end = gate<PlanTurnResult>();
    this.turns.push({ given, end });
    if (this.refusal) throw this.refusal;
    given.onAccepted?.(40 + this.turns.length);
    return end.passed;
  }

  get last() {
    return this.turns.at(-1)!;
  }
}

let agent: ScriptedAgent;
let services: AppServices;
let disk: FaultyFileSystem;
beforeEach(() => {
  vi.stubGlobal('quorvelDesktop', { isDesktopShell: true });
  agent = new ScriptedAgent();
  disk = new FaultyFileSystem();
  void disk.writeTextFile('/p/Sky/.quorvel/project.json', '{}');
  services = start();
  void sendDraft(conversation, null);
  return () => vi.unstubAllGlobals();
});

/** As after a start of the application: nothing is left but the disk. */
function start(chatSessions: ChatSessionStore = new MemoryChatSessionStore()): AppServices {
  SessionStore.getState().setAccount(null);
  SessionStore.getState().setAccount('ann');
  const projects = { getById: async () => project };
  const planTurnJournal = new PlanTurnJournal(disk);
  return { planningAgent: agent, planTurnJournal, chatSessions, scopedFs: disk, projects } as unknown as AppServices;
}

async function keeping(...messages: ChatMessage[]): Promise<MemoryChatSessionStore> {
  const store = new MemoryChatSessionStore();
  const session = { id: 's', title: 'Sky', createdAt: '2026-01-01T00:00:00.000Z', messages };
  await store.save(context, { activeSessionId: 's', sessions: [session] });
  return store;
}

const conversation = chatScopeKey(context);
const returned = () => keptDraft(conversation);

async function open() {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <ServicesProvider services={services}>{children}</ServicesProvider>
  );
  const hook = renderHook(() => usePlanningChat('Sky', context, () => {}, undefined), { wrapper });
  await waitFor(() => expect(hook.result.current.historyBlocked).toBe(false));
  return {
    leave: hook.unmount,
    get chat() {
      return hook.result.current;
    },
    texts: () => hook.result.current.messages.map(({ text }) => text),
    end: async (result: Partial<PlanTurnResult>) => {
      await act(async () => agent.last.end.open({ state: { step: 0, answers: {} }, messages: [], ...result }));
      await waitFor(() => expect(hook.result.current.busy).toBe(false));
    },
  };
}

it('sends everything that was written, in its order', async () => {
  const screen = await open();
  const code = { type: 'code_reference' as const, path: 'a.gd', startLine: 1, endLine: 1, content: 'pass', label: 'a' };
  const link = { type: 'external_url' as const, url: 'https://a.kr', resourceType: 'file' as const, label: 'a.kr' };
  const message: ComposerMessage = {
    displayText: '',
    content: [{ type: 'text', text: 'Like ' }, code, { type: 'text', text: ' and ' }, link],
    pendingFiles: [],
    references: [],
  };
  act(() => void screen.chat.sendPromptInput(message));
  act(() => void screen.chat.sendPrompt('Too early'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  expect(agent.last.given).toMatchObject({ text: 'Like pass and https://a.kr' });
  expect(screen.texts()).toEqual(['Like pass and https://a.kr']);
});

it('keeps what was written before a failure, which stays whatever the service has of the turn', async () => {
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  act(() => agent.last.given.onText?.('Hel'));
  await waitFor(() => expect(screen.texts()).toEqual(['Hi', 'Hel']));
  expect(screen.chat.streaming).toBe(true);
  agent.history = [{ ...said('history_41', 'Hi', 41), role: 'user', kind: 'text' }, said('history_42', 'Hello', 41)];
  // The history has the answer before the stream has told all of it.
  await act(async () => screen.chat.retryHistory());
  await waitFor(() => expect(screen.texts()).toEqual(['Hi', 'Hello']));
  expect(screen.chat.busy).toBe(true);
  await act(async () => agent.last.end.open(Promise.reject(new PlanTurnFailed('Out of coal')) as never));
  const failure = 'Something went wrong with this turn: Out of coal';
  await waitFor(() => expect(screen.texts()).toEqual(['Hi', 'Hello', failure]));
  expect(screen.chat.busy).toBe(false);
  expect(returned()).toMatchObject({ text: 'Hi' });
});

it('gives back text and files that the service has refused', async () => {
  const screen = await open();
  const picture = new File(['x'], 'wave.png', { type: 'image/png' });
  agent.refusal = new Error('No credits');
  const content = [{ type: 'text' as const, text: 'Like this' }];
  act(() => void screen.chat.sendPromptInput({ displayText: '', content, pendingFiles: [picture], references: [] }));
  await waitFor(() => expect(returned()).toMatchObject({ text: 'Like this', attachments: [{ file: picture }] }));
  expect(screen.texts()).toEqual(['Like this', 'Something went wrong with this turn: No credits']);
});

it('sends nothing that the project could not keep, and gives it back', async () => {
  const store = new MemoryChatSessionStore();
  services = start(store);
  const screen = await open();
  vi.spyOn(store, 'save').mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(returned()).toMatchObject({ text: 'Hi' }));
  expect(agent.turns).toEqual([]);
  expect(screen.texts().at(-1)).toContain('it was not sent');
});

it('says when nobody knows what has become of a turn, and shows its answer all the same', async () => {
  const screen = await open();
  agent.refusal = new GenerationUnanswered(null);
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(screen.texts()).toEqual(['Hi', expect.stringContaining('may have arrived')]));
  expect([screen.chat.busy, returned()]).toEqual([false, null]);
  agent.documents = [gdd(1)];
  agent.history = [{ ...said('history_41', 'Hi', 41), role: 'user', kind: 'text' }, said('history_42', 'Hello', 41)];
  // The next look of the application, whatever is on the screen.
  await act(() => resumePlanningTurns(services));
  await waitFor(() => expect(screen.texts()).toEqual(['Hi', 'Hello']));
  await waitFor(() => expect(files()).toEqual(['GDD__3537_v1.md']));
});

const questions: CurationMessage = {
  id: 'q',
  role: 'assistant',
  kind: 'curation',
  text: 'Which?',
  workChannelMessageId: 41,
  park: { parkId: 'i', interactionId: 'i', userQuery: '', prompts: [] },
};
const answers = [{ prompt_id: 'danger', selected_ids: ['a'], selected_labels: ['Storms'], free_text: '' }];

it('keeps questions that came while nobody looked, and opens them again when their answers were not taken', async () => {
  const first = await open();
  act(() => void first.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  act(() => agent.last.given.onText?.('Let me '));
  first.leave();
  await act(async () => agent.last.given.onText?.('ask'));
  const back = await open();
  await waitFor(() => expect(back.texts()).toEqual(['Hi', 'Let me ask']));
  back.leave();
  await act(async () => agent.last.end.open({ state: { step: 0, answers: {} }, messages: [questions] }));
  const stored = async () => (await services.chatSessions.load(context))?.sessions[0]?.messages.map(({ text }) => text);
  await waitFor(async () => expect(await stored()).toEqual(['Hi', 'Which?']));

  const later = await open();
  await waitFor(() => expect([later.chat.busy, later.texts()]).toEqual([false, ['Hi', 'Which?']]));
  agent.refusal = new Error('Offline');
  act(() => later.chat.submitCuration('q', answers));
  await waitFor(() => expect(agent.turns).toHaveLength(2));
  expect(agent.last.given).toMatchObject({
    state: { pendingCuration: { interactionId: 'i', workChannelMessageId: 41 } },
    answers: [{ questionId: 'danger', selectedOptionIds: ['a'] }],
  });
  await waitFor(() => expect(later.texts()).toEqual(['Hi', 'Which?', expect.stringContaining('Offline')]));
  expect(later.chat.messages[1]).toEqual(questions);

  agent.refusal = null;
  act(() => later.chat.submitCuration('q', answers));
  expect(later.chat.messages[1]).toMatchObject({ answers: { danger: { selectedIds: ['a'] } } });
  await waitFor(() => expect(agent.turns).toHaveLength(3));
  await later.end({ messages: [said('a', 'Thanks', 43)] });
  expect(later.texts().slice(-2)).toEqual(['Storms', 'Thanks']);
});

const gdd = (version: number): PlanningDocument => ({
  id: '57',
  name: 'GDD.md',
  markdown: `# v${version}`,
  version,
  updatedAt: '2026-01-01T00:00:00.000Z',
});
const nothingOpen = () =>
  waitFor(() => expect(disk.texts()['/mock/userData/quorvel.planning-turns.json']).toContain('"turns": []'), {
    timeout: 10_000,
  });
const files = () => Object.keys(disk.texts()).flatMap((path) => path.split('/game-design/')[1] ?? []);

it('saves the versions that turns bring, and those of a turn that ended while the application was closed', async () => {
  agent.documents = [gdd(1)];
  const screen = await open();
  await waitFor(() => expect(screen.chat.documents).toEqual([gdd(1)]));
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  const { onDocument } = agent.last.given;
  act(() => {
    onDocument?.({ type: 'started', id: '57', name: 'GDD.md', version: 2, isNewDocument: false });
    onDocument?.({ type: 'markdown_delta', id: '57', markdown: '# ' });
    onDocument?.({ type: 'markdown_delta', id: '57', markdown: 'v2' });
  });
  await waitFor(() => expect(screen.chat.documents).toMatchObject([{ version: 2, markdown: '# v2' }]));
  agent.documents = [gdd(2)];
  await screen.end({ messages: [said('a', 'Done', 41)] });
  await waitFor(() => expect(files()).toEqual(['GDD__3537_v2.md']));

  // Two turns in quick succession: the list shows the last version alone.
  const entry = (version: number) => ({ version, createdAt: '', downloadUrl: `v${version}`, isCurrent: version === 4 });
  agent.readDocumentMarkdown = async (url = '') => `# ${url}`;
  act(() => void screen.chat.sendPrompt('Faster'));
  await waitFor(() => expect(agent.turns).toHaveLength(2));
  agent.documents = [{ ...gdd(4), versions: [1, 2, 3, 4].map(entry) }];
  await screen.end({ messages: [said('b', 'Done twice', 42)] });
  await waitFor(() => expect(files()).toHaveLength(3));
  expect(disk.texts()['/p/Sky/game-design/GDD__3537_v3.md']).toBe('# v3');
  screen.leave();

  await nothingOpen();
  // On another computer, whose copy of the project has only the question. People have taken the earlier one out.
  const prompt: ChatMessage = { id: 'cm_1', role: 'user', kind: 'text', text: 'More', workChannelMessageId: 50 };
  const earlier = { ...gdd(3), id: '12', updatedAt: '2025-12-31T00:00:00.000Z' };
  agent = Object.assign(new ScriptedAgent(), { documents: [earlier, gdd(5)] });
  agent.history = [{ ...prompt, id: 'history_50' }, said('history_51', 'Done', 50)];
  services = start(await keeping(prompt));
  const later = await open();
  await waitFor(() => expect(later.texts()).toEqual(['More', 'Done']));
  await waitFor(() => expect(files()).toHaveLength(4));
  expect(files()).toContain('GDD__3537_v5.md');
});

it('saves what a turn brings that was asked on another computer, and nothing that people have taken out', async () => {
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  agent.documents = [{ ...gdd(1), updatedAt: new Date().toISOString() }];
  await screen.end({ messages: [said('a', 'Done', 41)] });
  await waitFor(() => expect(files()).toHaveLength(1));
  await nothingOpen();
  await disk.delete('/p/Sky/game-design/GDD__3537_v1.md');

  const theirs: ChatMessage = { id: 'history_50', role: 'user', kind: 'text', text: 'More', workChannelMessageId: 50 };
  agent.history = [said('history_42', 'Done', 41), theirs];
  await act(async () => screen.chat.retryHistory());
  await waitFor(() => expect(agent.followed).toEqual([50]));
  agent.documents = [...agent.documents, { ...gdd(1), id: '12', updatedAt: new Date().toISOString() }];
  await screen.end({ messages: [said('b', 'Done there', 50)] });
  await waitFor(() => expect(files()).toEqual(['GDD__3132_v1.md']));
});

it.each([false, true])('waits for a document that is listed late (after a start: %s)', async (isRestarted) => {
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  act(() => agent.last.given.onDocument?.({ type: 'started', id: 'op_0', name: 'GDD.md', isNewDocument: true }));
  await screen.end({ messages: [said('a', 'Done', 41)] });
  expect(screen.chat.documents).toMatchObject([{ name: 'GDD.md' }]);
  // People can write meanwhile.
  expect(screen.chat.busy).toBe(false);
  if (isRestarted) {
    screen.leave();
    const { chatSessions } = services;
    agent = new ScriptedAgent();
    agent.history = [{ ...said('history_40', 'Hi', 41), role: 'user', kind: 'text' }, said('history_41', 'Done', 41)];
    services = start(chatSessions);
    await resumePlanningTurns(services);
  }
  await new Promise((next) => setTimeout(next, 100));
  agent.documents = [{ ...gdd(1), updatedAt: new Date().toISOString() }];
  await waitFor(() => expect(files()).toEqual(['GDD__3537_v1.md']), { timeout: 5000 });
  await nothingOpen();
});

it.each<PlanDocumentStreamEvent>([
  { type: 'started', id: 'op_0', name: 'New.md', isNewDocument: true },
  { type: 'markdown_delta', id: 'op_0', markdown: '# ' },
])('waits for a late document of which only "$type" was heard, after a start, beside earlier ones', async (event) => {
  agent.documents = [gdd(1)];
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  screen.leave();
  const { chatSessions } = services;
  agent = Object.assign(new ScriptedAgent(), { documents: [gdd(1)] });
  agent.history = [{ ...said('history_40', 'Hi', 41), role: 'user', kind: 'text' }];
  services = start(chatSessions);
  await resumePlanningTurns(services);
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  agent.last.given.onDocument?.(event);
  agent.last.end.open({ state: { step: 0, answers: {} }, messages: [said('a', 'Done', 41)] });
  await new Promise((next) => setTimeout(next, 100));
  agent.documents = [gdd(1), { ...gdd(1), id: '12', updatedAt: new Date().toISOString() }];
  await waitFor(() => expect(files()).toEqual(['GDD__3132_v1.md']), { timeout: 5000 });
});

it('waits for the late document of a turn while somebody still looks for that of the turn before', async () => {
  const screen = await open();
  const write = async (turn: number) => {
    act(() => void screen.chat.sendPrompt('Hi'));
    await waitFor(() => expect(agent.turns).toHaveLength(turn));
    act(() => agent.last.given.onDocument?.({ type: 'started', id: '57', name: 'GDD.md', isNewDocument: false }));
    await screen.end({ messages: [said(`a${turn}`, 'Done', 40 + turn)] });
  };
  await write(1);
  await new Promise((next) => setTimeout(next, 500));
  act(() => void screen.chat.retryDocuments());
  agent.documents = [gdd(1)];
  await waitFor(() => expect(files()).toHaveLength(1), { timeout: 5000 });
  await write(2);
  // The second search for the first document ends, and then the second document is looked for once in vain.
  await new Promise((next) => setTimeout(next, 1300));
  agent.documents = [gdd(2)];
  await waitFor(() => expect(files()).toHaveLength(2), { timeout: 5000 });
});

it('goes on after a start with what was left open, without anybody opening the conversation', async () => {
  // People have taken it out of the project, however its date compares with that of the turn.
  const earlier = { ...gdd(3), id: '12', updatedAt: '2100-01-01T00:00:00.000Z' };
  agent.documents = [earlier];
  const screen = await open();
  await waitFor(() => expect(screen.chat.documents).toEqual([earlier]));
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  screen.leave();
  const { chatSessions } = services;
  agent = Object.assign(new ScriptedAgent(), { documents: [earlier, gdd(1)] });
  agent.history = [{ ...said('history_41', 'Hi', 41), role: 'user', kind: 'text' }];
  services = start(chatSessions);
  await resumePlanningTurns(services);
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  agent.last.end.open({ state: { step: 0, answers: {} }, messages: [said('a', 'Secret', 41)] });
  await waitFor(() => expect(files()).toEqual(['GDD__3537_v1.md']));
  expect(JSON.stringify(await chatSessions.load(context))).toContain('Secret');

  await nothingOpen();
  services = start(chatSessions);
  await resumePlanningTurns(services);
  expect(agent.followed).toEqual([41]);
});

it('follows a turn once, wherever the service lists what was said, and takes a further answer like the first', async () => {
  const prompt: ChatMessage = { id: 'history_41', role: 'user', kind: 'text', text: 'Hi', workChannelMessageId: 41 };
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  agent.history = [said('history_42', 'Understood.', 41), prompt];
  await screen.end({ messages: [said('a', 'Understood.', 41)] });
  await waitFor(() => expect(screen.texts()).toEqual(['Understood.', 'Hi']));
  expect([screen.chat.busy, agent.followed]).toEqual([false, []]);

  agent.documents = [{ ...gdd(1), updatedAt: new Date().toISOString() }];
  agent.history = [said('history_42', 'Understood.', 41), said('history_43', 'Written.', 41), prompt];
  await act(async () => screen.chat.retryHistory());
  await waitFor(() => expect(files()).toEqual(['GDD__3537_v1.md']));
  expect([screen.chat.busy, agent.followed]).toEqual([false, []]);
  screen.leave();

  // The next start can't know that it has ended.
  agent = Object.assign(new ScriptedAgent(), { history: agent.history });
  services = start(services.chatSessions);
  const later = await open();
  await waitFor(() => expect(agent.followed).toEqual([41]));
  await later.end({ messages: [said('b', 'Written.', 41)] });
  await act(async () => later.chat.retryHistory());
  expect([later.chat.busy, agent.followed]).toEqual([false, [41]]);
});

it('shows questions once of which the service keeps only the text', async () => {
  const screen = await open();
  act(() => void screen.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  agent.history = [{ ...said('history_41', 'Hi', 41), role: 'user', kind: 'text' }, said('history_42', 'Which?', 41)];
  await screen.end({ messages: [questions] });
  await waitFor(() => expect(screen.chat.messages[0]).toMatchObject({ id: 'history_41' }));
  expect(screen.chat.messages.slice(1)).toEqual([questions]);
});

it('shows a prompt once that was kept before the reply came, and waits for its answer', async () => {
  const prompt: ChatMessage = { id: 'cm_1', role: 'user', kind: 'text', text: 'Hi' };
  services = start(await keeping(prompt));
  agent.history = [{ ...prompt, id: 'history_41', workChannelMessageId: 41 }];
  const screen = await open();
  await waitFor(() => expect(agent.followed).toEqual([41]));
  expect([screen.chat.busy, screen.texts()]).toEqual([true, ['Hi']]);
  await screen.end({ messages: [questions] });
  expect(screen.texts()).toEqual(['Hi', 'Which?']);
  screen.leave();
  await open();
  expect(agent.followed).toEqual([41]);
});

it('leaves a running turn to the account that began it', async () => {
  const mine = await open();
  act(() => void mine.chat.sendPrompt('Hi'));
  await waitFor(() => expect(agent.turns).toHaveLength(1));
  mine.leave();
  SessionStore.getState().setAccount('bob');
  const theirs = await open();
  expect(theirs.chat.busy).toBe(false);
  theirs.leave();
  agent.history = [{ ...said('history_41', 'Hi', 41), role: 'user', kind: 'text' }, said('history_42', 'Secret', 41)];
  await act(async () => agent.last.end.open({ state: { step: 0, answers: {} }, messages: [said('a', 'Secret', 41)] }));
  expect(JSON.stringify(await services.chatSessions.load(context))).not.toContain('Secret');
  SessionStore.getState().setAccount('ann');
  const back = await open();
  await waitFor(() => expect(back.texts()).toEqual(['Hi', 'Secret']));
});

it('gives back what the application was closed with before the service got it', async () => {
  const prompt: ChatMessage = { id: 'cm_1', role: 'user', kind: 'text', text: 'Hi' };
  services = start(await keeping(prompt));
  const first = await open();
  await waitFor(() => expect(first.texts()).toEqual([]));
  expect(returned()).toMatchObject({ text: 'Hi' });
  await waitFor(async () => expect((await services.chatSessions.load(context))?.sessions[0]?.messages).toEqual([]));
  first.leave();
  void sendDraft(conversation, null);

  const answered = { ...questions, answers: { danger: { selectedIds: ['a'] } } };
  const more = said('history_9', 'Two questions.', 41);
  services = start(await keeping(answered, more, { ...prompt, text: 'Storms' }));
  const second = await open();
  await waitFor(() => expect(second.chat.messages).toEqual([questions, more]));
  expect(returned()).toBeNull();
  second.leave();

  keepDraft(conversation, { text: 'Next', attachments: [], codeReferences: [], externalUrls: [] });
  services = start(await keeping(prompt));
  const third = await open();
  await waitFor(() => expect(third.texts()).toEqual(['Hi', expect.stringContaining('before your message was sent')]));
  expect(returned()).toMatchObject({ text: 'Next' });
  void sendDraft(conversation, null);
});

it.each([true, false])('knows after a start whether the request had gone out: %s', async (hasLeft) => {
  const isUnderWay = gate();
  agent.processTurn = async ({ onSend }) => {
    if (hasLeft) await onSend?.();
    isUnderWay.open();
    return gate<PlanTurnResult>().passed;
  };
  const first = await open();
  act(() => void first.chat.sendPrompt('Hi'));
  await isUnderWay.passed;
  first.leave();
  const follow = vi.spyOn(agent, 'followTurn');
  services = start(services.chatSessions);
  await open();
  await waitFor(() => expect(follow).toHaveBeenCalled());
  expect(follow.mock.lastCall?.[1].isUnsent).toBe(!hasLeft);
});
