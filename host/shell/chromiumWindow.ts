import { toAppUrl, toBrowserUrl } from './appAddress';
import type { BridgeServer } from './bridgeServer';
import type { DevToolsClient } from './devtoolsPipe';
import { fittingBounds } from './fittingBounds';
import { type Answers, PageBridge } from './pageBridge';
import { HOST_BINDING, ISOLATED_WORLD, type WindowSettings } from './pageWorlds';
import type { PageSender, ShellWindow, WindowOptions } from './shell';

export interface PageScripts {
  isolated: string;
  page: string;
}

interface ChromiumWindowParts {
  id: number;
  /** Also the id of the page's top frame. */
  targetId: string;
  browser: DevToolsClient;
  devtools: DevToolsClient;
  server: BridgeServer;
  answers: Answers;
  scripts: PageScripts;
  /** Nobody sees the window, and no test drives it: the page's dialogs are declined. */
  declinesDialogs: boolean;
  options: WindowOptions;
}

interface Frame {
  id: string;
  parentId?: string;
  loaderId: string;
  url: string;
  urlFragment?: string;
}

/** How long the user's hand must rest before a window that was made too small grows back. */
const RESIZE_PAUSE_MS = 250;

/** One window of the browser, with one page. */
export class ChromiumWindow implements ShellWindow {
  readonly page: PageSender;
  readonly targetId: string;
  /** Everything is in place for the first document. Its request may be under way before, its answer not. */
  readonly prepared: Promise<void>;
  private readonly parts: ChromiumWindowParts;
  private readonly client: DevToolsClient;
  private readonly bridge: PageBridge;
  private readonly documentUrls = new Map<string, string>();
  private readonly closedListeners = new Set<() => void>();
  private readonly topNavigationListeners = new Set<() => void>();
  private readonly documentGoneListeners = new Set<() => void>();
  private readonly unloadConfirmedListeners = new Set<() => void>();
  private readonly navigatedListeners: Array<(url: string) => void> = [];
  private readonly readyListeners: Array<() => void> = [];
  private readonly crashedListeners: Array<() => void> = [];
  private closed = false;
  private ready = false;
  /** The address that the host itself is loading: no guard is asked about it. */
  private hostLoad: string | null = null;
  /** A navigation was announced whose document has not arrived yet. */
  private announced = false;
  /** The person has let the page go with what isn't saved. It may stay all the same: not every navigation is allowed. */
  private unloadConfirmed = false;
  private loadedDocument = '';
  private readonly loadListeners = new Set<() => void>();
  private allowsUnload = false;
  private offline = false;
  private resizeTimer: NodeJS.Timeout | undefined;

  constructor(parts: ChromiumWindowParts) {
    this.parts = parts;
    this.targetId = parts.targetId;
    this.client = parts.devtools;
    this.page = {
      id: parts.id,
      isDestroyed: () => this.closed,
      onDestroyed: (listener) => subscribe(this.closedListeners, listener),
      onTopNavigation: (listener) => subscribe(this.topNavigationListeners, listener),
      onDocumentGone: (listener) => subscribe(this.documentGoneListeners, listener),
      onUnloadConfirmed: (listener) => subscribe(this.unloadConfirmedListeners, listener),
      send: (channel, payload) => {
        if (parts.options.isTrusted?.(this.url()) ?? true) this.bridge.send(channel, payload);
      },
      caughtUp: () => this.bridge.caughtUp(),
    };
    this.bridge = new PageBridge({
      devtools: parts.devtools,
      server: parts.server,
      answers: parts.answers,
      page: this.page,
      topFrameId: parts.targetId,
      documentUrl: (frameId) => this.documentUrls.get(frameId) ?? '',
      onTopGone: () => {
        for (const listener of [...this.documentGoneListeners]) listener();
      },
      onNavigate: (url) => {
        if (this.allows(url)) this.client.tell('Page.navigate', { url: toBrowserUrl(url) });
      },
      onOpenWindow: (url) => this.refuseWindow(url),
    });
    this.listen();
    this.prepared = this.prepare();
    // The window was closed meanwhile.
    this.prepared.catch(() => {});
  }

  private async prepare(): Promise<void> {
    const { options, scripts } = this.parts;
    const settings: WindowSettings = {
      bridge: options.bridge,
      devTools: options.devTools,
      guardsNavigation: options.onWillNavigate !== undefined,
      refusesWindows: options.onWindowOpen !== undefined,
    };
    const withSettings = (script: string) => `{const windowSettings=${JSON.stringify(settings)};${script}}`;
    const needsHost = settings.bridge || settings.guardsNavigation || settings.refusesWindows;
    const steps: Array<[method: string, params?: object]> = [
      ['Inspector.enable'],
      ['Page.enable'],
      ['Page.setLifecycleEventsEnabled', { enabled: true }],
      ['Page.addScriptToEvaluateOnNewDocument', { source: withSettings(scripts.isolated), worldName: ISOLATED_WORLD }],
    ];
    if (needsHost) {
      steps.push(
        ['Runtime.enable'],
        // No stack traces for DevTools: for their line numbers the browser would parse the whole program once more.
        ['Runtime.setMaxCallStackSizeToCapture', { size: 0 }],
        ['Runtime.addBinding', { name: HOST_BINDING, executionContextName: ISOLATED_WORLD }],
        ['Page.addScriptToEvaluateOnNewDocument', { source: withSettings(scripts.page) }],
      );
    }
    const { width, height } = options;
    await Promise.all([
      this.setBounds({ width, height }),
      ...steps.map(([method, params]) => this.client.send(method, params)),
    ]);
  }

