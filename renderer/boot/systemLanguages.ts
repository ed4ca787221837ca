import { BRIDGE_CHANNELS } from '../../shared/bridge';
import { invokeDesktop } from '../core/desktopBridge';
import { preferredSystemLanguages } from '../text';

/** The system's languages: the host knows them better than the browser inside it. */
export const systemLanguages = () =>
  preferredSystemLanguages(async () => (await invokeDesktop(BRIDGE_CHANNELS.appEnvironment)).locale);
