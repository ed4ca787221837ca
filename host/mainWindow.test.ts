import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it, vi } from 'vitest';
import { MainWindow } from './mainWindow';
import type { PageSender, Shell, ShellWindow, WindowOptions } from './shell/shell';

function fakeShell({ fails = (_url: string): boolean => false } = {}) {
  const opened: string[] = [];
  const loaded: string[] = [];
  const closed: (() => void)[] = [];
  const show = vi.fn();
  let options: WindowOptions | undefined;
  let shown = '';
  const navigated: (() => void)[] = [];
  let crash = () => {};
  const navigate = (url: string) => {
    shown = url;
    for (const listener of navigated) listener();
  };
  const shell = {
    packaged: true,
    appDir: '/app',
    locale: () => 'ko_KR',
    openExternal: async (url: string) => void opened.push(url),
    createWindow: async (given: WindowOptions) => {
      options = given;
      return {
        page: { id: 1 } as PageSender,
        onReadyToShow: (listener: () => void) => listener(),
        onClosed: (listener: () => void) => void closed.push(listener),
        onNavigated: (listener: () => void) => void navigated.push(listener),
        onCrashed: (listener: () => void) => {
          crash = listener;
        },
        url: () => shown,
        allowNextUnload: () => {},
        show,
        load: async (url: string) => {
          loaded.push(url);
          if (fails(url)) throw new Error('ERR_CONNECTION_REFUSED');
          navigate(url);
        },
      } as unknown as ShellWindow;
    },
  } as unknown as Shell;
  return {
    shell,
    opened,
    loaded,
    show,
    navigate,
    crash: () => crash(),
    options: () => options!,
    close: () => {
      for (const listener of closed) listener();
    },
  };
}

it('trusts the application’s page in the top frame of the open window, and nothing else', async () => {
  const { shell, close } = fakeShell();
  const main = new MainWindow({ shell, productUrl: 'quorvel://app/', selfCheck: false });
  const request = { page: { id: 1 } as PageSender, topFrame: true, documentUrl: 'quorvel://app/x', payload: null };
  expect(main.isTrusted(request)).toBe(false);
  const opened = main.open();
  // Long before there is a window: a second one must not be opened.
  expect(main.isOpen).toBe(true);
  await opened;
  expect(main.isTrusted(request)).toBe(true);
  expect(main.isTrusted({ ...request, page: { id: 2 } as PageSender })).toBe(false);
  expect(main.isTrusted({ ...request, topFrame: false })).toBe(false);
  expect(main.isTrusted({ ...request, documentUrl: 'file:///app/resources/connection-error.html' })).toBe(false);
  close();
  expect(main.isTrusted(request)).toBe(false);
  expect(main.isOpen).toBe(false);
});

it('keeps the page on the application and sends web links to the system browser', async () => {
  const { shell, opened, options } = fakeShell();
  await new MainWindow({ shell, productUrl: 'quorvel://app/', selfCheck: false }).open();
  expect(options().onWillNavigate?.('quorvel://app/projects')).toBe(true);
  expect(options().onWillNavigate?.('https://evil.example/')).toBe(false);
  expect(options().onWillNavigate?.('file:///etc/passwd')).toBe(false);
  options().onWindowOpen?.('HTTPS://web.example/help');
  options().onWindowOpen?.('mailto:help@web.example');
  expect(opened).toEqual(['https://evil.example/', 'HTTPS://web.example/help']);
});

it('loads the application again when anything else has taken its place', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  let offline = true;
  const productUrl = 'quorvel://app/';
  const { shell, loaded, navigate } = fakeShell({ fails: (url) => offline && url === productUrl });
  await new MainWindow({ shell, productUrl, selfCheck: false }).open();
  const errorPage = loaded[1]!;
  navigate(errorPage);
  expect(loaded).toEqual([productUrl, errorPage]);
  // The person tries again, still in vain.
  navigate('chrome-error://chromewebdata/');
  await vi.waitFor(() => expect(loaded.slice(2)).toEqual([productUrl, errorPage]));
  offline = false;
  navigate('quorvel://app/projects');
  navigate('blob:https://frame.example/0');
  await vi.waitFor(() => expect(loaded.slice(4)).toEqual([productUrl]));
  warned.mockRestore();
});

it('brings a page that has crashed back to where it was, and to its beginning when it soon crashes again', async () => {
  vi.useFakeTimers({ toFake: ['performance'] });
  vi.spyOn(console, 'warn').mockReturnValue();
  const home = 'quorvel://app/';
  const { shell, loaded, navigate, crash } = fakeShell();
  await new MainWindow({ shell, productUrl: home, selfCheck: false }).open();
  for (const pause of [0, 59_000, 61_000]) {
    vi.advanceTimersByTime(pause);
    navigate('quorvel://app/projects/a');
    const before = loaded.length;
    crash();
    await vi.waitFor(() => expect(loaded.length).toBeGreaterThan(before));
  }
  expect(loaded).toEqual([home, 'quorvel://app/projects/a', home, 'quorvel://app/projects/a']);
  vi.useRealTimers();
});

it('shows the connection-error page in the system’s language when the application doesn’t load', async () => {
  const productUrl = 'http://localhost:5173/';
  const { shell, loaded, show } = fakeShell({ fails: (url) => url === productUrl });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await new MainWindow({ shell, productUrl, selfCheck: false }).open();
  const page = new URL(loaded[1]!);
  expect(fileURLToPath(page)).toBe(resolve('/app/resources/connection-error.html'));
  expect(Object.fromEntries(page.searchParams)).toEqual({
    target: productUrl,
    locale: 'ko',
    title: '서비스에 연결할 수 없습니다',
    detail: '인터넷 연결을 확인한 뒤 다시 시도해 주세요. 로컬 파일은 이 기기에 그대로 보관되어 있습니다.',
    retry: '다시 연결',
  });
  expect(show).toHaveBeenCalled();
});

it('never shows itself in a self-check', async () => {
  const { shell, show } = fakeShell({ fails: (url) => url.startsWith('quorvel:') });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await new MainWindow({ shell, productUrl: 'quorvel://app/', selfCheck: true }).open();
  expect(show).not.toHaveBeenCalled();
});
