import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type RunningService, startService } from '../createService';
import { DEMO_EMAIL, SECOND_EMAIL } from '../seed';
import { StreamReader } from '../streamReader';
import { TestClient } from '../testClient';
import { kindIn } from './code/newScript';
import type { Question } from './planning/questions';
import { readWishes } from './planning/wishes';
import type { AgentEvent } from './testing/agentEvent';
import { CodeFolder } from './testing/codeFolder';

let service: RunningService;

beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
beforeEach(() => service.control.reset());

async function signedIn(email = DEMO_EMAIL): Promise<TestClient> {
  const client = new TestClient(service.url);
  await client.signIn(email);
  return client;
}

const PROJECT = 105;

interface Accepted {
  workChannelId: number;
  workChannelMessageId: number;
}
interface DocumentList {
  items: {
    documentId: number;
    name: string;
    currentVersion: number;
    versions: { downloadUrl: string; isCurrent: boolean; changeSummary: string }[];
  }[];
}

/** A planning conversation as the application leads it. */
class Planning {
  channel: number | undefined;

  private constructor(
    readonly client: TestClient,
    readonly stream: StreamReader<AgentEvent>,
  ) {}

  static async begin(client: TestClient): Promise<Planning> {
    return new Planning(client, await StreamReader.open<AgentEvent>(client, '/plugins/sse/stream'));
  }

  async say(text: string): Promise<Accepted> {
    const accepted = await this.client.json<Accepted>('POST', '/agent/plan', {
      action: 'start',
      requestId: 'plan_1',
      model: 'forge-plan-2',
      reasoningEffort: 'medium',
      userInput: { content: [{ type: 'text', text }] },
      projectId: PROJECT,
      workChannelId: this.channel,
    });
    this.channel = accepted.workChannelId;
    return accepted;
  }

  async questions(): Promise<{ interactionId: string; questions: Question[] }> {
    const { data } = await this.stream.next((event) => event.data.type === 'curation_request');
    return { interactionId: data.interaction_id!, questions: data.questions! };
  }

  /** The first option of each question, and an answer of one's own to the last. */
  answer({ workChannelMessageId }: Accepted, interactionId: string, questions: Question[], own: string) {
    const answers = questions.map(({ question_id, options, custom_input }, index) =>
      index === questions.length - 1
        ? { questionId: question_id, customInputId: custom_input.id, text: own }
        : { questionId: question_id, selectedOptionIds: [options[0]!.id] },
    );
    return this.client.request('POST', '/agent/plan', {
      action: 'continue',
      requestId: 'plan_2',
      workChannelId: this.channel,
      workChannelMessageId,
      interactionId,
      input: { type: 'curation_answers', answers },
    });
  }

  async end(): Promise<string> {
    const { data } = await this.stream.next(({ status }) => status === 'completed');
    return data.text!;
  }

  async documents() {
    const path = `/agent/plan/documents?workChannelId=${this.channel}`;
    return (await this.client.json<DocumentList>('GET', path)).items;
  }

  /** The current text of each document. */
  async texts(): Promise<string[]> {
    const current = (await this.documents()).map(({ versions }) => versions.find(({ isCurrent }) => isCurrent)!);
    return Promise.all(current.map(async ({ downloadUrl }) => (await fetch(downloadUrl)).text()));
  }
}

