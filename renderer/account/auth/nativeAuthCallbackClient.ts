import { invokeApi } from '../../core/desktopBridge';
import { getCurrentLanguage } from '../../text';

/** Where the one-time code of a browser sign-in arrives by itself. */
export interface NativeAuthCallbackClient {
  /** The listener's port; null where nothing can listen. */
  start(): Promise<number | null>;
  wait(): Promise<string | null>;
  cancel(): Promise<void>;
}

export class DesktopAuthCallbackClient implements NativeAuthCallbackClient {
  async start(): Promise<number> {
    return (await invokeApi('startNativeCallback', { locale: getCurrentLanguage() })).port;
  }

  async wait(): Promise<string | null> {
    return (await invokeApi('waitNativeCallback')).code;
  }

  async cancel(): Promise<void> {
    await invokeApi('cancelNativeCallback');
  }
}
