import { invokeApi, isDesktop } from '../../core/desktopBridge';
import { getCurrentLanguage } from '../../text';

/** The host's listener for the one-time code of a browser sign-in. There is none outside the desktop shell. */
export class NativeAuthCallbackClient {
  /** The listener's port. */
  async start(): Promise<number | null> {
    return isDesktop() ? (await invokeApi('startNativeCallback', { locale: getCurrentLanguage() })).port : null;
  }

  async wait(): Promise<string | null> {
    return isDesktop() ? (await invokeApi('waitNativeCallback')).code : null;
  }

  async cancel(): Promise<void> {
    if (isDesktop()) await invokeApi('cancelNativeCallback');
  }
}
