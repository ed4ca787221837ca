/*
 * Drives the login window through a simulated shell: `setUp` keeps the listeners that the manager
 * registers, and the tests call them to navigate or close the window. They are registered only
 * once `createWindow` has settled, so a test waits for `load`, which comes after them, before it
 * shows an address.
 */
import { describe, expect, it, vi } from 'vitest';
import type { PageSender, ShellWindow, WindowOptions } from '../shell/shell';
import { AuthWindowManager } from './loginWindow';

const page = {} as PageSender;
/**
 * The success prefix matches the login page itself too; `excludeUrlPrefix` is what keeps `/auth`
 * from passing as success.
 */
const site = { url: 'https://quorvel.example/auth/login', successUrlPrefix: 'https://quorvel.example/' };

function setUp() {
  let navigated = (_url: string) => {};
  let closed = () => {};
  const window = {
    focus: vi.fn(),
    load: vi.fn(async () => {}),
    allowNextUnload: vi.fn(),
    close: vi.fn(() => closed()),
    onNavigated: (listener: typeof navigated) => {
      navigated = listener;
    },
    onClosed: (listener: typeof closed) => {
      closed = listener;
    },
  };
  const createWindow = vi.fn(async (_options: WindowOptions) => window as unknown as ShellWindow);
  const { ops } = new AuthWindowManager({ createWindow, locale: () => 'ko_KR', packaged: true });
  return {
    window,
    createWindow,
    // `openLoginWindow` throws at once on a blocked address; the async wrapper makes that a
    // rejection.
    open: async (args: Parameters<typeof ops.openLoginWindow>[0]) => ops.openLoginWindow(args, page),
    show: (url: string) => navigated(url),
    closeByHand: () => closed(),
  };
}

describe('AuthWindowManager', () => {
  it('closes itself on a success address and tells everybody who waits', async () => {
    const { open, show, window, createWindow } = setUp();
    const first = open({ ...site, excludeUrlPrefix: 'https://quorvel.example/auth' });
    // Joins the window that is being opened: its own address is neither checked nor loaded, and
    // the window is focused instead.
    const second = open({ url: 'https://ignored.example/' });
    await vi.waitFor(() => expect(window.load).toHaveBeenCalledWith(site.url));
    show('https://accounts.example/');
    // Begins with the success prefix but also with the excluded one, so the window stays.
    show('https://quorvel.example/auth/native');
    expect(window.close).not.toHaveBeenCalled();
    show('https://quorvel.example/?signed-in');
    expect(await Promise.all([first, second])).toEqual([{ completed: true }, { completed: true }]);
    expect(window.focus).toHaveBeenCalledOnce();
    expect(createWindow.mock.calls).toEqual([
      [expect.objectContaining({ title: 'Quorvel에 로그인', bridge: false, devTools: false, plainUserAgent: true })],
    ]);
  });

  it('stays open when its page fails to load, until the person closes it', async () => {
    const { open, show, closeByHand, window } = setUp();
    window.load.mockRejectedValue(new Error('offline'));
    const result = open({ url: site.url });
    await vi.waitFor(() => expect(window.load).toHaveBeenCalled());
    // No success prefix was given, so no address completes the sign-in.
    show('https://quorvel.example/');
    closeByHand();
    expect(await result).toEqual({ completed: false });
  });

  it('opens web pages only, and again after a window could not be made', async () => {
    const { open, createWindow } = setUp();
    await expect(open({ url: 'file:///etc/passwd' })).rejects.toThrow('Blocked login window URL: file:///etc/passwd');
    await expect(open({})).rejects.toThrow('Invalid URL');
    expect(createWindow).not.toHaveBeenCalled();
    createWindow.mockRejectedValue(new Error('no display'));
    await expect(open(site)).rejects.toThrow('no display');
    await expect(open(site)).rejects.toThrow('no display');
    // Both calls fail alike; the second creation shows that the failed window was forgotten, not
    // its result handed out again.
    expect(createWindow).toHaveBeenCalledTimes(2);
  });
});
