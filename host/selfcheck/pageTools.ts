// What the self-checks do in a page. The functions run there (page/tools.ts); the host calls them through CheckedPage.
import type { DesktopCapabilities } from '../../shared/bridge';

/** What one look at the page tells. */
export interface RenderedSnapshot {
  /** The document's `lang`. */
  language: string;
  /** The font family of the body. */
  font: string;
  /** How many buttons and fields there are. */
  controls: number;
  /** Whether the page has its road to the host. */
  bridge: boolean;
  rendered: boolean;
}

export interface LanguageSessionOptions {
  websocketUrl: string;
  serverId: string;
  rootUri: string;
  fileUri: string;
  text: string;
  /** Where completions are requested. */
  position: { line: number; character: number };
}

export interface LanguageSessionResult {
  initialized: true;
  diagnostics: true;
  completionItems: number;
}

/** Labels are what a person or a screen reader calls the element, as a whole. */
export interface PageTools {
  snapshot(): RenderedSnapshot;
  /** The visible text of the first such element; empty when there is none. */
  read(selector: string): string;
  has(selector: string, label?: string): boolean;
  /** Waits a moment for one that isn't there yet, or can't be used yet. */
  click(selector: string, label?: string): Promise<void>;
  /** As somebody who types it, so that the screen's state follows. */
  fill(selector: string, text: string): void;
  /** What stands in such fields. */
  valuesOf(selector: string): string[];
  focus(selector: string): void;
  hasFocus(selector: string): boolean;
  centreOf(selector: string): { x: number; y: number };
  linkOf(selector: string): string;
  /** Settles when what has changed is on the screen. */
  painted(): Promise<void>;
  /** As `painted`, and waits a moment for what is still being loaded. */
  complete(): Promise<void>;
  isLoaded(): boolean;
  /** `document.cookie`, which must not show the session's cookies. */
  cookies(): string;
  keep(key: string, text: string): void;
  capabilities(): Promise<DesktopCapabilities>;
  invoke(channel: string, payload: unknown): Promise<unknown>;
  getJson(path: string): Promise<unknown>;
  /** Answers whether the service agreed. */
  post(path: string, body?: unknown): Promise<boolean>;
  /** How many pixels of a picture file can be seen. */
  countVisiblePixels(base64: string): Promise<number>;
  /** One talk with a language server: opens a file with a mistake, awaits the complaint and asks for completions. */
  languageSession(options: LanguageSessionOptions): Promise<LanguageSessionResult>;
}
