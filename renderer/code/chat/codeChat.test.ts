import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import type { PatchChange } from '../../agents/codeAgent/agentPatch';
import type {
  AgentOutcome,
  SummaryResult,
  TurnListener,
  TurnTaker,
  UnifiedAgent,
} from '../../agents/codeAgent/unifiedAgent';
import type { ComposerMessage } from '../../agents/composer/buildComposerMessage';
import { MockCodeAgent } from '../../agents/offline/mockCodeAgent';
import type { ChatEdit, ChatMessage, PatchApprovalMessage } from '../../agents/sessions/chatMessage';
import type { ChatSession } from '../../agents/sessions/chatSession';
import { SessionStore } from '../../core/sessionStore';
import { gate } from '../../core/testing/gate';
import { setCurrentLanguage } from '../../text';
import { MemoryChatSessionStore } from '../../withoutHost/memoryChatSessionStore';
import { emptyCodeGraph } from '../graph/assembleCodeGraph';
import { PatchConflict, PatchWithheld, type SourceBundle } from '../model/sourceBundle';
import { CodeChat } from './codeChat';

const context = { projectId: 'p', pluginType: 'code.godot' };
const choice = { model: 'm', reasoningEffort: 'low', mode: 'agent' as const };

let store: MemoryChatSessionStore;
let agent: ReturnType<typeof fakeAgent>;
let files: ReturnType<typeof fakeFiles>;

const nothingKnown = { turns: [], isDamaged: false };
const fakeAgent = () => ({
  runTurn: vi.fn<UnifiedAgent['runTurn']>(),
  continueInteraction: vi.fn<UnifiedAgent['continueInteraction']>(),
  cancel: vi.fn<UnifiedAgent['cancel']>(),
  enterEditor: vi.fn<UnifiedAgent['enterEditor']>(async (_, { onKnown }) => onKnown(nothingKnown)),
  leaveEditor: vi.fn<UnifiedAgent['leaveEditor']>(async () => {}),
  summarize: vi.fn<UnifiedAgent['summarize']>(),
});
const fakeFiles = () => ({
  prepareRoot: vi.fn(async () => {}),
  buildCodeGraph: vi.fn(async () => emptyCodeGraph(false)),
  reloadTree: vi.fn(async () => {}),
  resolveCodeQueries: vi.fn<SourceBundle['resolveCodeQueries']>(async () => []),
  applyPatch: vi.fn<SourceBundle['applyPatch']>(async (_, approval) => {
    await approval?.beforeWriting();
    return [];
  }),
  takeBackPatch: vi.fn<SourceBundle['takeBackPatch']>(async () => {}),
});

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  [store, agent, files] = [new MemoryChatSessionStore(), fakeAgent(), fakeFiles()];
  return () => vi.restoreAllMocks();
});

/** The chat of one start of the application. */
async function openChat() {
  const unifiedCodeAgent = agent as unknown as UnifiedAgent;
  const chat = new CodeChat({ chatSessions: store, codeAgent: new MockCodeAgent(), unifiedCodeAgent }, context);
  chat.lend({ files: files as unknown as SourceBundle, writeFile: () => {} });
  const close = chat.open();
  await vi.waitFor(() => expect(chat.history.state.getState().phase).toBe('ready'));
  return { chat, close };
}

async function keep(...messages: ChatMessage[]): Promise<void> {
  const session: ChatSession = { id: 's1', title: 'Chat', createdAt: '', messages };
  await store.save(context, { activeSessionId: 's1', sessions: [session] });
}
const kept = async () => (await store.load(context))?.sessions[0];
const keptTexts = async () => (await kept())?.messages.map(({ text }) => text);

const says = (text: string): ComposerMessage => ({
  displayText: text,
  content: [{ type: 'text', text }],
  pendingFiles: [],
  references: [],
});
const answered = (text: string): AgentOutcome => ({
  status: 'completed',
  text,
  summary: '',
  operationId: null,
  answer: {
    responseType: 'answer',
    answerKind: 'text',
    responseId: 'r',
    nextAction: 'complete',
    displayText: text,
    summary: '',
    patch: null,
    sources: [],
    attachmentRefs: [],
  },
});

/** Asks, and gives what the agent tells the turn to. */
async function ask(chat: CodeChat, text: string): Promise<TurnListener> {
  const before = agent.runTurn.mock.calls.length;
  await chat.send({ ...choice, input: says(text) });
  await vi.waitFor(() => expect(agent.runTurn).toHaveBeenCalledTimes(before + 1));
  return agent.runTurn.mock.lastCall![1];
}

