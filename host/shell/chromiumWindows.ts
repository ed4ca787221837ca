import { randomUUID } from 'node:crypto';
import { APP_REQUESTS, isServedUrl } from './appAddress';
import type { BridgeServer } from './bridgeServer';
import type { BrowserProcess } from './browserProcess';
import { type BrowserSession, plainUserAgent } from './browserSession';
import { ChromiumWindow, type PageScripts } from './chromiumWindow';
import type { DevToolsClient } from './devtoolsPipe';
import type { Answers } from './pageBridge';
import type { ShellWindow, WindowOptions } from './shell';

interface ChromiumWindowsParts {
  process: BrowserProcess;
  session: BrowserSession;
  server: BridgeServer;
  answers: Answers;
  scripts: PageScripts;
  hidden: boolean;
  declinesDialogs: boolean;
  onAllClosed(): void;
  onActivate(): void;
}

interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
  openerId?: string;
}

interface PausedRequest {
  requestId: string;
  request: { url: string; method: string };
  resourceType: string;
  frameId: string;
  redirectedRequestId?: string;
}

/** What the browser opens when its icon is clicked. */
const NEW_TAB_PAGE = /^(chrome|edge):\/\/(newtab|new-tab-page)\b/;
/** Too early to tell what it will show; the application's own windows begin like this as well. */
const UNDECIDED = /^(about:blank)?$|^data:/;
/** A refused window whose address has not shown by then is closed all the same. */
const REFUSAL_MS = 500;

/** What a window shows until its page has loaded: the application's background, and a mark to know the window by. */
interface Placeholder {
  address: string;
  mark: string;
}

export function placeholder(title: string): Placeholder {
  const mark = randomUUID();
  const text = title.replace(/[&<]/g, (character) => `&#${character.charCodeAt(0)};`);
  const page = `<!doctype html><meta name=mark content=${mark}><title>${text}</title><body style="background:#131019">`;
  return { address: `data:text/html;charset=utf-8,${encodeURIComponent(page)}`, mark };
}

/** All windows of the browser: opens the ones that the application wants, closes the ones that it doesn't. */
export class ChromiumWindows {
  private readonly parts: ChromiumWindowsParts;
  private readonly browser: DevToolsClient;
  /** By target, whose id is also that of the page's top frame. */
  private readonly windows = new Map<string, ChromiumWindow>();
  /** Windows that are being closed because a page was not allowed to open them, with that page's window. */
  private readonly refused = new Map<string, ChromiumWindow>();
  /** Windows that have been asked for, by the mark in their placeholder. */
  private readonly awaited = new Map<string, (targetId: string) => void>();
  private first: Promise<string> | null = null;
  private lastId = 0;

  constructor(parts: ChromiumWindowsParts) {
    this.parts = parts;
    this.browser = parts.process.devtools.browser;
  }