const headings = (markdown: string) => markdown.match(/^#+ .*$/gm);

describe('the planning agent', () => {
  it('asks, writes a document about what was asked and answered, and changes it', async () => {
    const planning = await Planning.begin(await signedIn());
    const accepted = await planning.say('A cozy game about running a night bakery for ghosts who pay in memories');
    const { interactionId, questions } = await planning.questions();
    expect(questions.map(({ allow_multiple }) => allow_multiple)).toEqual([true, false]);

    const reply = await planning.answer(accepted, interactionId, questions, 'The oven goes cold');
    expect(reply.status).toBe(200);
    expect((await planning.answer(accepted, interactionId, questions, 'Twice')).status).toBe(409);
    await planning.end();
    const streamed = planning.stream.events.map(({ data }) => data.markdown_delta ?? '').join('');
    const [written] = await planning.texts();
    expect(streamed).toBe(written);
    for (const told of ['night bakery for ghosts', questions[0]!.options[0]!.label, 'The oven goes cold']) {
      expect(written).toContain(told);
    }

    await planning.say(
      'Rename ghosts to lodgers, add a boss called The Miller and write a second document about prices',
    );
    expect(await planning.end()).toContain('The Miller');
    const [design, second] = await planning.texts();
    expect(design).not.toMatch(/ghost/i);
    expect(headings(design!)).toContain('## Boss: The Miller');
    expect(headings(second!)?.[0]).toBe('# Prices');
    const [document] = await planning.documents();
    expect(document).toMatchObject({ currentVersion: 2, versions: [{ isCurrent: false }, { isCurrent: true }] });
    const [restarted] = planning.stream.events.filter(({ data }) => data.document_id === document!.documentId);
    expect(restarted?.data).toMatchObject({ document_event: 'operation_started', base_version: 1 });
  });

  it('quotes what was said of the game, not what was asked of the agent', async () => {
    const planning = await Planning.begin(await signedIn());
    await planning.say('Hauling cargo between sky islands');
    await planning.questions();
    await planning.say('Make me a design document.');
    await planning.end();
    const [written] = await planning.texts();
    expect(written).toContain('Hauling cargo between sky islands.');
    expect(written).not.toContain('Make me');
  });

  it.each([
    [
      '떠 있는 섬들 사이를 비행선으로 오가며 무역하는 게임. 질문 없이 써줘',
      '## 핵심 플레이',
      '보스를 추가해줘',
      /^## 보스: /m,
    ],
    [
      'Un jeu de course sur des circuits de glace, sans questions',
      '## Boucle de jeu',
      'Ajoute un boss',
      /^## Boss : /m,
    ],
  ])('writes in the language of the request: %s', async (prompt, heading, change, changed) => {
    const planning = await Planning.begin(await signedIn());
    await planning.say(prompt);
    await planning.end();
    expect(headings((await planning.texts())[0]!)).toContain(heading);
    await planning.say(change);
    await planning.end();
    expect((await planning.texts())[0]).toMatch(changed);
  });

  it('takes what Korean writes between a thing and its number for neither', () => {
    expect(readWishes('항구를 세 곳 더 추가해 주세요.', 'ko')).toEqual([{ kind: 'add', what: '항구', count: 3 }]);
  });

  it('keeps documents by version, and everything from other accounts', async () => {
    const client = await signedIn();
    const planning = await Planning.begin(client);
    await service.control.planTurn({
      agent: 'plan',
      says: { text: 'Here it is.', documents: [{ documentId: 57, name: 'GDD.md', version: 2, markdown: '# Sky\n' }] },
    });
    await planning.say('A game');
    expect(await planning.end()).toBe('Here it is.');
    expect(await planning.texts()).toEqual(['# Sky\n']);

    const path = `/agent/plan/documents/57?workChannelId=${planning.channel}`;
    expect((await client.request('PATCH', path, { expectedVersion: 1, name: 'Plan' })).status).toBe(409);
    expect(await client.json('PATCH', path, { expectedVersion: 2, name: 'Plan' })).toEqual({
      documentId: 57,
      currentVersion: 2,
      name: 'Plan',
    });

    const other = await signedIn(SECOND_EMAIL);
    expect((await other.request('GET', `/agent/plan/documents?workChannelId=${planning.channel}`)).status).toBe(404);
    expect((await other.request('DELETE', `${path}&expectedVersion=2`)).status).toBe(404);
    expect((await client.request('DELETE', `${path}&expectedVersion=2`)).status).toBe(204);
    expect(await planning.documents()).toEqual([]);
  });
});

const airship = `extends CharacterBody3D

var ballast = 1.0


func dock(pier):
	var unused = 3
	ballast = pier.weight


func _process(delta):
	if ballast > 2.0:
		dock(self)`;
const harbor = 'func _ready():\r\n\t$Airship.dock(self)\r\n';

describe('the code agent', () => {
  it.each([
    ['Rename dock to moor', 'scripts/harbor.gd', 'func _ready():\n\t$Airship.moor(self)\n'],
    [
      'Fix the warnings in airship.gd',
      'scripts/airship.gd',
      /^var ballast: float = 1\.0$[\s\S]*pier\) -> void:\n\tballast[\s\S]*_delta/m,
    ],
    ['Add comments to airship.gd', 'scripts/airship.gd', /^## Changes ballast\.\nfunc dock/m],
    ['Write a player script', 'scripts/player.gd', /^class_name Player\nextends CharacterBody2D\n[\s\S]*"jump"/],
    ['Make a harbour where airships dock', 'scripts/harbour.gd', /^class_name Harbour\nextends Area2D\n[\s\S]*berths/],
  ])('answers "%s" with a patch that fits the delivered files', async (request, path, expected) => {
    const client = await signedIn();
    const stream = await StreamReader.open<AgentEvent>(client, '/agent/events');
    const folder = new CodeFolder({
      'project.godot': '[input]\n\njump={\n}\n',
      'scripts/airship.gd': airship,
      'scripts/harbor.gd': harbor,
    });
    await client.json('POST', '/agent', folder.startRequest(request));
    const answer = await folder.finish(client, stream);
    folder.apply(answer);
    expect(folder.files[path]).toEqual(typeof expected === 'string' ? expected : expect.stringMatching(expected));
    expect(folder.files['scripts/airship.gd']?.endsWith('\n')).toBe(false); // as before
    expect(answer.data.patch?.baseGraphVersion).toBe(7);

    const { data } = await stream.next(({ type }) => type === 'completed');
    const { totalBalance } = await client.json<{ totalBalance: number }>('GET', '/credits/balance');
    expect(totalBalance).toBe(12_480 - Number(data.deducted_credit));
    const sequences = stream.events.map(({ sequence }) => sequence!);
    expect(sequences).toEqual(sequences.map((_, index) => index + 1));
  });

  it.each([
    ['en', 'Make an airship that docks at a harbour', 'airship'],
    ['ko', '항구에 정박하는 비행선을 만들어 줘', 'airship'],
    ['fr', 'Crée un port pour les dirigeables', 'harbour'],
    ['en', 'Write an enemy that shoots arrows', 'enemy'],
    ['en', 'Write a dialogue system', undefined],
  ] as const)('writes what a request in "%s" is about: %s', (language, text, name) => {
    expect(kindIn({ language, text })?.name).toBe(name);
  });

  it('changes nothing in ask mode', async () => {
    const client = await signedIn();
    const stream = await StreamReader.open<AgentEvent>(client, '/agent/events');
    const folder = new CodeFolder({ 'scripts/airship.gd': airship });
    await client.json('POST', '/agent', folder.startRequest('Add comments to airship.gd', { mode: 'ask' }));
    const { answerKind, data } = await folder.finish(client, stream);
    expect([answerKind, data.patch]).toEqual(['text', undefined]);
    expect(data.displayText).toContain('+## Changes ballast.');
  });

  it('goes on while the stream is cut, and says when too much was missed', async () => {
    const client = await signedIn();
    const cut = await StreamReader.open<AgentEvent>(client, '/agent/events');
    const folder = new CodeFolder({ 'scripts/airship.gd': airship });
    await service.control.planTurn({ agent: 'code', holdAfter: 3, twice: true });
    await client.json('POST', '/agent', folder.startRequest('Say something about nothing'));
    await cut.next(({ sequence }) => sequence === 3);
    const last = await cut.next(({ sequence }) => sequence === 3);
    expect(last).toEqual(cut.events.at(-2));
    await service.control.dropStreams({ broken: true });
    await service.control.release();

    const resumed = await StreamReader.open<AgentEvent>(client, '/agent/events', last.frameId!);
    await resumed.next(({ type }) => type === 'completed');
    expect(resumed.events[0]?.sequence).toBe(4);

    await service.control.dropStreams({ forget: true });
    const late = await StreamReader.open<AgentEvent>(client, '/agent/events', last.frameId!);
    const reset = await late.next(({ type }) => type === 'replay_reset');
    const { resume_from_event_id: known } = reset;
    const other = await StreamReader.open<AgentEvent>(await signedIn(SECOND_EMAIL), '/agent/events', known);
    await service.control.sendEvent('agent', { data: { type: 'started' } });
    await other.next(({ type }) => type === 'started');
    expect(other.events).toHaveLength(1);
  });

  it('asks before it writes over a file, and goes on with the answer', async () => {
    const client = await signedIn();
    const stream = await StreamReader.open<AgentEvent>(client, '/agent/events');
    const folder = new CodeFolder({ 'scripts/player.gd': 'extends Node\n' });
    await client.json('POST', '/agent', folder.startRequest('Write a player script'));
    const { taskId } = await stream.next(({ data }) => data.item !== undefined);
    const [asked] = stream.events.flatMap(({ data }) => data.item ?? []);
    const [question] = asked!.data.questions;
    const reply = (selectedOptionId: string) =>
      client.request('POST', '/agent', {
        action: 'continue',
        requestId: 'req-continue-1',
        taskId,
        interactionId: asked!.interactionId,
        input: { type: 'curation_answers', answers: [{ questionId: question!.questionId, selectedOptionId }] },
      });
    expect((await reply(question!.options[1]!.id)).status).toBe(200);
    expect((await reply(question!.options[0]!.id)).status).toBe(409);
    folder.apply(await folder.finish(client, stream));
    expect(folder.files).toEqual({ 'scripts/player.gd': expect.stringMatching(/^class_name Player\n/) });
  });

  it('sends planned events, with their own ids, before the reply', async () => {
    const client = await signedIn();
    const stream = await StreamReader.open<AgentEvent>(client, '/agent/events');
    await service.control.planTurn({
      agent: 'code',
      taskId: 'task_7',
      eventsFirst: true,
      holdAfter: 1,
      events: [
        { id: '1700-3', type: 'delta', data: { text: 'Hi' } },
        { type: 'failed', data: { message: 'No.' } },
      ],
    });
    const reply = client.json('POST', '/agent', new CodeFolder({}).startRequest('Hello'));
    expect(await stream.next(({ data }) => data.text === 'Hi')).toMatchObject({ frameId: '1700-3', taskId: 'task_7' });
    expect(await service.control.requests('POST /agent')).toMatchObject([{ status: null }]);
    await service.control.release();
    expect(await reply).toMatchObject({ taskId: 'task_7', status: 'accepted' });
    expect((await stream.next(({ type }) => type === 'failed')).data.message).toBe('No.');
  });
});

it('folds old exchanges into a summary that grows', async () => {
  const client = await signedIn();
  const stream = await StreamReader.open<AgentEvent>(client, '/agent/events');
  const block = (id: string) => ({
    blockId: id,
    status: 'completed',
    user: { messageId: `u${id}`, text: `Question ${id}` },
    assistant: { messageId: `a${id}`, resultType: 'answer', text: `Answer ${id}`, summary: '' },
  });
  const request = { requestId: 'req-summary-1', localProjectId: 'p', sessionId: 's' };
  let baseSummary: Record<string, unknown> = { revision: 0, snapshot: {} };
  for (const id of ['1', '2']) {
    await client.json('POST', '/agent/summary', { ...request, baseSummary, legacyBlocks: [block(id)] });
    const { data } = await stream.next(({ type }) => type === 'completed');
    expect(data).toMatchObject({ base_revision: baseSummary.revision, covered_through_block_id: id });
    baseSummary = { revision: data.revision, snapshot: data.snapshot };
  }
  expect(JSON.stringify(baseSummary)).toMatch(/Question 1.*Question 2/);
});
