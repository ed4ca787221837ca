// What everything above the shell layer may ask of the desktop: windows, the one browser profile, the bridge,
// dialogs and the system browser. host/shell/ answers it with the Chromium that the computer has; the rest of the
// host would run unchanged on another answer.
import type { BodyInit, Response } from 'undici';

export interface Shell {
  readonly packaged: boolean;
  readonly version: string;
  /** Holds dist/ and resources/. */
  readonly appDir: string;
  /** Runtimes that come with a packaged application. */
  readonly resourcesDir: string;
  /** May be set only before start(); the browser profile lies in a subfolder that file operations can't reach. */
  userDataDir: string;
  /** The browser profile's folder, below userDataDir. */
  readonly profileDir: string;
  /** System locale tag, usable before start(). */
  locale(): string;
  /** selfCheck: never visible, no throttling. Rejects if the profile is in use. */
  start(options: { selfCheck: boolean }): Promise<void>;
  /** The one profile, shared by all windows. */
  readonly session: PartitionSession;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  /** The Origin header that a page at this address really sends. */
  pageOrigin(url: string): string;
  /** A throw rejects the page's promise with its message. */
  handle(channel: string, answer: (request: BridgeRequest) => unknown): void;
  /** The system's folder dialog; null when cancelled. Replaceable in tests. */
  pickFolder: (options: { title: string }) => Promise<string | null>;
  /** The system browser; the address travels in an argument list, never in a command line. */
  openExternal(url: string): Promise<void>;
  revealItem(path: string): Promise<void>;
  /** Also when Chromium ends by itself. */
  onAllWindowsClosed(listener: () => void): void;
  /** macOS Dock. */
  onActivate(listener: () => void): void;
  /** Once, synchronous, also on SIGINT and SIGTERM. */
  onBeforeQuit(listener: () => void): void;
  /** The pages are gone: what they left to be done is waited for, but not for ever. */
  onPagesGone(finish: () => Promise<unknown>): void;
  /** Runs onBeforeQuit, then ends Chromium and Node. A failure's code counts also when the end has already begun. */
  quit(code?: number): void;
  /** Ends at once. */
  exit(code: number): void;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  title?: string;
  /** false: an empty window in the application's colour until the page has painted, and nothing where the shell is hidden. */
  show: boolean;
  /** Never in the sign-in window. */
  bridge: boolean;
  /** false: F12, F5 and Ctrl+R do nothing of the browser's. */
  devTools: boolean;
  plainUserAgent?: boolean;
  /** Top frame only, navigations that the page starts, and each redirect; false cancels. */
  onWillNavigate?: (url: string) => boolean;
  /** When given, events reach only a top document that it accepts. A frame can put another in the page's place. */
  isTrusted?: (url: string) => boolean;
  /** When given, every new window is refused. */
  onWindowOpen?: (url: string) => void;
}

export interface ShellWindow {
  readonly page: PageSender;
  /** In app-scheme form. */
  url(): string;
  /** App scheme, http(s), file or data; rejects on any load failure. */
  load(url: string): Promise<void>;
  show(): void;
  focus(): void;
  close(): void;
  onReadyToShow(listener: () => void): void;
  onClosed(listener: () => void): void;
  /** Also in-document changes, of any frame. */
  onNavigated(listener: (url: string) => void): void;
  /** The page's process has ended: nothing is shown, and nothing answers, until something is loaded again. */
  onCrashed(listener: () => void): void;
  /** Without it a page's refusal to unload keeps it. */
  allowNextUnload(): void;
  /** Scripts, keys, capture, offline. */
  devtools(method: string, params?: object): Promise<unknown>;
}

/** One per window; survives reloads. */
export interface PageSender {
  /** Never reused. */
  readonly id: number;
  isDestroyed(): boolean;
  /** Returns the removal of the listener. */
  onDestroyed(listener: () => void): () => void;
  /** Another document begins to load in the top frame, a reload included. */
  onTopNavigation(listener: () => void): () => void;
  /** The document in the top frame is gone, its page closed or crashed included: nothing that it has sent comes later. */
  onDocumentGone(listener: () => void): () => void;
  /** The page goes: it has asked about what isn't saved, and the person has said yes. */
  onUnloadConfirmed(listener: () => void): () => void;
  /** Ordered; dropped when destroyed or between documents. */
  send(channel: string, payload: unknown): void;
  /** Settles at once unless the page is far behind with reading what it was sent: whoever sends much waits for it. */
  caughtUp(): Promise<void>;
}

export interface BridgeRequest {
  page: PageSender;
  topFrame: boolean;
  documentUrl: string;
  payload: unknown;
}

export interface ServedRequest {
  url: string;
  method: string;
}

export interface ServedReply {
  status: number;
  headers: Record<string, string>;
  body?: Uint8Array;
}

export interface SessionCookie {
  name: string;
  domain: string;
  path: string;
  secure: boolean;
}

export interface SessionFetchOptions {
  method: string;
  /** `Headers`, Node's or undici's. */
  headers: Iterable<[name: string, value: string]>;
  body?: BodyInit;
  redirect: 'error' | 'follow';
  signal: AbortSignal;
  /** The name of a cookie that stays in the jar. */
  withoutCookie?: string;
}

export interface PartitionSession {
  /** Set by the self-checks: `fetch` fails as without a network. */
  offline: boolean;
  /** Answers every request for the app scheme. */
  serve(answer: (request: ServedRequest) => Promise<ServedReply>): void;
  /** All cookies, HttpOnly ones too. */
  cookies(): Promise<SessionCookie[]>;
  removeCookie(url: string, name: string): Promise<void>;
  /**
   * Sends with the profile's cookies. The jar is read anew for every hop; Set-Cookie is stored before it resolves,
   * never after an abort; the reply streams; there is no time limit of its own.
   */
  fetch(url: string, options: SessionFetchOptions): Promise<Response>;
}
