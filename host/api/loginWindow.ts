// Shows the web site's own sign-in page in a window of its own. The window shares the browser profile, so the cookies of
// a successful sign-in are the ones that backend requests carry.
import type { LoginWindowOps, LoginWindowResult } from '../../shared/bridge';
import { nativeLocale, nativeMessages } from '../nativeTexts';
import type { OpHandlers } from '../ops';
import type { Shell, ShellWindow } from '../shell/shell';

interface OpenWindow {
  window: Promise<ShellWindow>;
  result: Promise<LoginWindowResult>;
}

export class AuthWindowManager {
  private readonly shell: Pick<Shell, 'createWindow' | 'locale' | 'packaged'>;
  private current: OpenWindow | null = null;

  constructor(shell: Pick<Shell, 'createWindow' | 'locale' | 'packaged'>) {
    this.shell = shell;
  }

  readonly ops: OpHandlers<LoginWindowOps> = {
    openLoginWindow: ({ url, successUrlPrefix, excludeUrlPrefix, locale }) => {
      if (this.current) {
        // The result reports a window that could not be opened.
        this.current.window.then((window) => window.focus()).catch(() => {});
        return this.current.result;
      }
      const address = typeof url === 'string' ? url : '';
      if (!/^https?:$/.test(new URL(address).protocol)) throw new Error(`Blocked login window URL: ${address}`);
      const isSuccess = (shown: string) => beginsWith(shown, successUrlPrefix) && !beginsWith(shown, excludeUrlPrefix);

      // Without `onWindowOpen` the page may open windows of its own, as identity providers do.
      const window = this.shell.createWindow({
        width: 480,
        height: 720,
        title: nativeMessages[nativeLocale(locale ?? this.shell.locale())].loginTitle,
        show: true,
        bridge: false,
        devTools: !this.shell.packaged,
        plainUserAgent: true,
      });
      const result = signIn(window, address, isSuccess).finally(() => {
        this.current = null;
      });
      this.current = { window, result };
      return result;
    },
  };
}

/** Settles when the window has closed: by itself on a success address, or by the person. */
async function signIn(
  opening: Promise<ShellWindow>,
  url: string,
  isSuccess: (shown: string) => boolean,
): Promise<LoginWindowResult> {
  const window = await opening;
  let completed = false;
  const closed = new Promise<void>((resolve) => window.onClosed(resolve));
  window.onNavigated((shown) => {
    if (completed || !isSuccess(shown)) return;
    completed = true;
    window.allowNextUnload();
    window.close();
  });
  window.load(url).catch(() => {}); // the window shows the failure until the person closes it
  await closed;
  return { completed };
}

/** An empty prefix matches nothing. */
const beginsWith = (address: string, prefix: unknown): boolean =>
  typeof prefix === 'string' && prefix !== '' && address.startsWith(prefix);
