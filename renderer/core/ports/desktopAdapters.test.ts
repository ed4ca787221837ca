import { describe, expect, it, vi } from 'vitest';
import { createMemoryAdapters } from '../../withoutHost';
import { invokeDesktop, isDesktop, onApiEvent } from '../desktopBridge';
import { installFakeBridge } from '../testing/fakeBridge';
import { createDesktopAdapters } from './desktopAdapters';

describe('the page without a host', () => {
  it('has no bridge', async () => {
    expect(isDesktop()).toBe(false);
    await expect(invokeDesktop('quorvel:app_environment')).rejects.toThrow('desktop bridge is not available');
    expect(() => onApiEvent(() => {})).toThrow('desktop bridge is not available');
  });

  it('runs programs that end by themselves', async () => {
    vi.useFakeTimers();
    const { processRunner } = createMemoryAdapters();
    const handle = await processRunner.spawn({ processId: 'any' });
    const exit = processRunner.wait(handle);
    expect(await processRunner.isRunning(handle)).toBe(true);
    await vi.advanceTimersByTimeAsync(1500);
    vi.useRealTimers();
    expect(await exit).toBe(0);
    expect(await processRunner.isRunning(handle)).toBe(false);
    expect(await processRunner.wait({ handleId: 'proc_unknown', pid: 1 })).toBe(1);
  });
});

