import type { SandboxAnswer, SandboxRequest } from './messages';

const ASK_EVERY_MS = 1000;
/** Building a long sound may keep a slow computer's sandbox busy for a while; code that never ends does so for good. */
const ANSWER_WITHIN_MS = 10_000;

const pause = (milliseconds: number) => new Promise<null>((resolve) => setTimeout(resolve, milliseconds, null));

/**
 * The sandbox lies in a frame of its own, whose policy lets it show that one page: code that leads it elsewhere, and
 * with that would reach the network, meets an error page.
 */
function frameAround(page: string): HTMLIFrameElement {
  const frame = document.createElement('iframe');
  frame.hidden = true;
  frame.allow = 'autoplay *';
  frame.srcdoc = `<meta http-equiv="Content-Security-Policy" content="default-src 'none'; frame-src ${page}">
    <iframe src="${page}" sandbox="allow-scripts" allow="autoplay *"></iframe>`;
  return frame;
}

class SoundSandbox {
  private readonly frame = frameAround(new URL('/sound-sandbox.html', window.location.href).href);
  private readonly loaded = new Promise((resolve) => this.frame.addEventListener('load', resolve, { once: true }));
  private readonly waiting = new Map<number, (answer: SandboxAnswer) => void>();
  private requests = 0;

  constructor() {
    window.addEventListener('message', this.receive);
    void this.loaded.then(() => {
      const sandbox = this.frame.contentDocument?.querySelector('iframe');
      // Another page in its place: the code has led it away, and nobody is left to answer.
      sandbox?.addEventListener('load', () => this.close('The sound code has left.'), { once: true });
    });
    document.body.append(this.frame);
  }

  /** Ends with the sound. Fails, and closes the sandbox, when the code leaves it no time to answer, or no memory. */
  async play(code: string): Promise<void> {
    const playing = this.ask(code);
    for (;;) {
      const end = await Promise.race([playing, pause(ASK_EVERY_MS)]);
      const answer = end ?? (await Promise.race([this.ask(), playing, pause(ANSWER_WITHIN_MS)]));
      if (!answer) this.close('The sound code does not answer.');
      else if (answer.isFull) this.close('The sound code needs too much memory.');
      if (end?.error !== undefined) throw new Error(end.error);
      if (end) return;
    }
  }

  private ask(code?: string): Promise<SandboxAnswer> {
    this.requests += 1;
    const request: SandboxRequest = { id: this.requests, code };
    return new Promise((resolve) => {
      this.waiting.set(request.id, resolve);
      // Without an origin of its own, it can't be named as the receiver.
      void this.loaded.then(() => this.window?.postMessage(request, '*'));
    });
  }

  private get window(): Window | undefined {
    return this.frame.contentWindow?.frames[0];
  }

  private readonly receive = ({ source, data }: MessageEvent<SandboxAnswer>) => {
    if (!source || source !== this.window) return;
    this.waiting.get(data.id)?.(data);
    this.waiting.delete(data.id);
  };

  private close(error: string): void {
    if (current === this) current = null;
    window.removeEventListener('message', this.receive);
    this.frame.remove();
    for (const [id, answer] of this.waiting) answer({ id, error });
    this.waiting.clear();
  }
}

let current: SoundSandbox | null = null;

/** Runs generated sound code where it reaches nothing of the application. All plays share one sandbox. */
export async function playGeneratedSoundCode(code: string): Promise<void> {
  current ??= new SoundSandbox();
  await current.play(code);
}
