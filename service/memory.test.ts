import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { startService } from './createService';
import { ServiceMemory } from './memory';
import { TestClient } from './testClient';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quorvel-memory-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

it('ends what runs, and has everything the next time, under another address too', async () => {
  const first = await startService({ memory: new ServiceMemory(folder), pace: 60 });
  const mina = new TestClient(first.url);
  await mina.signIn();
  const form = new FormData();
  const reference = new File([Buffer.from('R0lGODdhAQABAIAAAP///////ywAAAAAAQABAAACAkQBADs=', 'base64')], 'dot.gif');
  const fields = { projectId: '105', prompt: 'A castle', aspectRatio: '1024x1024', imageType: 'photo' };
  for (const [name, value] of Object.entries({ ...fields, referenceImageFiles: reference })) form.append(name, value);
  const { workChannelId } = await mina.json<{ workChannelId: number }>('POST', '/plugins/art-generator', form);
  await first.close();

  const memory = new ServiceMemory(folder);
  expect(memory.port).toBe(first.port);
  const second = await startService({ memory });
  const again = new TestClient(second.url);
  for (const [name, value] of mina.cookies) again.cookies.set(name, value);
  const { items } = await again.json<{ items: { status: string; content: Record<string, string> }[] }>(
    'GET',
    `/ai-workspace/work-channels/${workChannelId}/history`,
  );
  expect(items).toMatchObject([{ status: 'completed', content: { prompt: 'A castle' } }]);
  const { result, reference_images: [kept] = [] } = items[0]!.content;
  for (const address of [result!, kept!]) {
    expect(address).toContain(second.url);
    expect((await fetch(address)).status).toBe(200);
  }
  expect(await again.json('GET', '/credits/balance')).toMatchObject({ totalBalance: 12_470 });
  await second.close();
});

it('takes up projects that an earlier run has made, and gives no id twice', async () => {
  const service = await startService({ memory: new ServiceMemory(folder) });
  const mina = new TestClient(service.url);
  await mina.signIn();
  const create = () => mina.json<{ id: number }>('POST', '/ai-workspace/projects', { name: 'Nightcap' });
  const { id } = await create();
  const earlier = id - 1000;
  expect((await mina.request('GET', `/ai-workspace/projects/${earlier}/workspaces`)).status).toBe(200);
  expect((await mina.request('GET', `/ai-workspace/projects/${id + 1000}/workspaces`)).status).toBe(404);
  await mina.request('PATCH', `/ai-workspace/projects/${earlier}`, { name: 'Sky Forge', description: null });
  const { projects } = await mina.json<{ projects: unknown[] }>('GET', '/ai-workspace/projects');
  expect(projects.at(-1)).toMatchObject({ id: earlier, name: 'Sky Forge' });

  await service.control.reset();
  await mina.signIn();
  expect((await create()).id).toBeGreaterThan(id);
  await service.close();
});
