import { navigateTo } from '../core/routes/navigateTo';
import { loginPathWithRedirect } from '../core/routes/routeAccess';
import { SessionStore } from '../core/sessionStore';
import { PluginStartStore } from '../projects/model/dialogStores';

/** Asks in the library for a project to start the plugin in. Who isn't signed in signs in first. */
export function startPlugin(pluginType: string): void {
  PluginStartStore.getState().open(pluginType);
  navigateTo(SessionStore.getState().accountId === null ? loginPathWithRedirect('/library') : '/library');
}
