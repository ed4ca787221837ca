import { createLocaleCatalogClient, hostLocaleLoader, localesInStorage } from '../../text';
import { invokeApi } from '../desktopBridge';

/** The server's locales, as the desktop shell reads them: one catalogue for requests and event streams. */
export const localeCatalog = createLocaleCatalogClient(
  hostLocaleLoader((args) => invokeApi('request', args)),
  localesInStorage('quorvel_locales_v1'),
);
