// Who is signed in: the account services over the backend or, without one, over records in the page.
import type { ApiClient } from '../../core/api/apiClient';
import { authRetrySkipPaths } from '../../core/api/apiRoutes';
import { AuthRetryApiClient } from '../../core/api/authRetryApiClient';
import { DesktopApiClient } from '../../core/api/desktopApiClient';
import { FetchApiClient } from '../../core/api/fetchApiClient';
import { isDesktop } from '../../core/desktopBridge';
import { guardedNavigate, hasUnsavedWork } from '../../core/guards/guardedNavigate';
import type { RuntimeConfig } from '../../core/runtimeConfig';
import { SessionStore } from '../../core/sessionStore';
import type { CreditService } from '../credits/creditService';
import { HttpCreditService } from '../credits/httpCreditService';
import { MockCreditService } from '../credits/mockCreditService';
import type { AuthService } from './authService';
import { AuthSessionStore } from './authSessionStore';
import { HttpAuthService } from './httpAuthService';
import { BrowserLoginWindowController, DesktopLoginWindowController } from './loginWindow';
import { memberUserId } from './member';
import { MockAuthService } from './mockAuthService';
import { NativeAuthCallbackClient } from './nativeAuthCallbackClient';

interface AuthServicesOptions {
  config: RuntimeConfig;
  /** Sends the requests in place of the runtime's own client. */
  apiClient?: ApiClient;
  /** Called after the service refused the session and nobody is signed in any more. */
  onSessionExpired?(): void;
}

interface AuthServices {
  auth: AuthService;
  credits: CreditService;
  /** The one client that every service of the application uses. */
  apiClient: ApiClient;
}

export function createAuthServices(options: AuthServicesOptions): AuthServices {
  return options.config.apiMode === 'http' ? createHttpServices(options) : createMockServices(options.config);
}

function createHttpServices({ config, apiClient, onSessionExpired }: AuthServicesOptions): AuthServices {
  const { setAccount, bump } = SessionStore.getState();
  const session = new AuthSessionStore();
  // Registered before the services' own listeners: they already find the new account.
  session.onChanged((snapshot) => setAccount(snapshot && memberUserId(snapshot.member)));

  const client = new AuthRetryApiClient(apiClient ?? createTransport(config), {
    onAuthFailure: () => {
      session.clear();
      onSessionExpired?.();
    },
    skipPaths: authRetrySkipPaths,
    getSessionEpoch: () => SessionStore.getState().sessionEpoch,
    hasUnsavedWork,
    guardedNavigate,
  });
  const loginWindow = isDesktop() ? new DesktopLoginWindowController() : new BrowserLoginWindowController();
  return {
    auth: new HttpAuthService(client, session, loginWindow, new NativeAuthCallbackClient(), bump),
    credits: new HttpCreditService(client, session),
    apiClient: client,
  };
}

/** The cookies are the host's, or the browser's: neither transport needs a token. */
function createTransport({ apiBaseUrl }: RuntimeConfig): ApiClient {
  return isDesktop() ? new DesktopApiClient() : new FetchApiClient(apiBaseUrl, async () => null);
}

function createMockServices({ apiBaseUrl }: RuntimeConfig): AuthServices {
  const { setAccount, bump } = SessionStore.getState();
  const auth = new MockAuthService(bump, (session) => setAccount(session?.userId ?? null));
  return {
    auth,
    credits: new MockCreditService(),
    apiClient: new FetchApiClient(apiBaseUrl, async () => (await auth.getSession())?.accessToken),
  };
}
