/*
 * Offers the keyed texts as one tree per language. English and Korean are picked out of the rows
 * when the module loads, while each French tree is derived from the English one through its getter
 * and then kept in a shared map.
 */
import { catalogRows } from './catalog';
import { type CatalogTree, pickColumn } from './catalogTree';
import { deriveFrenchCatalog } from './french';
import type { UiLanguage } from './language';

/**
 * The column numbers follow the order of TextRow: 0 is English, 1 is Korean.
 */
export const enCatalog = pickColumn(catalogRows, 0);
export const koCatalog = pickColumn(catalogRows, 1);

const frenchCatalogs = new Map<string, CatalogTree>();

/** Derived when somebody first reads French: the application's first frame doesn't wait for it. */
function frenchCatalog(language: UiLanguage): CatalogTree {
  const catalog = frenchCatalogs.get(language) ?? deriveFrenchCatalog(enCatalog, language);
  // On a later read this stores the same tree again, so callers keep getting one object per
  // language.
  frenchCatalogs.set(language, catalog);
  return catalog;
}

export const catalogs: Readonly<Record<UiLanguage, CatalogTree>> = {
  en: enCatalog,
  ko: koCatalog,
  // A plain property would derive French at load. Reading all values of this object, for instance
  // by spreading it, runs both getters.
  get 'fr-FR'() {
    return frenchCatalog('fr-FR');
  },
  get 'fr-CA'() {
    return frenchCatalog('fr-CA');
  },
};