describe('the page with a host', () => {
  it('trusts only the flag of the desktop shell', () => {
    installFakeBridge();
    expect(isDesktop()).toBe(true);
    Object.assign(window.quorvelDesktop ?? {}, { isDesktopShell: 'true' });
    expect(isDesktop()).toBe(false);
  });

  it('hands file operations to it', async () => {
    const host = installFakeBridge(({ op }) => {
      if (op === 'readTextFile') return { contents: 'text' };
      if (op === 'selectDirectory') return { path: null };
      if (op === 'userDataDir') return { path: '/data' };
      throw new Error('Path is outside the allowed scope: /etc');
    });
    const { scopedFs } = createDesktopAdapters();
    expect(await scopedFs.readTextFile('/a')).toBe('text');
    expect(await scopedFs.selectDirectory()).toBeNull();
    expect(await scopedFs.appDataDir()).toBe('/data');
    await expect(scopedFs.delete('/etc')).rejects.toThrow('outside the allowed scope');
    expect(host.calls).toEqual([
      { channel: 'quorvel:fs', op: 'readTextFile', args: { path: '/a', inParts: true } },
      { channel: 'quorvel:fs', op: 'selectDirectory', args: { locale: 'en' } },
      { channel: 'quorvel:fs', op: 'userDataDir', args: {} },
      { channel: 'quorvel:fs', op: 'delete', args: { path: '/etc' } },
    ]);
  });

  it('writes long files in parts, and cuts no character in two', async () => {
    const sent = new Map<string, (string | Uint8Array)[]>();
    const written = new Map<string, (string | Uint8Array)[]>();
    installFakeBridge(({ op, args }) => {
      const { ahead, part, path, contents, bytes } = args as Record<string, string>;
      const before = sent.get(String(ahead)) ?? [];
      if (op === 'sendAhead') sent.set(String(ahead), [...before, part ?? '']);
      else written.set(String(path), [...before, contents ?? bytes ?? '']);
      return { path };
    });
    const { scopedFs } = createDesktopAdapters();
    const text = `한${'😀'.repeat(600_000)}`;
    const bytes = Uint8Array.from({ length: 1_100_000 }, (_, index) => index % 251);
    await Promise.all([
      scopedFs.writeTextFile('/long.json', text),
      scopedFs.writeTextFile('/parts.json', ['[1,', '2,', '3]']),
      scopedFs.writeTextFile('/none.json', []),
      scopedFs.writeFileBytes('/long.glb', bytes),
    ]);
    const decoded = (path: string) => {
      const parts = written.get(path) ?? [];
      return Buffer.concat(parts.map((part) => Buffer.from(part as string)));
    };
    expect(decoded('/long.json').equals(Buffer.from(text))).toBe(true);
    expect(decoded('/parts.json').toString()).toBe('[1,2,3]');
    expect(decoded('/none.json').toString()).toBe('');
    expect(decoded('/long.glb').equals(Buffer.from(bytes))).toBe(true);
    for (const part of [...written.values()].flat()) expect(part.length).toBeLessThanOrEqual(250_000);
  });

  it('sends all that is left of a long file when the page goes', async () => {
    const host = installFakeBridge(() => new Promise(() => {}));
    const { scopedFs } = createDesktopAdapters();
    void scopedFs.writeTextFile('/parts.json', ['[1,', '2,', '3,', '4]']);
    expect(host.calls.map(({ op }) => op)).toEqual(['sendAhead']);
    window.dispatchEvent(new Event('beforeunload'));
    expect(host.calls.map(({ args }) => args.part ?? args.contents)).toEqual(['[1,', '2,', '3,', '4]']);
  });

  it('reads long files and full folders in parts', async () => {
    const rest = { text: ['한', '"]'], bytes: [Uint8Array.of(3, 4), Uint8Array.of(5)], folder: [['b'], ['c']] };
    installFakeBridge(({ op, args }) => {
      if (op === 'readTextFile') return { contents: '["', rest: { name: 'text', length: 3 } };
      if (op === 'readFileBytes') return { bytes: Uint8Array.of(1, 2), rest: { name: 'bytes', length: 3 } };
      if (op === 'listDir') return { entries: ['a'], rest: { name: 'folder', length: 2 } };
      const left = rest[args.name as keyof typeof rest];
      return { part: left.shift(), isLast: left.length === 0 };
    });
    const { scopedFs } = createDesktopAdapters();
    const { readTextFile, readFileBytes, listDir } = scopedFs;
    expect(await Promise.all([readTextFile('/a.json'), readFileBytes('/a.glb'), listDir('/')])).toEqual([
      '["한"]',
      Uint8Array.of(1, 2, 3, 4, 5),
      ['a', 'b', 'c'],
    ]);
  });

  it('fetches an address once for all who need it at the same time', async () => {
    const answers = new Map<string, (file: { path: string; bytes: number }) => void>();
    const host = installFakeBridge(({ op, args }) => {
      const { path = '', sourcePath, targetPath } = args as Record<string, string>;
      if (op === 'downloadToFile') return new Promise((resolve) => answers.set(path, resolve));
      if (sourcePath === '/gone.glb') throw new Error('There is no such file.');
      return { path: targetPath };
    });
    const { scopedFs } = createDesktopAdapters();
    const fetched = () => host.calls.flatMap(({ op, args }) => (op === 'downloadToFile' ? args.path : []));
    const [first, second] = ['/a.glb', '/b.glb'].map((path) => scopedFs.downloadToFile('https://x/a', path));
    await vi.waitFor(() => expect(fetched()).toEqual(['/a.glb']));
    answers.get('/a.glb')?.({ path: '/a.glb', bytes: 7 });
    expect(await Promise.all([first, second])).toEqual([
      { path: '/a.glb', bytes: 7 },
      { path: '/b.glb', bytes: 7 },
    ]);

    const [, third] = ['/gone.glb', '/c.glb'].map((path) => scopedFs.downloadToFile('https://x/a', path));
    await vi.waitFor(() => expect(answers.has('/gone.glb')).toBe(true));
    answers.get('/gone.glb')?.({ path: '/gone.glb', bytes: 7 });
    await vi.waitFor(() => expect(answers.has('/c.glb')).toBe(true));
    answers.get('/c.glb')?.({ path: '/c.glb', bytes: 7 });
    expect(await third).toEqual({ path: '/c.glb', bytes: 7 });
  });

  it('starts the code workbench and no other program', async () => {
    const answers = [
      { launched: true, pid: 42 },
      { launched: false, pid: null, error: 'Not installed' },
    ];
    const host = installFakeBridge(() => answers.shift());
    const { processRunner } = createDesktopAdapters();
    const handle = await processRunner.spawn({ processId: 'quorvel_code', args: ['/project'] });
    expect(handle).toMatchObject({ pid: 42, handleId: expect.stringMatching(/^proc_\d+_/) });
    expect(host.argsOf('launchWorkbench')).toEqual([{ root: '/project' }]);
    expect(await processRunner.isRunning(handle)).toBe(true);
    await expect(processRunner.spawn({ processId: 'quorvel_code' })).rejects.toThrow('Not installed');
    await expect(processRunner.spawn({ processId: 'sh' })).rejects.toThrow('Process not allowlisted: sh');
  });
});
