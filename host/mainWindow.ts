import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { errorMessage } from '../shared/errorMessage';
import { nativeLocale, nativeMessages } from './nativeTexts';
import type { BridgeRequest, Shell, ShellWindow } from './shell/shell';
import { isTrustedDocument } from './urlPolicy';

/** Against a crash loop: a page that crashes again so soon isn't led back to where it was. */
const CRASHES_AGAIN_MS = 60_000;

interface MainWindowOptions {
  shell: Shell;
  productUrl: string;
  /** Never shown then. */
  selfCheck: boolean;
}

/** The one window of the application: opens it, keeps its page on the application, and knows who speaks for it. */
export class MainWindow {
  private readonly shell: Shell;
  private readonly productUrl: string;
  private readonly selfCheck: boolean;
  private window: ShellWindow | null = null;
  private opening = false;
  private loading = false;
  private lastCrash = Number.NEGATIVE_INFINITY;

  constructor({ shell, productUrl, selfCheck }: MainWindowOptions) {
    this.shell = shell;
    this.productUrl = productUrl;
    this.selfCheck = selfCheck;
  }

  /** Also while the window is still being made, so that a second click on the application's icon opens no second one. */
  get isOpen(): boolean {
    return this.opening || this.window !== null;
  }

  /** Only the window's own top frame may ask for anything, and only while it shows the application's page. */
  readonly isTrusted = (request: BridgeRequest): boolean =>
    this.window !== null &&
    request.page.id === this.window.page.id &&
    request.topFrame &&
    this.isProduct(request.documentUrl);

  /** Settles once the application, or the connection-error page in its place, has loaded. */
  async open(): Promise<ShellWindow> {
    this.opening = true;
    const window = await this.createWindow().finally(() => {
      this.opening = false;
    });
    this.window = window;
    window.onClosed(() => {
      if (this.window === window) this.window = null;
    });
    if (!this.selfCheck) window.onReadyToShow(() => window.show());
    window.onNavigated(() => this.keepOnProduct(window));
    if (!this.selfCheck) window.onCrashed(() => this.bringBack(window));
    await this.load(window);
    return window;
  }

  /** False when the connection-error page is showing instead of the application. */
  async load(window: ShellWindow, url = this.productUrl): Promise<boolean> {
    let loaded = false;
    this.loading = true;
    try {
      loaded = await loadProductWindow(this.shell, window, url);
      if (!loaded && !this.selfCheck) window.show();
    } catch (error) {
      // A window that was closed while it loaded has nothing left to show.
      if (this.window === window) throw error;
    } finally {
      this.loading = false;
    }
    // The window may have been led away while the page was still loading.
    this.keepOnProduct(window);
    return loaded;
  }

  /**
   * A foreign frame can lead the whole window to a document of its own, such as `blob:` or `about:blank`, without a request
   * that the guard would see; and a page that the person tries again may fail to load.
   */
  private keepOnProduct(window: ShellWindow): void {
    if (this.window !== window || this.loading) return;
    const url = window.url();
    if (this.isProduct(url) || url.startsWith(connectionErrorPage(this.shell).href)) return;
    console.warn('The window was led away from the application.');
    window.allowNextUnload();
    this.load(window).catch(console.error);
  }

  /** Loads the page again after a crash. */
  private bringBack(window: ShellWindow): void {
    const now = performance.now();
    const isFirst = now - this.lastCrash > CRASHES_AGAIN_MS;
    this.lastCrash = now;
    const url = window.url();
    console.warn(`The page has crashed: ${url}`);
    this.load(window, isFirst && this.isProduct(url) ? url : this.productUrl).catch(console.error);
  }

  private readonly isProduct = (url: string) => isTrustedDocument(url, this.productUrl);

  private createWindow(): Promise<ShellWindow> {
    return this.shell.createWindow({
      width: 1440,
      height: 900,
      minWidth: 960,
      minHeight: 640,
      title: 'QUORVEL',
      show: false,
      bridge: true,
      devTools: !this.shell.packaged,
      onWillNavigate: (url) => {
        if (this.isProduct(url)) return true;
        this.openInBrowser(url);
        return false;
      },
      isTrusted: this.isProduct,
      onWindowOpen: (url) => this.openInBrowser(url),
    });
  }

  private openInBrowser(url: string): void {
    if (!/^https?:/i.test(url)) return;
    this.shell.openExternal(url).catch((error: unknown) => console.warn('The system browser did not open.', error));
  }
}

const connectionErrorPage = ({ appDir }: Pick<Shell, 'appDir'>): URL =>
  pathToFileURL(join(appDir, 'resources', 'connection-error.html'));

async function loadProductWindow(
  shell: Pick<Shell, 'appDir' | 'locale'>,
  window: Pick<ShellWindow, 'load'>,
  productUrl: string,
): Promise<boolean> {
  try {
    await window.load(productUrl);
    return true;
  } catch (error) {
    console.warn(errorMessage(error));
  }
  const locale = nativeLocale(shell.locale());
  const texts = nativeMessages[locale];
  const page = connectionErrorPage(shell);
  page.search = new URLSearchParams({
    target: productUrl,
    locale,
    title: texts.connectionTitle,
    detail: texts.connectionDetail,
    retry: texts.retryConnection,
  }).toString();
  await window.load(page.href);
  return false;
}
