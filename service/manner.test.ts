import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import { type RunningService, startService } from './createService';
import { DEMO_EMAIL } from './seed';
import { StreamReader } from './streamReader';
import { TestClient } from './testClient';

let service: RunningService;
let mina: TestClient;

beforeAll(async () => {
  service = await startService({ manner: 'difficult' });
});
afterAll(() => service.close());
beforeEach(async () => {
  await service.control.reset();
  mina = new TestClient(service.url);
  await mina.signIn();
});

interface ProgressEvent {
  status: string;
  work_channel_message_id: number;
  data: { interactionId: string; questions: { questionId: string; options: { id: string }[] }[] } | null;
}
interface HistoryItem {
  id: number;
  work_channel_message_id: number;
  role: string;
  status: string;
  content: unknown;
}

function form(fields: Record<string, string>): FormData {
  const data = new FormData();
  for (const [name, value] of Object.entries(fields)) data.set(name, value);
  return data;
}

it('has null for what there is not', async () => {
  expect(await mina.json('GET', '/members')).toMatchObject({ member: { customerKey: '', preferredLocale: null } });
  const { plugins } = await mina.json<{ plugins: unknown[] }>('GET', '/plugins');
  expect(plugins).toContainEqual(
    expect.objectContaining({ sortNum: null, creditPrice: expect.objectContaining({ items: null }) }),
  );
});

it('puts the reason of an error in another place, or gives none', async () => {
  const reason = async (method: string, path: string, body?: unknown) => {
    const reply = await mina.request(method, path, body);
    return [reply.status, await reply.text().then((text) => text && JSON.parse(text))];
  };
  expect(await reason('GET', '/ai-workspace/projects/9999/workspaces')).toEqual([404, { detail: expect.any(String) }]);
  expect(await reason('PUT', '/members', { nickname: '' })).toEqual([
    400,
    { detail: expect.stringMatching(/^nickname: /) },
  ]);
  mina.cookies.clear();
  expect(await reason('GET', '/members')).toEqual([401, '']);
});

describe('sessions', () => {
  it('are renewed by whoever asks first, streams too, and nobody else', async () => {
    const { cookies } = mina;
    await service.control.endAccess();
    const late = new TestClient(service.url);
    for (const [name, value] of cookies) late.cookies.set(name, value);
    const [refreshBefore] = [cookies.get('refresh_token')];

    const stream = await mina.request('GET', '/plugins/sse/stream');
    expect(stream.status).toBe(200);
    for (const cookie of stream.headers.getSetCookie()) expect(cookie).not.toContain('Max-Age');
    await stream.body!.cancel();
    expect(cookies.get('refresh_token')).not.toBe(refreshBefore);
    expect((await mina.request('GET', '/credits/balance')).status).toBe(200);
    expect((await late.request('GET', '/credits/balance')).status).toBe(401);
  });
});

it('lists an order as soon as its checkout opens, and declines it afterwards', async () => {
  await service.control.buyOnWebSite();
  const { member } = await mina.json<{ member: { customerKey: string } }>('GET', '/members');
  expect(member.customerKey).toMatch(/^cus_/);

  const order = { kind: 'credit', email: DEMO_EMAIL, orderId: 'order-1', productId: '2', ...member };
  const redirectUri = 'http://127.0.0.1:9/payment/callback';
  const checkout = new URLSearchParams({ ...(order as Record<string, string>), redirectUri, auto: '1' });
  const page = await fetch(`${service.url}/checkout/native?${checkout}&answer=decline`, { redirect: 'manual' });
  const { paymentKey } = Object.fromEntries(new URL(page.headers.get('location')!).searchParams);

  const listed = () => mina.json('GET', '/billing/payment-orders?limit=1');
  expect(await listed()).toMatchObject({ items: [{ orderName: '5,000 credits' }] });
  const confirmed = { paymentKey, orderId: 'order-1', amount: 48_400 };
  expect((await mina.request('POST', '/billing/payment-orders/confirm', confirmed)).status).toBe(402);
  expect(await listed()).toMatchObject({ items: [{ orderName: '5,000 credits' }] });
  const tomorrow = new Date(Date.now() + 24 * 60 * 60 * 1000).toISOString().slice(0, 10);
  expect((await mina.request('GET', `/billing/payment-orders?endDate=${tomorrow}`)).status).toBe(400);
});

it('resumes agent events only after ids that it has given out', async () => {
  const invented = await StreamReader.open<{ type: string }>(mina, '/agent/events', `${Date.now()}-0`);
  const { frameId } = await invented.next(({ type }) => type === 'replay_reset');
  await service.control.sendEvent('agent', { data: { type: 'delta' } });
  const known = await StreamReader.open<{ type: string }>(mina, '/agent/events', frameId!);
  expect(await known.next(() => true)).toMatchObject({ type: 'delta' });
});

it('keeps what is asked and said about a sprite sheet under its number, and goes on as another message', async () => {
  const stream = await StreamReader.open<ProgressEvent>(mina, '/plugins/sse/stream');
  const path = '/plugins/curation-generator/sprite-sheet/generate';
  await service.control.planGeneration({ rounds: 1 });
  const start = { action: 'start', requestId: 'sprite-1', prompt: 'A slime', transparentBackground: 'true' };
  const accepted = await mina.json<{ workChannelId: number; workChannelMessageId: number }>(
    'POST',
    path,
    form({ ...start, projectId: '105' }),
  );
  const { data } = await stream.next((event) => event.data !== null);

  const history = async () => {
    const { items } = await mina.json<{ items: HistoryItem[] }>(
      'GET',
      `/ai-workspace/work-channels/${accepted.workChannelId}/history`,
    );
    return items;
  };
  const isTold = (...contents: object[]) => {
    const told = { status: 'completed', work_channel_message_id: accepted.workChannelMessageId };
    return contents.map((content) => expect.objectContaining({ ...told, content: expect.objectContaining(content) }));
  };
  const understood = { text: 'Understood.' };
  // The history is read from a copy that trails the events.
  expect(await history()).toEqual(isTold(understood));
  await vi.waitFor(
    async () => expect(await history()).toEqual(isTold({ prompt: 'A slime', ...data }, understood)),
    5000,
  );
  expect((await history()).map(({ id }) => id)).not.toContain(accepted.workChannelMessageId);

  const answer = (requestId: string) =>
    mina.request('POST', path, {
      action: 'continue',
      requestId,
      workChannelId: accepted.workChannelId,
      workChannelMessageId: accepted.workChannelMessageId,
      interactionId: data!.interactionId,
      input: {
        type: 'curation_answers',
        answers: data!.questions.map(({ questionId, options }) => ({ questionId, selectedOptionId: options[0]!.id })),
      },
    });
  const { workChannelMessageId } = (await (await answer('sprite-2')).json()) as typeof accepted;
  expect(workChannelMessageId).not.toBe(accepted.workChannelMessageId);
  expect((await answer('sprite-2')).status).toBe(400);
  expect((await answer('sprite-3')).status).toBe(400);

  const end = await stream.next(({ status }) => status === 'completed');
  expect(end.work_channel_message_id).toBe(workChannelMessageId);
  await vi.waitFor(async () => expect(await history()).toHaveLength(4), 5000);
  const [prompt, sheet, ...before] = await history();
  expect([prompt, sheet]).toMatchObject([
    { role: 'user', work_channel_message_id: workChannelMessageId, content: { text: 'A slime' } },
    { role: 'assistant', work_channel_message_id: workChannelMessageId, content: { result: expect.any(String) } },
  ]);
  expect(before).toEqual(isTold({ prompt: 'A slime', text: 'What does the character do?' }, understood));
});