  url(): string {
    return toAppUrl(this.documentUrls.get(this.targetId) ?? '');
  }

  async load(url: string): Promise<void> {
    const target = toBrowserUrl(url);
    // Local files and inline documents come without a request that could wait.
    if (!target.startsWith('http')) await this.prepared;
    this.hostLoad = new URL(target).href.replace(/#.*/s, '');
    this.announced = false;
    try {
      const { loaderId, errorText } = await this.client.send<{ loaderId?: string; errorText?: string }>(
        'Page.navigate',
        { url: target },
      );
      if (errorText) {
        // The browser answers a moment before it is ready for the next navigation.
        await this.client.send('Page.getFrameTree');
        throw new Error(`${url} did not load: ${errorText}`);
      }
      // Without a loader only the fragment has changed.
      if (!loaderId) return;
      if (this.loadedDocument !== loaderId) await this.nextLoad();
      // The page can't go back to what the window showed before the application put it there.
      this.client.tell('Page.resetNavigationHistory');
    } finally {
      this.hostLoad = null;
    }
  }

  show(): void {
    this.focus();
  }

  focus(): void {
    this.client.tell('Page.bringToFront');
  }

  close(): void {
    // Chromium refuses while the page changes documents.
    const askAgain = () => setTimeout(() => this.close(), 50);
    if (!this.closed) this.client.send('Page.close').catch(askAgain);
  }

  onReadyToShow(listener: () => void): void {
    this.readyListeners.push(listener);
  }

  onClosed(listener: () => void): void {
    this.closedListeners.add(listener);
  }

  onNavigated(listener: (url: string) => void): void {
    this.navigatedListeners.push(listener);
  }

  onCrashed(listener: () => void): void {
    this.crashedListeners.push(listener);
  }

  allowNextUnload(): void {
    this.allowsUnload = true;
  }

  devtools(method: string, params?: object): Promise<unknown> {
    if (method === 'Network.emulateNetworkConditions') this.offline = (params as { offline: boolean }).offline;
    return this.client.send(method, params);
  }

  /** The request for a new document in the top frame, or a redirect of one: may it go on? */
  judgeDocument(url: string, redirected: boolean): 'go' | 'Aborted' | 'InternetDisconnected' {
    const startedByHost = this.hostLoad === url && !redirected;
    if (!startedByHost && !this.allows(url)) {
      this.unloadConfirmed = false;
      return 'Aborted';
    }
    if (!redirected) this.announce();
    return this.offline && url.startsWith('http') ? 'InternetDisconnected' : 'go';
  }

  /** The next document may come: all is in place for it, and nothing that its predecessor asked for is still on its way. */
  async makeWay(): Promise<void> {
    await Promise.allSettled([this.prepared, this.bridge.settle()]);
  }

  get hasDevTools(): boolean {
    return this.parts.options.devTools;
  }

  get refusesWindows(): boolean {
    return this.parts.options.onWindowOpen !== undefined;
  }

  refuseWindow(url: string): void {
    this.parts.options.onWindowOpen?.(toAppUrl(url));
  }

  /** The browser has closed the page. */
  handleClosed(): void {
    if (this.closed) return;
    this.closed = true;
    clearTimeout(this.resizeTimer);
    this.bridge.close();
    this.tellUnloadConfirmed();
    for (const listener of [...this.closedListeners]) listener();
  }

  private nextLoad(): Promise<void> {
    return new Promise((resolve, reject) => {
      const stopWaiting = subscribe(this.closedListeners, () => reject(new Error('The window was closed.')));
      this.loadListeners.add(() => {
        stopWaiting();
        resolve();
      });
    });
  }

  private allows(url: string): boolean {
    return this.parts.options.onWillNavigate?.(toAppUrl(url)) ?? true;
  }

  private tellUnloadConfirmed(): void {
    if (this.unloadConfirmed) for (const listener of [...this.unloadConfirmedListeners]) listener();
    this.unloadConfirmed = false;
  }

  private announce(): void {
    this.announced = true;
    this.tellUnloadConfirmed();
    for (const listener of [...this.topNavigationListeners]) listener();
  }

  private listen(): void {
    const { devtools, options, declinesDialogs } = this.parts;
    devtools.on<{ frame: Frame }>('Page.frameNavigated', ({ frame }) => {
      const url = frame.url + (frame.urlFragment ?? '');
      this.documentUrls.set(frame.id, url);
      if (frame.parentId) return;
      this.allowsUnload = false;
      // Local files and inline documents arrive without a request that could be judged.
      if (!this.announced) this.announce();
      this.announced = false;
      this.tellNavigated(url);
    });
    devtools.on<{ frameId: string; url: string }>('Page.navigatedWithinDocument', ({ frameId, url }) => {
      this.documentUrls.set(frameId, url);
      this.tellNavigated(url);
    });
    devtools.on<{ frameId: string }>('Page.frameDetached', ({ frameId }) => this.documentUrls.delete(frameId));
    devtools.on<{ frameId: string; loaderId: string; name: string }>(
      'Page.lifecycleEvent',
      ({ frameId, loaderId, name }) => {
        // Stale: this document is about to go.
        if (frameId !== this.targetId || this.announced) return;
        if (name === 'load') {
          this.loadedDocument = loaderId;
          for (const listener of this.loadListeners) listener();
          this.loadListeners.clear();
        }
        if ((name === 'firstPaint' || name === 'load') && this.documentUrls.has(frameId)) this.tellReady();
      },
    );
    /** A question that only the person can answer. */
    let asksAboutUnload = false;
    devtools.on<{ type: string }>('Page.javascriptDialogOpening', ({ type }) => {
      const allowed = type === 'beforeunload' && this.allowsUnload;
      const isAnswered = allowed || declinesDialogs;
      asksAboutUnload = type === 'beforeunload' && !isAnswered;
      if (isAnswered) devtools.tell('Page.handleJavaScriptDialog', { accept: allowed });
    });
    devtools.on<{ result: boolean }>('Page.javascriptDialogClosed', ({ result }) => {
      if (asksAboutUnload) this.unloadConfirmed = result;
      asksAboutUnload = false;
    });
    devtools.on('Inspector.targetCrashed', () => {
      // The next document doesn't wait for one that is gone.
      this.bridge.close();
      for (const listener of this.crashedListeners) listener();
    });
    const { minWidth = 0, minHeight = 0 } = options;
    if (minWidth || minHeight) {
      devtools.on('Page.frameResized', () => {
        clearTimeout(this.resizeTimer);
        this.resizeTimer = setTimeout(() => void this.keepMinimumSize(minWidth, minHeight), RESIZE_PAUSE_MS);
      });
    }
  }

  private tellNavigated(url: string): void {
    for (const listener of this.navigatedListeners) listener(toAppUrl(url));
  }

  private tellReady(): void {
    if (this.ready) return;
    this.ready = true;
    for (const listener of this.readyListeners) listener();
  }

  /** Small screens, and those with wide task bars, have no room for the size that the window was asked in. */
  async fitOnScreen(): Promise<void> {
    try {
      type Free = { result: { value: { width: number; height: number } } };
      const { result } = await this.parts.devtools.send<Free>('Runtime.evaluate', {
        expression: '({ width: screen.availWidth, height: screen.availHeight })',
        returnByValue: true,
      });
      const fitting = fittingBounds(await this.bounds(), result.value);
      if (!fitting) return;
      const { isMaximized, ...size } = fitting;
      await this.setBounds(size);
      if (isMaximized) await this.setBounds({ windowState: 'maximized' });
    } catch {
      // The window was closed meanwhile.
    }
  }

  private async bounds(): Promise<{ width: number; height: number; windowState: string }> {
    const { bounds } = await this.parts.browser.send<{
      bounds: { width: number; height: number; windowState: string };
    }>('Browser.getWindowForTarget', { targetId: this.targetId });
    return bounds;
  }

  private async keepMinimumSize(minWidth: number, minHeight: number): Promise<void> {
    try {
      const bounds = await this.bounds();
      const width = Math.max(bounds.width, minWidth);
      const height = Math.max(bounds.height, minHeight);
      const tooSmall = width !== bounds.width || height !== bounds.height;
      if (tooSmall && bounds.windowState === 'normal') await this.setBounds({ width, height });
    } catch {
      // The window was closed meanwhile.
    }
  }

  private async setBounds(bounds: { width: number; height: number } | { windowState: 'maximized' }): Promise<void> {
    try {
      const { windowId } = await this.parts.browser.send<{ windowId: number }>('Browser.getWindowForTarget', {
        targetId: this.targetId,
      });
      await this.parts.browser.send('Browser.setWindowBounds', { windowId, bounds });
    } catch {
      // The window was closed meanwhile.
    }
  }
}

function subscribe(listeners: Set<() => void>, listener: () => void): () => void {
  // A wrapper of its own, so that the same function can be subscribed twice.
  const entry = () => listener();
  listeners.add(entry);
  return () => void listeners.delete(entry);
}
