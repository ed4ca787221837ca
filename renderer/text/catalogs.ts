import { catalogRows } from './catalog';
import { type CatalogTree, pickColumn } from './catalogTree';
import { deriveFrenchCatalog } from './french';
import type { UiLanguage } from './language';

export const enCatalog = pickColumn(catalogRows, 0);
export const koCatalog = pickColumn(catalogRows, 1);
const frFrCatalog = deriveFrenchCatalog(enCatalog, 'fr-FR');
const frCaCatalog = deriveFrenchCatalog(enCatalog, 'fr-CA');

export const catalogs: Readonly<Record<UiLanguage, CatalogTree>> = {
  en: enCatalog,
  ko: koCatalog,
  'fr-FR': frFrCatalog,
  'fr-CA': frCaCatalog,
};
