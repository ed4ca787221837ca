import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type RunningService, startService } from '../createService';
import { TestClient } from '../testClient';

let service: RunningService;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
beforeEach(() => service.control.reset());

interface Accepted {
  workChannelId: number;
  workChannelMessageId?: number;
  asyncJobId?: string;
  status?: string;
}
interface Told {
  status: string;
  work_channel_id: number;
  work_channel_message_id?: number;
  data?: { result?: string; apng?: string; error?: string };
}

/** A signed-in client that follows its own progress stream. */
async function member(email?: string) {
  const client = new TestClient(service.url);
  await client.signIn(email);
  const before = (await service.control.streams()).length;
  const stream = await client.request('GET', '/plugins/sse/stream');
  while ((await service.control.streams()).length === before) await new Promise((resolve) => setTimeout(resolve, 5));
  const events: Told[] = [];
  const reading = (async () => {
    let text = '';
    for await (const piece of stream.body!) {
      text += Buffer.from(piece).toString();
      const frames = text.split('\n\n');
      text = frames.pop()!;
      for (const frame of frames) if (frame.startsWith('data: ')) events.push(JSON.parse(frame.slice(6)) as Told);
    }
  })();
  reading.catch(() => {});
  return {
    client,
    events,
    async next(status: string, after = 0): Promise<Told> {
      for (;;) {
        const found = events.slice(after).find((event) => event.status === status);
        if (found) return found;
        await new Promise((resolve) => setTimeout(resolve, 5));
      }
    },
  };
}

function form(fields: Record<string, string | File>): FormData {
  const filled = new FormData();
  for (const [name, value] of Object.entries(fields)) filled.append(name, value);
  return filled;
}

const artwork = (prompt: string, more: Record<string, string | File> = {}) =>
  form({ projectId: '105', prompt, aspectRatio: '2048x1152', imageType: 'illustration', ...more });

describe('an artwork', () => {
  it('goes from the form to the file, the history and the balance', async () => {
    await service.control.planGeneration({ workChannelId: 5, messageId: 40 });
    const { client, events, next } = await member();
    expect(await client.json('POST', '/plugins/art-generator', artwork('An island in the sky'))).toMatchObject({
      workChannelId: 5,
      workChannelMessageId: 40,
    });
    const { data } = await next('completed');
    expect(events.map(({ status }) => status)).toEqual(['streaming', 'streaming', 'streaming', 'completed']);
    expect(new Set(events.map((event) => `${event.work_channel_id}/${event.work_channel_message_id}`))).toEqual(
      new Set(['5/40']),
    );

    const file = await fetch(data!.result!);
    expect(file.headers.get('access-control-allow-origin')).toBe('*');
    expect(file.headers.get('content-type')).toBe('image/png');
    const picture = Buffer.from(await file.arrayBuffer());
    expect(await sharp(picture).metadata()).toMatchObject({ format: 'png', width: 2048, height: 1152 });

    const result = { id: 40, role: 'assistant', status: 'completed', content: { result: data!.result } };
    expect(await client.json('GET', '/ai-workspace/work-channels/5/history')).toMatchObject({ items: [result] });
    expect(await client.json('GET', '/ai-workspace/projects/105/history?category=IMAGE_GENERATION')).toMatchObject({
      items: [{ ...result, pluginKey: 'ART_GENERATOR', workChannelId: 5 }],
      hasNext: false,
    });
    expect(await client.json('GET', '/credits/balance')).toMatchObject({ totalBalance: 12_470 });
  });
});
