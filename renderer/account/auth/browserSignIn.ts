import { z } from 'zod';
import { errorMessage } from '../../../shared/errorMessage';
import type { ApiClient } from '../../core/api/apiClient';
import { ApiError } from '../../core/api/apiError';
import { ApiRoutes } from '../../core/api/apiRoutes';
import { openExternalUrl } from '../../core/routes/openExternalUrl';
import type { OAuthProvider, SignInErrorListener } from './authService';
import type { AuthSessionStore } from './authSessionStore';
import type { MemberSnapshot } from './member';
import type { MemberSession } from './memberSession';
import type { NativeAuthCallbackClient } from './nativeAuthCallbackClient';
import { createCodeChallenge, createCodeVerifier } from './pkce';
import { WEB_PATHS, webPageUrl } from './webPages';

interface Exchange {
  abort: AbortController;
  settled: Promise<unknown>;
}

/**
 * Signs in through the system's browser. The browser's page gives a one-time code, to the host's listener or to the
 * person, who pastes it; only the verifier that is kept here turns the code into a session. An attempt is known by its
 * verifier: whatever waits compares it afterwards.
 */
export class BrowserSignIn {
  private pendingVerifier: string | null = null;
  private exchange: Exchange | null = null;

  constructor(
    private readonly api: ApiClient,
    private readonly store: AuthSessionStore,
    private readonly member: MemberSession,
    private readonly callback: NativeAuthCallbackClient,
    private readonly onSignedIn: () => void,
  ) {}

  /** Opens the browser's page, unless the attempt was given up meanwhile. */
  async start(onError: SignInErrorListener, provider?: OAuthProvider): Promise<void> {
    this.assertNotCompleting();
    const verifier = createCodeVerifier();
    this.pendingVerifier = verifier;
    const isPending = () => this.pendingVerifier === verifier;

    // What is left of a cancelled attempt ends first.
    await Promise.all([this.callback.cancel(), this.exchange?.settled]);
    const codePage = new URLSearchParams({ challenge: await createCodeChallenge(verifier) });
    if (!isPending()) return;
    // Without a listener the page shows the code, and the person pastes it.
    const port = await this.callback.start().catch(() => null);
    if (!isPending()) return;
    if (port !== null) {
      codePage.set('redirect_uri', `http://127.0.0.1:${port}/callback`);
      void this.completeFromListener(isPending, onError);
    }
    const loginPage = new URLSearchParams({ redirect: `${WEB_PATHS.nativeLogin}?${codePage}` });
    if (provider) loginPage.set('provider', provider);
    openExternalUrl(`${webPageUrl('login')}?${loginPage}`);
  }

  /** Exchanges the code. After a failure the attempt goes on, so that another code can be tried. */
  async complete(code: string): Promise<MemberSnapshot> {
    this.assertNotCompleting();
    const abort = new AbortController();
    const snapshot = this.exchangeCode(code, abort.signal);
    const exchange = { abort, settled: snapshot.catch(() => {}) };
    this.exchange = exchange;
    try {
      return await snapshot;
    } catch (error) {
      throw abort.signal.aborted ? new Error('Native sign-in attempt was cancelled.') : error;
    } finally {
      if (this.exchange === exchange) this.exchange = null;
    }
  }

  /** Ends when nothing of the attempt is left, neither here nor at the service. */
  async cancel(): Promise<void> {
    this.pendingVerifier = null;
    this.exchange?.abort.abort();
    await Promise.all([this.callback.cancel().catch(() => {}), this.exchange?.settled]);
  }

  private assertNotCompleting(): void {
    if (this.exchange && !this.exchange.abort.signal.aborted) throw new Error('Sign-in is already being completed.');
  }

  private async completeFromListener(isPending: () => boolean, onError: SignInErrorListener): Promise<void> {
    try {
      const code = await this.callback.wait();
      if (code && isPending()) await this.complete(code);
    } catch (error) {
      if (!isPending()) return;
      console.warn('Native sign-in auto-completion failed.', error);
      onError(describeFailure(error));
    }
  }

  private async exchangeCode(pastedCode: string, signal: AbortSignal): Promise<MemberSnapshot> {
    const codeVerifier = this.pendingVerifier;
    if (!codeVerifier) throw new Error('Open the browser sign-in first.');
    const code = pastedCode.trim();
    if (!code) throw new Error('Enter the code shown in the browser.');

    const accountChanges = this.store.getAccountChanges();
    let isRefused = false;
    try {
      await this.api
        .post(ApiRoutes.auth.nativeToken, { code, codeVerifier }, z.unknown(), { signal })
        .catch((error: unknown) => {
          isRefused = error instanceof ApiError && error.status > 0;
          throw error;
        });
      signal.throwIfAborted();
      this.member.assertCurrentAccount(accountChanges);
      this.callback.cancel().catch(() => {});
      const snapshot = await this.member.fetchSignedIn(signal);
      // Storing the member closes the sign-in screen, which cancels the attempt: that no longer counts.
      this.pendingVerifier = null;
      this.onSignedIn();
      return snapshot;
    } catch (error) {
      if (!isRefused) await this.endUnclaimedSession();
      throw error;
    }
  }

  /** Otherwise the cookies of a sign-in that was cancelled or has failed would sign in at the next start. */
  private async endUnclaimedSession(): Promise<void> {
    if (this.store.getSnapshot()) return;
    // Until they are gone, the service would still take them for a session.
    this.member.clear();
    await this.member.end();
  }
}

/** With the service's whole reply. */
function describeFailure(error: unknown): string {
  const message = errorMessage(error);
  if (!(error instanceof ApiError) || error.body == null) return message;
  return `${message} — ${typeof error.body === 'string' ? error.body : JSON.stringify(error.body)}`;
}
