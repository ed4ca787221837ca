// What needs the host, and so can't be had in a plain browser: each says so in its own way.
import type { LanguageServerStartResult, LanguageServerStatus, LoginWindowResult } from '../../shared/bridge';
import type { LoginPage, LoginWindowController } from '../account/auth/loginWindow';
import type { NativeAuthCallbackClient } from '../account/auth/nativeAuthCallbackClient';
import type { PaymentAuthorizer } from '../account/billing/paymentAuthorizer';
import type { CodeWorkbench, LanguageServerService } from '../code/model/codeServices';
import { openExternalUrl } from '../core/routes/openExternalUrl';

export class BrowserLoginWindowController implements LoginWindowController {
  async open({ url }: LoginPage): Promise<LoginWindowResult> {
    openExternalUrl(url);
    return { completed: false };
  }
}

/** The browser shows the code, and the person pastes it. */
export const pastedCodesOnly: NativeAuthCallbackClient = {
  start: async () => null,
  wait: async () => null,
  cancel: async () => {},
};

/** Nothing could bring a payment's result back. */
export const noPaymentAuthorizer: PaymentAuthorizer = {
  authorize: async () => {
    throw new Error('Payment authorization requires the desktop app.');
  },
  cancel: async () => {},
};

export class UnavailableCodeWorkbench implements CodeWorkbench {
  async status() {
    return { available: false, path: null };
  }

  async launch() {
    return { launched: false, error: 'QUORVEL Code workbench is not available in this build.' };
  }
}

export class UnavailableLanguageServerService implements LanguageServerService {
  async status(): Promise<LanguageServerStatus> {
    return {
      godot: { available: false, binary: null, expected_version: '4.x' },
      csharp: { available: false, omnisharp_root: null },
    };
  }

  async startSession(): Promise<LanguageServerStartResult> {
    return {
      started: false,
      websocketUrl: null,
      degraded: true,
      error: 'Language servers are available only in the desktop application with its language runtimes.',
    };
  }

  async stopSession(): Promise<void> {}
}