describe('a turn', () => {
  it('begins once its question is kept, and ends when its answer is, whoever looks', async () => {
    const { chat, close } = await openChat();
    let keptBefore: ReturnType<typeof keptTexts> | undefined;
    agent.runTurn.mockImplementation(() => {
      keptBefore = keptTexts();
    });
    const turn = await ask(chat, 'Jump?');
    expect(await keptBefore).toEqual(['Jump?']);
    expect(chat.isBusy(chat.history.active.id)).toBe(true);
    turn.onProgress('Half');
    close();
    await turn.onOutcome(answered('Press space.'));
    // A duplicate, as the stream sends it after a restart.
    await turn.onOutcome(answered('Press space.'));
    expect(await keptTexts()).toEqual(['Jump?', 'Press space.']);
    expect((await kept())?.conversationBlocks).toMatchObject([{ userText: 'Jump?', assistantText: 'Press space.' }]);
    expect(chat.isBusy(chat.history.active.id)).toBe(false);
  });

  it('finds its conversation still open when people come back, whichever one is open on another computer', async () => {
    const { chat, close } = await openChat();
    const turn = await ask(chat, 'Jump?');
    await turn.onOutcome(answered('Press space.'));
    close();
    const { sessions = [] } = (await store.load(context)) ?? {};
    const other = { id: 'other', title: 'Theirs', createdAt: '', messages: [] };
    await store.save(context, { activeSessionId: 'other', sessions: [...sessions, other] });
    chat.open();
    await vi.waitFor(() => expect(chat.history.find('other')).toBeDefined());
    expect(chat.history.active.messages.map(({ text }) => text)).toEqual(['Jump?', 'Press space.']);
  });

  it('has its answer when people come back before the disk has taken it', async () => {
    const { chat, close } = await openChat();
    const turn = await ask(chat, 'Jump?');
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    vi.spyOn(store, 'save').mockResolvedValueOnce(false);
    const isKept = turn.onOutcome(answered('Press space.'));
    close();
    chat.open();
    await vi.advanceTimersByTimeAsync(5000);
    await isKept;
    expect(chat.history.active.messages.map(({ text }) => text)).toEqual(['Jump?', 'Press space.']);
    expect(await keptTexts()).toEqual(['Jump?', 'Press space.']);
  });

  it('asks nothing of the service while the project cannot keep the question', async () => {
    const { chat } = await openChat();
    vi.spyOn(store, 'save').mockResolvedValueOnce(false);
    void chat.send({ ...choice, input: says('Jump?') });
    await vi.waitFor(() => expect(chat.history.active.messages.at(-1)?.text).toContain('it was not sent'));
    expect(agent.runTurn).not.toHaveBeenCalled();
    expect(chat.isBusy(chat.history.active.id)).toBe(false);
  });

  it('has the file read of which people have pasted some lines: the agent may change it without asking for it', async () => {
    const { chat } = await openChat();
    const references = [{ path: 'a.gd', startLine: 3, endLine: 4, label: 'a.gd' }];
    void chat.send({ ...choice, input: { ...says('Jump?'), references } });
    await vi.waitFor(() => expect(agent.runTurn).toHaveBeenCalled());
    expect(files.resolveCodeQueries).toHaveBeenCalledWith([expect.objectContaining({ path: 'a.gd' })]);
  });

  it('in doubt lets people go on, and its late answer comes where the doubt stood', async () => {
    const { chat } = await openChat();
    const first = await ask(chat, 'One?');
    await first.onOutcome({ status: 'unconfirmed' });
    const second = await ask(chat, 'Two?');
    first.onProgress('Late');
    await first.onOutcome(answered('One.'));
    await second.onOutcome(answered('Two.'));
    expect(await keptTexts()).toEqual(['One?', 'One.', 'Two?', 'Two.']);
  });

  it.each([
    ['it is stopped', (chat: CodeChat) => chat.stop(chat.history.active.id)],
    ['its chat is deleted', (chat: CodeChat) => chat.deleteSession(chat.history.active.id)],
    ['its account leaves', () => SessionStore.getState().setAccount('other')],
  ])('asks nothing of the service when %s while it is prepared', async (_, end) => {
    const reading = gate();
    files.buildCodeGraph.mockImplementation(async () => {
      await reading.passed;
      return emptyCodeGraph(false);
    });
    const { chat } = await openChat();
    const sent = chat.send({ ...choice, input: says('Jump?') });
    await vi.waitFor(() => expect(files.buildCodeGraph).toHaveBeenCalled());
    end(chat);
    reading.open();
    await sent;
    expect(agent.runTurn).not.toHaveBeenCalled();
  });
});

