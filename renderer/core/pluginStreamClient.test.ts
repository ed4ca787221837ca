import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setCurrentLanguage } from '../text';
import { PluginStreamClient } from './pluginStreamClient';
import { installFakeBridge } from './testing/fakeBridge';
import { gate } from './testing/gate';

const LOCALES = {
  items: ['en-US', 'ko-KR', 'fr-CA'].map((code) => ({
    code,
    displayName: code,
    isActive: true,
    isDefault: false,
    sortOrder: null,
  })),
};

const API_EVENT = 'quorvel:api_event';

function installHost(answer: (op: string) => unknown = () => undefined) {
  return installFakeBridge(({ op }) =>
    op === 'request' ? { status: 200, statusText: '', bodyText: JSON.stringify(LOCALES) } : answer(op),
  );
}

const streamOps = ({ calls }: ReturnType<typeof installHost>) =>
  calls.filter(({ op }) => op.startsWith('sse')).map(({ op, args }) => [op, args.locale]);

/** Lets everything run that needs no timer. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

const warn = vi.spyOn(console, 'warn');
beforeEach(() => {
  warn.mockReset().mockImplementation(() => {});
});
afterEach(() => setCurrentLanguage('en'));

describe('PluginStreamClient', () => {
  it('runs starts and stops one after another', async () => {
    const host = installHost();
    const stream = new PluginStreamClient();
    await stream.stop();
    await Promise.all([stream.ensureStarted(), stream.ensureStarted(), stream.stop(), stream.ensureStarted()]);
    expect(streamOps(host)).toEqual([
      ['sseStart', 'en-US'],
      ['sseStop', undefined],
      ['sseStart', 'en-US'],
    ]);
    expect(host.listenerCount(API_EVENT)).toBe(1);
    await stream.stop();
    expect(host.listenerCount(API_EVENT)).toBe(0);
  });

  it('starts again after a failure, and fails without the desktop shell', async () => {
    const stream = new PluginStreamClient();
    await expect(stream.ensureStarted()).rejects.toThrow('requires the desktop shell');
    let refused = true;
    const host = installHost((op) => {
      if (op === 'configure' && refused) throw new Error('not yet');
    });
    await expect(stream.ensureStarted()).rejects.toThrow('not yet');
    refused = false;
    await stream.ensureStarted();
    expect(streamOps(host)).toEqual([['sseStart', 'en-US']]);
    expect(host.listenerCount(API_EVENT)).toBe(1);
    await stream.stop();
  });

  it('has the language that is current once it runs, and only the newest after that', async () => {
    const start = gate();
    const host = installHost((op) => (op === 'sseStart' ? start.passed : undefined));
    const stream = new PluginStreamClient();
    const started = stream.ensureStarted();
    await vi.waitFor(() => expect(streamOps(host)).toEqual([['sseStart', 'en-US']]));
    setCurrentLanguage('fr-CA');
    start.open();
    await started;
    await settled();
    expect(streamOps(host).slice(1)).toEqual([['sseSetLocale', 'fr-CA']]);

    setCurrentLanguage('en');
    setCurrentLanguage('ko');
    await settled();
    expect(streamOps(host).slice(2)).toEqual([['sseSetLocale', 'ko-KR']]);

    await stream.stop();
    setCurrentLanguage('en');
    await settled();
    expect(streamOps(host).slice(3)).toEqual([['sseStop', undefined]]);
  });

  it('hands on what it can read, past broken messages and broken listeners', async () => {
    const host = installHost();
    const stream = new PluginStreamClient();
    const events: unknown[] = [];
    const opened = vi.fn();
    stream.subscribe(() => {
      throw new Error('broken listener');
    });
    const unsubscribe = stream.subscribe((event) => events.push(event));
    stream.subscribeConnection(opened);
    await stream.ensureStarted();

    const broken = 'x'.repeat(1000);
    const completed = { status: 'completed', work_channel_id: 7 };
    host.emit(API_EVENT, { type: 'message', data: broken });
    host.emit(API_EVENT, { type: 'message', data: JSON.stringify(completed) });
    for (const state of ['open', 'reconnecting', 'open', 'closed'] as const) {
      host.emit(API_EVENT, { type: 'status', state });
    }
    unsubscribe();
    host.emit(API_EVENT, { type: 'message', data: JSON.stringify(completed) });

    expect(events).toEqual([completed]);
    expect(opened).toHaveBeenCalledTimes(2);
    expect(warn.mock.calls[0]).toEqual(['Unrecognized SSE payload ignored.', expect.any(Error), 'x'.repeat(400)]);
    expect(warn.mock.calls[1]?.[0]).toBe('Plugin stream listener failed.');
    await stream.stop();
  });
});
