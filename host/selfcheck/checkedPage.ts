import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { BridgeOps, Op } from '../../shared/bridge';
import { errorMessage } from '../../shared/errorMessage';
import type { PartitionSession, ShellWindow } from '../shell/shell';
import type { PageTools, RenderedSnapshot } from './pageTools';

/** A page that hangs fails its check instead of holding up the whole run. */
const ANSWER_MS = 60_000;
/** `languageSession` has a timeout of its own for each step. */
const LANGUAGE_SESSION_MS = 240_000;
const FIRST_RENDER_MS = 25_000;

/** The question went to a document that has been left meanwhile. */
class DocumentLeft extends Error {}

type ArgsOf<Operation> = Operation extends Op<infer Args, unknown> ? Args : never;
type ResultOf<Operation> = Operation extends Op<unknown, infer Result> ? Result : never;

let script: string | undefined;
const toolsScript = () => (script ??= readFileSync(new URL('self-check-page.js', import.meta.url), 'utf8'));

/** A window's page as a check sees it: only from outside, as a person and a script would. */
export class CheckedPage {
  readonly window: ShellWindow;

  constructor(window: ShellWindow) {
    this.window = window;
  }

  /** Runs one of the tools in the page. Fails with the page's own message. */
  async ask<Name extends keyof PageTools>(
    tool: Name,
    ...args: Parameters<PageTools[Name]>
  ): Promise<Awaited<ReturnType<PageTools[Name]>>> {
    const call = `selfCheckTools.tools[${JSON.stringify(tool)}](...${JSON.stringify(args)})`;
    const expression = `(async()=>{try{${toolsScript()};return{value:await ${call}}}catch(error){return{failure:String(error?.message??error)}}})()`;
    const evaluation = this.window
      .devtools('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true, userGesture: true })
      .catch((error: unknown) => {
        if (this.window.page.isDestroyed()) throw error;
        throw new DocumentLeft(errorMessage(error));
      });
    const answered = new AbortController();
    const silence = pause(tool === 'languageSession' ? LANGUAGE_SESSION_MS : ANSWER_MS, undefined, {
      signal: answered.signal,
    }).then(() => {
      throw new Error(`The page did not answer (${tool}).`);
    });
    silence.catch(() => {});
    try {
      const { result, exceptionDetails } = (await Promise.race([evaluation, silence])) as {
        result: { value?: { value: Awaited<ReturnType<PageTools[Name]>>; failure?: string } };
        exceptionDetails?: { text: string };
      };
      if (!result.value) throw new DocumentLeft(exceptionDetails?.text ?? 'The page has changed.');
      if (result.value.failure !== undefined) throw new Error(result.value.failure);
      return result.value.value;
    } finally {
      answered.abort();
    }
  }

  /** One bridge call of the page. */
  async invoke<Channel extends keyof BridgeOps, Name extends keyof BridgeOps[Channel] & string>(
    channel: Channel,
    op: Name,
    args: ArgsOf<BridgeOps[Channel][Name]>,
  ): Promise<ResultOf<BridgeOps[Channel][Name]>> {
    return (await this.ask('invoke', channel, { op, args })) as ResultOf<BridgeOps[Channel][Name]>;
  }

  /** Goes to a page of the application. */
  async visit(path: string): Promise<void> {
    await this.window.load(new URL(path, this.window.url()).href);
  }

  async capture(): Promise<Buffer> {
    await this.ask('complete');
    const { data } = (await this.window.devtools('Page.captureScreenshot', { format: 'png' })) as { data: string };
    return Buffer.from(data, 'base64');
  }
}

/** The answer; undefined while the page changes documents. */
async function between<Result>(answer: Promise<Result>): Promise<Result | undefined> {
  try {
    return await answer;
  } catch (error) {
    if (error instanceof DocumentLeft) return undefined;
    throw error;
  }
}

/** Polls until the page has rendered, in the given language if any. */
export async function renderedSnapshot(page: CheckedPage, language?: string): Promise<RenderedSnapshot> {
  for (const end = Date.now() + FIRST_RENDER_MS; Date.now() < end; await pause(250)) {
    const snapshot = await between(page.ask('snapshot'));
    if (!snapshot?.rendered || snapshot.controls === 0) continue;
    if (language === undefined || snapshot.language === language) return snapshot;
  }
  throw new Error('Packaged renderer did not become ready with the expected language.');
}

/** Waits for something that shows in the page or follows from it. The failure tells what the page shows instead. */
export async function waitForRenderer(
  page: CheckedPage,
  isReady: () => Promise<unknown>,
  label: string,
  limitMs = 60_000,
): Promise<void> {
  for (const end = Date.now() + limitMs; ; await pause(200)) {
    if (await between(isReady())) return;
    if (Date.now() > end) break;
  }
  const text = (await between(page.ask('read', 'body'))) ?? '';
  throw new Error(`${label}: ${text.slice(-2_000)}`);
}

/** The system's key for commands: Control, or Command on a Mac. */
const COMMAND_KEY = process.platform === 'darwin' ? 4 : 2;

/** One key, pressed together with the key for commands. */
export async function shortcut({ window }: CheckedPage, key: string, windowsVirtualKeyCode: number): Promise<void> {
  const code = `Key${key.toUpperCase()}`;
  for (const type of ['keyDown', 'keyUp']) {
    await window.devtools('Input.dispatchKeyEvent', {
      type,
      key,
      code,
      windowsVirtualKeyCode,
      modifiers: COMMAND_KEY,
    });
  }
}

/** Takes the network from the page and from the host's own requests while something is done. */
export async function whileOffline<Result>(
  { window }: CheckedPage,
  session: PartitionSession,
  act: () => Promise<Result>,
): Promise<Result> {
  const emulate = (offline: boolean, throughput: number) =>
    window.devtools('Network.emulateNetworkConditions', {
      offline,
      latency: 0,
      downloadThroughput: throughput,
      uploadThroughput: throughput,
    });
  try {
    session.offline = true;
    await window.devtools('Network.enable');
    await window.devtools('Network.setCacheDisabled', { cacheDisabled: true });
    await emulate(true, 0);
    return await act();
  } finally {
    session.offline = false;
    await emulate(false, -1);
    await window.devtools('Network.disable');
  }
}
