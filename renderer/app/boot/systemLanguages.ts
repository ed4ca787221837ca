import { BRIDGE_CHANNELS } from '../../../shared/bridge';
import { preferredSystemLanguages } from '../../text';
import { invokeDesktop } from '../core/desktopBridge';

/** The system's languages: the host knows them better than the browser inside it. */
export const systemLanguages = () =>
  preferredSystemLanguages(async () => (await invokeDesktop(BRIDGE_CHANNELS.appEnvironment)).locale);