it('keeps what was written of a stopped answer, and lets the agent go on with it', async () => {
  const { chat } = await openChat();
  const turn = await ask(chat, 'Jump?');
  turn.onProgress('Half an', { changes: [{ changeIndex: 0, text: '+```\n' }] });
  await turn.onOutcome({ status: 'cancelled', text: 'Cancelled.' });
  const written = 'Half an\n\n````diff\n+```\n````\n\nCancelled.';
  expect(await keptTexts()).toEqual(['Jump?', written]);
  await ask(chat, 'Continue');
  expect(agent.runTurn.mock.lastCall?.[0].context).toMatchObject({
    recentMessages: [{ status: 'completed', user: { text: 'Jump?' }, assistant: { text: written } }],
  });
});

it('lets people go on after a restart when they know that an answer may never come', async () => {
  await keep(
    { id: 'u1', role: 'user', kind: 'text', text: 'One?' },
    { id: 'u1_answer', role: 'assistant', kind: 'text', text: 'No answer has come.' },
    { id: 'u2', role: 'user', kind: 'text', text: 'Two?' },
  );
  const turns = [{ sessionId: 's1', messageId: 'u1' }];
  const takers: (TurnTaker | null)[] = [];
  agent.enterEditor.mockImplementation(async (_, { resume, onKnown }) => {
    takers.push(resume({ ...turns[0]!, isWaiting: false }));
    onKnown({ turns, isDamaged: false });
  });
  const { chat } = await openChat();
  chat.listen(files as unknown as SourceBundle);
  await vi.waitFor(() => expect(chat.history.active.messages[3]).toMatchObject({ turnState: 'failed' }));
  expect(chat.isBusy('s1')).toBe(false);
  expect(takers).toMatchObject([{ isDoubtful: true }]);
  await takers[0]?.listener.onOutcome(answered('One.'));
  expect((await keptTexts())?.slice(0, 3)).toEqual(['One?', 'One.', 'Two?']);
});

it('keeps an answer that the service can’t tell again when the application ended before the turn was over', async () => {
  const first = await openChat();
  await (await ask(first.chat, 'Jump?')).onOutcome(answered('Press space.'));
  const { id: sessionId, messages } = first.chat.history.active;
  agent.enterEditor.mockImplementation(async (_, { resume }) => {
    const taker = resume({ sessionId, messageId: messages[0]!.id, isWaiting: false });
    await taker?.listener.onOutcome({ status: 'unconfirmed' });
    await taker?.listener.onOutcome({ status: 'error', text: 'The history could not be resumed.' });
  });
  (await openChat()).chat.listen(files as unknown as SourceBundle);
  await vi.waitFor(() => expect(agent.enterEditor.mock.settledResults[0]?.type).toBe('fulfilled'));
  expect(await keptTexts()).toEqual(['Jump?', 'Press space.']);
});

describe('a question that nobody answers any more', () => {
  /** Of an earlier question, which waits for people's answers. */
  const turns = [{ sessionId: 's1', messageId: 'u0' }];
  const known = (isDamaged: boolean) =>
    agent.enterEditor.mockImplementation(async (_, { onKnown }) => onKnown({ turns, isDamaged }));

  it.each([
    [false, 'failed', 'ended before your message was sent'],
    [true, 'unconfirmed', 'may have cost credits'],
  ])('was not sent, unless the record of the turns is damaged (%s)', async (isDamaged, turnState, text) => {
    known(isDamaged);
    await keep({ id: 'u1', role: 'user', kind: 'text', text: 'Jump?' });
    const { chat } = await openChat();
    chat.listen(files as unknown as SourceBundle);
    const said = { turnState, text: expect.stringContaining(text) };
    await vi.waitFor(() => expect(chat.history.active.messages[1]).toMatchObject(said));
  });

  it('is left alone until the disk gives the record', async () => {
    vi.useFakeTimers({ shouldAdvanceTime: true });
    onTestFinished(() => void vi.useRealTimers());
    agent.enterEditor.mockRejectedValueOnce(new Error('Busy.'));
    await keep({ id: 'u1', role: 'user', kind: 'text', text: 'Jump?' });
    const { chat } = await openChat();
    const leave = chat.listen(files as unknown as SourceBundle);
    await vi.waitFor(() => expect(chat.isReady.getState()).toBe(true));
    expect(chat.history.active.messages).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(5000);
    expect(chat.history.active.messages).toHaveLength(2);
    leave();
    await vi.waitFor(() => expect(agent.leaveEditor).toHaveBeenCalledOnce());
  });
});

