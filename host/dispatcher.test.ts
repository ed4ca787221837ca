import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { describe, expect, it, vi } from 'vitest';
import { ALLOWED_CHANNELS } from '../shared/bridge';
import { type HostOps, registerIpcHandlers } from './dispatcher';
import type { BridgeRequest, PageSender } from './shell/shell';

const page = { id: 7 } as PageSender;

function setUp(trusted = true) {
  const handlers = new Map<string, (request: BridgeRequest) => unknown>();
  const calls: string[] = [];
  const note = (name: string) => (args: unknown, sender: PageSender) => {
    calls.push(name);
    return { name, args, sender: sender.id };
  };
  const ops = {
    'quorvel:app_update': { get: () => null, open: () => {} },
    'quorvel:fs': { readTextFile: note('readTextFile') },
    'quorvel:code': { ptyCreate: note('ptyCreate') },
    'quorvel:language_server': { status: note('status') },
    'quorvel:api': {
      request: note('request'),
      clearSession: () => {
        calls.push('clearSession');
        throw new Error('the proxy failed');
      },
    },
  } as unknown as HostOps;
  registerIpcHandlers({
    shell: { version: '0.8.3', locale: () => 'ko-KR', handle: (channel, answer) => handlers.set(channel, answer) },
    isTrusted: () => trusted,
    ops,
    streams: [{ stopAll: () => calls.push('stop 1') }, { stopAll: () => calls.push('stop 2') }],
    droppedFiles: { run: async () => [] },
  });
  const send = (channel: string, payload?: unknown) =>
    handlers.get(channel)?.({ page, topFrame: true, documentUrl: 'quorvel://app/', payload });
  return { handlers, calls, ops, send };
}

describe('registerIpcHandlers', () => {
  it('serves every request channel, and none of them to an untrusted sender', async () => {
    const { handlers, send } = setUp(false);
    const channels = [...ALLOWED_CHANNELS, 'quorvel:desktop_capabilities', 'quorvel:import_dropped_files'];
    expect([...handlers.keys()].sort()).toEqual(channels.sort());
    const payload = {
      get op(): string {
        throw new Error('the payload was read');
      },
    };
    for (const channel of channels)
      await expect(send(channel, payload)).rejects.toThrow('Untrusted desktop IPC sender');
  });

  it('hands an operation its arguments and the page that asks', async () => {
    const { send } = setUp();
    expect(await send('quorvel:fs', { op: 'readTextFile', args: { path: 'a' } })).toEqual({
      name: 'readTextFile',
      args: { path: 'a' },
      sender: 7,
    });
    expect(await send('quorvel:code', { op: 'ptyCreate', args: null })).toMatchObject({ args: {} });
  });

  it.each([
    ['quorvel:fs', undefined, 'Blocked fs op: (missing)'],
    ['quorvel:fs', { op: '' }, /^Blocked fs op: $/],
    ['quorvel:fs', { op: 'ReadTextFile' }, 'Blocked fs op: ReadTextFile'],
    ['quorvel:fs', { op: 'constructor' }, 'Blocked fs op: constructor'],
    ['quorvel:code', { op: 'status' }, 'Blocked code op: status'],
    ['quorvel:language_server', {}, 'Blocked language-server op: (missing)'],
    ['quorvel:api', { op: '__proto__' }, 'Blocked api op: __proto__'],
    ['quorvel:app_update', { op: 'install' }, /^Blocked update operation$/],
  ])('refuses on %s the request %j', async (channel, payload, message) => {
    await expect(setUp().send(channel, payload)).rejects.toThrow(message);
  });

  it('passes on what the system refuses in its words, with the code and the path that the host has corrected', async () => {
    const { ops, send } = setUp();
    const failing = (error: Error) => {
      Object.assign(ops['quorvel:fs'], { readTextFile: () => Promise.reject(error) });
      return expect(send('quorvel:fs', { op: 'readTextFile' })).rejects;
    };
    const path = resolve('/none/a.txt');
    const missing = (await stat(path).catch((error: Error) => error)) as Error;
    const { message } = missing;
    await failing(missing).toMatchObject({ message });
    Object.assign(missing, { path: '/games/a.txt' });
    await failing(missing).toMatchObject({ message: message.replace(path, '/games/a.txt') });
    await failing(new Error('NAME_CONFLICT')).toMatchObject({ message: 'NAME_CONFLICT' });
  });

  it('stops the event streams before the session is cleared, also when that fails', async () => {
    const { calls, send } = setUp();
    await send('quorvel:api', { op: 'request' });
    await expect(send('quorvel:api', { op: 'clearSession' })).rejects.toThrow('the proxy failed');
    expect(calls).toEqual(['request', 'stop 1', 'stop 2', 'clearSession']);
  });

  it('tells the page what it runs in', async () => {
    vi.stubEnv('npm_package_version', '');
    const { send } = setUp();
    expect(await send('quorvel:desktop_capabilities')).toEqual({
      bridgeVersion: 1,
      appVersion: '0.8.3',
      capabilities: ['localProjects', 'files', 'terminal', 'code', 'paymentCallback'],
    });
    expect(await send('quorvel:app_environment')).toEqual({
      os: process.platform,
      arch: process.arch,
      app_version: '0.1.0',
      desktop_shell: true,
      locale: 'ko-KR',
    });
    vi.unstubAllEnvs();
  });
});
