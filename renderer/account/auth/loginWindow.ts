import type { LoginWindowArgs, LoginWindowResult } from '../../../shared/bridge';
import { invokeApi } from '../../core/desktopBridge';
import { getCurrentLanguage } from '../../text';

export type LoginPage = Required<Omit<LoginWindowArgs, 'locale'>>;

export interface LoginWindowController {
  /** Ends when the window is gone; `completed` says whether it reached a page that shows success. */
  open(page: LoginPage): Promise<LoginWindowResult>;
}

/** A window of the application, which shares its cookies. */
export class DesktopLoginWindowController implements LoginWindowController {
  open(page: LoginPage): Promise<LoginWindowResult> {
    return invokeApi('openLoginWindow', { ...page, locale: getCurrentLanguage() });
  }
}