describe('the agent’s questions', () => {
  const questions: AgentOutcome = {
    status: 'needs_curation',
    text: 'Which?',
    taskId: 't',
    operationId: null,
    request: {
      responseType: 'curation_request',
      interactionId: 'i1',
      nextAction: 'wait_curation',
      summary: '',
      questions: ['a', 'b', 'c'].map((questionId) => ({
        questionId,
        question: `${questionId}?`,
        required: false,
        options: [{ id: 'yes', label: 'Yes' }],
        customInput: { id: `${questionId}_own`, label: 'Other' },
      })),
    },
  };
  const given = (prompt_id: string, selected_ids: string[], free_text = '') => ({
    prompt_id,
    selected_ids,
    free_text,
    selected_labels: [],
  });

  it('get the answers that there are, also when the application ended before they had left', async () => {
    const { chat } = await openChat();
    await (await ask(chat, 'Make a level')).onOutcome(questions);
    const [, card] = chat.history.active.messages;
    chat.answerQuestions(card!.id, [given('a', ['yes']), given('b', []), given('c', [], 'Blue')]);
    const expected = {
      interactionId: 'i1',
      messageId: card!.id,
      input: {
        type: 'curation_answers',
        answers: [
          { questionId: 'a', selectedOptionId: 'yes' },
          { questionId: 'c', customInputId: 'c_own', text: 'Blue' },
        ],
      },
    };
    await vi.waitFor(() => expect(agent.continueInteraction.mock.lastCall?.[0]).toMatchObject(expected));

    agent = fakeAgent();
    const next = await openChat();
    const sessionId = next.chat.history.active.id;
    agent.enterEditor.mockImplementation(async (_, { resume, onKnown }) => {
      resume({ sessionId, messageId: next.chat.history.active.messages[0]!.id, isWaiting: true });
      onKnown({ turns: [{ sessionId }], isDamaged: false });
    });
    next.chat.listen(files as unknown as SourceBundle);
    await vi.waitFor(() => expect(agent.continueInteraction.mock.lastCall?.[0]).toMatchObject(expected));
    await agent.continueInteraction.mock.lastCall?.[1].onOutcome(answered('Done.'));
    expect(await keptTexts()).toEqual(['Make a level', 'Which?', 'Done.']);
  });
});

it('has older exchanges summed up, one request at a time', async () => {
  const { chat } = await openChat();
  const summing = gate<SummaryResult>();
  agent.summarize.mockReturnValueOnce(summing.passed).mockRejectedValue(new Error('offline'));
  for (const number of [1, 2, 3, 4, 5, 6, 7]) await (await ask(chat, `${number}?`)).onOutcome(answered(`${number}.`));
  expect(agent.summarize).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ baseSummary: { revision: 0, snapshot: {} }, legacyBlocks: [expect.anything()] }),
  );
  summing.open({ baseRevision: 0, revision: 1, snapshot: { a: 1 } });
  await vi.waitFor(async () => expect((await kept())?.summary).toEqual({ revision: 1, snapshot: { a: 1 } }));
  await (await ask(chat, '8?')).onOutcome(answered('8.'));
  await vi.waitFor(() =>
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining('summary'), expect.any(Error)),
  );
});

