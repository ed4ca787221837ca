// Receives the one-time code of a sign-in in the system browser. The code signs nobody in by itself: exchanging it takes
// a verifier that never leaves the page.
import type { NativeCallbackCode, NativeCallbackListener, NativeCallbackOps } from '../../shared/bridge';
import type { UiLanguage } from '../../shared/uiLanguage';
import { nativeLocale, nativeMessages } from '../nativeTexts';
import type { OpHandlers } from '../ops';
import type { Shell } from '../shell/shell';
import { type Deferred, deferred } from './deferred';
import { LoopbackListener, type LoopbackReply, type LoopbackRequest } from './loopbackListener';

/**
 * Five minutes, counted from the call that waits for the code and not from the start of the
 * listener.
 */
const WAIT_TIMEOUT_MS = 300_000;
/** Time for the browser to receive its page. */
const CLOSE_DELAY_MS = 500;

/**
 * One sign-in. Its `code` settles with the code from the browser, or with null once the attempt is
 * cancelled.
 */
interface Attempt {
  listener: LoopbackListener;
  code: Deferred<string | null>;
  closeTimer?: NodeJS.Timeout;
}

/**
 * Holds at most one attempt. Starting opens a loopback listener and answers its port, a request to
 * `/callback` settles the code, and waiting hands that code over. The finished attempt stays in
 * place, so a later wait gets the same code until a cancel or a new start.
 */
export class NativeAuthCallbackManager {
  private readonly shell: Pick<Shell, 'locale'>;
  private attempt: Attempt | null = null;

  constructor(shell: Pick<Shell, 'locale'>) {
    this.shell = shell;
  }

  readonly ops: OpHandlers<NativeCallbackOps> = {
    startNativeCallback: ({ locale }) => this.start(nativeLocale(locale ?? this.shell.locale())),
    waitNativeCallback: () => this.wait(),
    cancelNativeCallback: () => {
      this.cancel();
      return { cancelled: true };
    },
  };

  private async start(locale: UiLanguage): Promise<NativeCallbackListener> {
    this.cancel();
    const attempt: Attempt = {
      listener: new LoopbackListener((request) => this.answer(attempt, locale, request)),
      code: deferred(),
    };
    // Set before the listener is awaited, so that a cancel or a second start in the meantime can
    // find this attempt and end it.
    this.attempt = attempt;
    try {
      const port = await attempt.listener.listen();
      // While `listen()` was pending, another start or a cancel may have taken the attempt away.
      // Its listener is stopped by then, so the port must not be handed out.
      if (this.attempt !== attempt) throw new Error('Native sign-in attempt was cancelled.');
      return { port };
    } catch (error) {
      // Does nothing when a newer attempt is in place, so a late failure can't end its successor.
      this.cancel(attempt);
      throw error;
    }
  }

  private answer(attempt: Attempt, locale: UiLanguage, { method, url }: LoopbackRequest): LoopbackReply {
    if (method !== 'GET' || url?.pathname !== '/callback') return { status: 404 };
    const code = url.searchParams.get('code');
    // A request without a code gets the page about the missing code and leaves the attempt
    // waiting.
    if (code && this.attempt === attempt) {
      attempt.code.resolve(code);
      clearTimeout(attempt.closeTimer);
      // The listener outlives the code briefly so that the page can still be delivered. A repeated
      // request starts the delay anew.
      attempt.closeTimer = setTimeout(() => attempt.listener.stop(), CLOSE_DELAY_MS);
    }
    return {
      status: 200,
      headers: {
        'Content-Type': 'text/html; charset=utf-8',
        'Cache-Control': 'no-store',
        'Referrer-Policy': 'no-referrer',
      },
      body: landingPage(locale, Boolean(code)),
    };
  }

  private async wait(): Promise<NativeCallbackCode> {
    const attempt = this.attempt;
    if (!attempt) return { code: null };
    // The timeout goes through `cancel`, which settles the promise awaited below with null.
    // Without it, a closed browser tab would leave the caller waiting forever.
    const timer = setTimeout(() => this.cancel(attempt), WAIT_TIMEOUT_MS);
    const code = await attempt.code.promise;
    clearTimeout(timer);
    return { code };
  }

  /** Ends the given attempt, unless another one has taken its place. */
  private cancel(attempt = this.attempt): void {
    if (!attempt || attempt !== this.attempt) return;
    // Cleared first, so that a request still being answered no longer counts as belonging to the
    // current attempt.
    this.attempt = null;
    // Releases whoever is waiting. If a code has already settled the promise, this null changes
    // nothing.
    attempt.code.resolve(null);
    clearTimeout(attempt.closeTimer);
    attempt.listener.stop();
  }
}

/**
 * Of the request, just the fact whether a code came reaches the page; the code itself is not
 * written into it.
 */
function landingPage(locale: UiLanguage, signedIn: boolean): string {
  const texts = nativeMessages[locale];
  const title = signedIn ? texts.signedIn : texts.missingCode;
  const detail = signedIn ? texts.signedInDetail : texts.missingCodeDetail;
  return `<!doctype html>
<html lang="${locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
:root { color-scheme: dark; }
body { margin: 0; min-height: 100vh; display: grid; place-content: center; padding: 24px; box-sizing: border-box; text-align: center; font: 16px/1.5 system-ui, sans-serif; background: #131019; color: #f1eef8; }
h1 { margin: 0 0 8px; font-size: 28px; }
p { margin: 0; color: #b9b1cb; }
</style>
</head>
<body><main><h1>${title}</h1><p>${detail}</p></main></body>
</html>
`;
}