  /** The browser comes with a first window, which the application's first one takes over. */
  async start(firstMark: string): Promise<void> {
    this.first = this.appearance(firstMark);
    const browser = this.browser;
    browser.on<{ targetInfo: TargetInfo }>('Target.targetCreated', ({ targetInfo }) => this.greet(targetInfo));
    browser.on<{ targetInfo: TargetInfo }>('Target.targetInfoChanged', ({ targetInfo }) => this.recognise(targetInfo));
    browser.on<{ targetId: string }>('Target.targetDestroyed', ({ targetId }) => this.forget(targetId));
    browser.on<PausedRequest>('Fetch.requestPaused', (request) => this.route(request));
    await Promise.all([
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Fetch.enable', {
        patterns: [{ urlPattern: APP_REQUESTS }, { urlPattern: '*', resourceType: 'Document' }],
      }),
    ]);
  }

  async open(options: WindowOptions): Promise<ShellWindow> {
    const { process, hidden } = this.parts;
    const targetId = await this.takeTarget(options);
    const { sessionId } = await this.browser.send<{ sessionId: string }>('Target.attachToTarget', {
      targetId,
      flatten: true,
    });
    const devtools = process.devtools.session(sessionId);
    const window = new ChromiumWindow({
      id: ++this.lastId,
      targetId,
      browser: this.browser,
      devtools,
      server: this.parts.server,
      answers: this.parts.answers,
      scripts: this.parts.scripts,
      declinesDialogs: this.parts.declinesDialogs,
      options,
    });
    this.windows.set(targetId, window);
    if (!hidden) await window.fitOnScreen();
    if (options.plainUserAgent && hidden) {
      const { userAgent } = await this.browser.send<{ userAgent: string }>('Browser.getVersion');
      await devtools.send('Emulation.setUserAgentOverride', { userAgent: plainUserAgent(userAgent) });
    }
    return window;
  }

  /** What the pages have asked for so far has arrived. */
  async settle(): Promise<void> {
    await Promise.all([...this.windows.values()].map((window) => window.makeWay()));
  }

  /** The person has started the application once more. */
  focus(): void {
    for (const window of this.windows.values()) window.focus();
  }

  /** The browser has ended, and with it every window. */
  closeAll(): void {
    for (const targetId of [...this.windows.keys()]) this.forget(targetId);
  }

  private async takeTarget({ width, height, title = '' }: WindowOptions): Promise<string> {
    const first = this.first;
    this.first = null;
    if (first) return first;
    const { address, mark } = placeholder(title);
    const { process, hidden } = this.parts;
    if (hidden) {
      const target = { url: address, newWindow: true, width, height };
      return (await this.browser.send<{ targetId: string }>('Target.createTarget', target)).targetId;
    }
    const appearance = this.appearance(mark);
    process.openWindow(address);
    return appearance;
  }

  private appearance(mark: string): Promise<string> {
    return new Promise((resolve) => this.awaited.set(mark, resolve));
  }

  private greet(target: TargetInfo): void {
    if (target.type !== 'page') return;
    const opener = target.openerId ? this.windows.get(target.openerId) : undefined;
    if (opener?.refusesWindows) {
      this.refused.set(target.targetId, opener);
      setTimeout(() => this.closeRefused(target.targetId), REFUSAL_MS).unref();
    }
    this.recognise(target);
  }

  private recognise({ targetId, type, url, openerId }: TargetInfo): void {
    if (type !== 'page' || this.windows.has(targetId)) return;
    for (const [mark, resolve] of this.awaited) {
      if (!url.includes(mark)) continue;
      this.awaited.delete(mark);
      resolve(targetId);
    }
    if (openerId || !this.isForeign(url)) return;
    // Not opened by a page either: the browser's shortcuts, menus and dropped links open windows with address bar and
    // settings, on the application's profile.
    this.browser.tell('Target.closeTarget', { targetId });
    if (NEW_TAB_PAGE.test(url)) this.parts.onActivate();
  }

  /** Whether an address is none that the application, or somebody who develops it, opens in a window of its own. */
  private isForeign(url: string): boolean {
    if (UNDECIDED.test(url)) return false;
    return !url.startsWith('devtools:') || ![...this.windows.values()].some((window) => window.hasDevTools);
  }

  private forget(targetId: string): void {
    this.refused.delete(targetId);
    const window = this.windows.get(targetId);
    if (!window) return;
    this.windows.delete(targetId);
    window.handleClosed();
    if (this.windows.size === 0) this.parts.onAllClosed();
  }

  private closeRefused(targetId: string): void {
    if (this.refused.delete(targetId)) this.browser.tell('Target.closeTarget', { targetId });
  }

  /** Every request for the application's scheme, and every request for a document, waits here for a decision. */
  private route({
    requestId,
    request: { url, method },
    resourceType,
    frameId,
    redirectedRequestId,
  }: PausedRequest): void {
    const refuse = (errorReason: string) => this.browser.tell('Fetch.failRequest', { requestId, errorReason });
    const opener = this.refused.get(frameId);
    if (opener) {
      refuse('Aborted');
      this.closeRefused(frameId);
      opener.refuseWindow(url);
      return;
    }
    const window = resourceType === 'Document' ? this.windows.get(frameId) : undefined;
    const verdict = window?.judgeDocument(url, redirectedRequestId !== undefined) ?? 'go';
    if (verdict !== 'go') {
      refuse(verdict);
      return;
    }
    const go = () => {
      if (isServedUrl(url)) void this.parts.session.answer(requestId, url, method);
      else this.browser.tell('Fetch.continueRequest', { requestId });
    };
    if (window) void window.makeWay().then(go);
    else go();
  }
}