describe('a patch', () => {
  const change = (path: string, decision?: PatchChange['decision']): PatchChange => ({
    path,
    operation: 'update',
    reason: '',
    unifiedDiff: `diff of ${path}`,
    ...(decision && { decision }),
  });
  const proposal = (...changes: PatchChange[]): PatchApprovalMessage => ({
    id: 'm1',
    role: 'assistant',
    kind: 'patchApproval',
    text: '',
    patchSequence: 1,
    changes,
    patch: { baseGraphVersion: 4, changes: changes.map(({ path }) => change(path)), validation: [] },
  });
  const edits: ChatEdit[] = [{ fileId: '/game/a.gd', path: 'a.gd', action: 'edited' }];
  const decisions = async () => {
    const message = (await kept())?.messages[0];
    return message?.kind === 'patchApproval' && message.changes.map(({ decision, reason }) => decision ?? reason);
  };

  it('is made after the last decision, and told of when everybody has left', async () => {
    const writing = gate();
    files.applyPatch.mockImplementation(async (_, approval) => {
      await approval?.beforeWriting();
      await writing.passed;
      return edits;
    });
    await keep(proposal(change('a.gd'), change('b.gd'), change('c.gd')));
    const { chat, close } = await openChat();
    await chat.decide('m1', 0, true);
    await chat.decide('m1', 1, false);
    expect(files.applyPatch).not.toHaveBeenCalled();
    const made = chat.decide('m1', 2, true);
    await vi.waitFor(async () => expect(await decisions()).toEqual(['approved', 'rejected', 'approved']));
    await chat.decide('m1', 2, false);
    close();
    writing.open();
    await made;
    expect(files.applyPatch.mock.calls.map(([patch]) => patch)).toEqual([
      { baseGraphVersion: 4, changes: [change('a.gd'), change('c.gd')], validation: [] },
    ]);
    expect((await kept())?.messages[1]).toMatchObject({ kind: 'edits', text: 'Changes applied:', edits });
  });

  it('that people hold back only loses the click that led to the question', async () => {
    const asking = gate();
    files.applyPatch.mockImplementation(async () => {
      await asking.passed;
      throw new PatchWithheld();
    });
    await keep(proposal(change('a.gd', 'rejected'), change('b.gd')));
    const { chat } = await openChat();
    const made = chat.decide('m1', 1, true);
    // The same holds when the application ends while the question is open.
    expect(await decisions()).toEqual(['rejected', '']);
    asking.open();
    await made;
    expect(await decisions()).toEqual(['rejected', '']);
  });

  const reason = 'The project changed after this patch was generated.';
  it.each([
    ['doesn’t fit any more', new PatchConflict(new Map([[0, reason]]))],
    ['fails for good', new Error(reason)],
  ])('that %s says why', async (_, failure) => {
    files.applyPatch.mockRejectedValueOnce(failure);
    await keep(proposal(change('a.gd')));
    const { chat } = await openChat();
    await chat.decide('m1', 0, true);
    expect((await kept())?.messages[0]).toMatchObject({
      changes: [{ decision: 'conflict', reason }],
    });
  });

  it('of which one change doesn’t fit leaves the others to be decided on again', async () => {
    files.applyPatch.mockRejectedValueOnce(new PatchConflict(new Map([[1, 'Context mismatch while applying c.gd.']])));
    await keep(proposal(change('a.gd', 'approved'), change('b.gd', 'rejected'), change('c.gd')));
    const { chat } = await openChat();
    await chat.decide('m1', 2, true);
    expect(await decisions()).toEqual([expect.stringContaining('Not written yet'), 'rejected', 'conflict']);
    await chat.decide('m1', 0, true);
    expect(files.applyPatch.mock.lastCall?.[0].changes).toEqual([change('a.gd')]);
    expect((await kept())?.messages[0]).toMatchObject({
      changes: [
        { decision: 'approved', reason: '' },
        { decision: 'rejected' },
        { decision: 'conflict', reason: 'Context mismatch while applying c.gd.' },
      ],
    });
  });

  it('that doesn’t fit says why in the user’s language', async () => {
    setCurrentLanguage('ko');
    onTestFinished(() => setCurrentLanguage('en'));
    files.applyPatch.mockRejectedValueOnce(new PatchConflict(new Map([[0, 'File already exists: a.gd.']])));
    await keep(proposal(change('a.gd')));
    const { chat } = await openChat();
    await chat.decide('m1', 0, true);
    expect((await kept())?.messages[0]).toMatchObject({ changes: [{ reason: '파일이 이미 있습니다: a.gd.' }] });
  });

  it.each([
    ['the disk has refused', Object.assign(new Error('The disk is full.'), { code: 'ENOSPC' })],
    ['people didn’t want to save over', new PatchWithheld('a.gd was changed by another program.')],
  ])('that %s can be approved again', async (_, failure) => {
    files.applyPatch.mockRejectedValueOnce(failure);
    await keep(proposal(change('a.gd')));
    const { chat } = await openChat();
    await chat.decide('m1', 0, true);
    expect(await decisions()).toEqual([failure.message]);
    await chat.decide('m1', 0, true);
    expect(await decisions()).toEqual(['approved']);
  });

  it('that was taken back can be decided on again', async () => {
    const card = { sessionId: 's1', messageId: 'm1' };
    files.takeBackPatch.mockImplementation(async (reopen) => expect(await reopen(card)).toBe(true));
    await keep(proposal(change('a.gd', 'approved'), change('b.gd', 'rejected')));
    const { chat } = await openChat();
    chat.listen(files as unknown as SourceBundle);
    await vi.waitFor(async () => expect(await decisions()).toEqual(['', 'rejected']));
    await chat.decide('m1', 0, true);
    expect(files.applyPatch).toHaveBeenCalledExactlyOnceWith(expect.anything(), expect.objectContaining({ card }));
  });

  it('that was cut off by the end of the application doesn’t count as made', async () => {
    await keep(proposal(change('a.gd', 'approved')));
    const { chat } = await openChat();
    expect(chat.history.active.messages[0]).toMatchObject({
      changes: [{ decision: 'conflict', reason: expect.stringContaining('ended before') }],
    });
  });
});
