// The locales that the service answers in, and the one to ask for in the current language.
import { z } from 'zod';
import type { ApiProxyResponse, ApiRequestArgs } from '../../shared/bridge/api';
import { normalizeLanguage, type UiLanguage } from './language';

const FRESH_MS = 60_000;
const RETRY_AFTER_MS = 5_000;
const LOAD_TIMEOUT_MS = 5_000;
const UNAVAILABLE = 'Locale catalog unavailable';

const LocaleCatalogItem = z.object({
  code: z.string().regex(/^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i),
  displayName: z.string(),
  isActive: z.boolean(),
  isDefault: z.boolean(),
  sortOrder: z.number().nullable(),
});

const localeCatalogSchema = z.object({ items: z.array(LocaleCatalogItem) });

export type LocaleCatalogItem = z.infer<typeof LocaleCatalogItem>;

/** The active locales of a reply of `/locales`, in their order. */
export function parseLocaleCatalog(body: unknown): LocaleCatalogItem[] {
  const catalog = localeCatalogSchema.safeParse(body);
  if (!catalog.success) throw new Error('Invalid locale catalog');
  const order = ({ sortOrder }: LocaleCatalogItem) => sortOrder ?? Number.MAX_VALUE;
  return catalog.data.items.filter((item) => item.isActive).sort((a, b) => order(a) - order(b));
}

const primarySubtag = (tag: string) => tag.toLowerCase().split('-', 1)[0];

/** The service's code for a language. French never falls back to the other region. */
export function resolveLocaleCode(language: string, items: readonly LocaleCatalogItem[]): string {
  const codes = items.filter((item) => item.isActive).map((item) => item.code);
  const find = (tag: string) => codes.find((code) => code.toLowerCase() === tag.toLowerCase());

  const uiLanguage = normalizeLanguage(language);
  if (uiLanguage === 'fr-FR' || uiLanguage === 'fr-CA') return find(uiLanguage) ?? uiLanguage;

  const target = language === 'ko' ? 'ko-KR' : language === 'en' ? 'en-US' : language;
  const primary = primarySubtag(language);
  return find(target) ?? find(language) ?? codes.find((code) => primarySubtag(code) === primary) ?? target;
}

interface LocaleOption {
  value: UiLanguage;
  label: string;
}

/** The languages that a user can choose: those of the interface that the service offers as well. */
export function localeOptionsFromCatalog(items: readonly LocaleCatalogItem[]): LocaleOption[] {
  const options = new Map<UiLanguage, LocaleOption>();
  for (const { code, displayName, isActive } of items) {
    const value = normalizeLanguage(code);
    if (!isActive || !value || options.has(value)) continue;
    if (value.startsWith('fr') && code.toLowerCase() !== value.toLowerCase()) continue;
    options.set(value, { value, label: displayName });
  }
  return [...options.values()];
}

/** A cache of the list for the next start. */
interface KeptLocales {
  read(): readonly LocaleCatalogItem[] | undefined;
  write(items: readonly LocaleCatalogItem[]): void;
}

export function localesInStorage(key: string): KeptLocales {
  return {
    read: () => {
      try {
        return parseLocaleCatalog(JSON.parse(localStorage.getItem(key) ?? ''));
      } catch {
        return undefined;
      }
    },
    write: (items) => {
      try {
        localStorage.setItem(key, JSON.stringify({ items }));
      } catch {} // only a cache
    },
  };
}

export interface LocaleCatalogClient {
  list(): Promise<readonly LocaleCatalogItem[]>;
  /** The code to send for a language. Fails only when the signal aborts. */
  resolve(language: string, signal?: AbortSignal): Promise<string>;
}

/**
 * Shares one load among all callers and caches its result for a minute. Requests wait for the very first list only:
 * later ones use the stale list while a fresh one loads.
 */
export function createLocaleCatalogClient(load: () => Promise<unknown>, kept?: KeptLocales): LocaleCatalogClient {
  let items = kept?.read();
  let freshUntil = 0;
  let blockedUntil = 0;
  let loading: Promise<readonly LocaleCatalogItem[]> | undefined;

  async function reload(): Promise<readonly LocaleCatalogItem[]> {
    try {
      const loaded = parseLocaleCatalog(await load());
      items = loaded;
      freshUntil = Date.now() + FRESH_MS;
      kept?.write(loaded);
      return loaded;
    } catch (error) {
      blockedUntil = Date.now() + RETRY_AFTER_MS;
      throw error;
    }
  }

  async function list(): Promise<readonly LocaleCatalogItem[]> {
    if (items && Date.now() < freshUntil) return items;
    if (Date.now() < blockedUntil) throw new Error(UNAVAILABLE);
    loading ??= reload().finally(() => {
      loading = undefined;
    });
    return loading;
  }

  async function resolveCode(language: string): Promise<string> {
    const listed = list().catch(() => items);
    const known = items ?? (await listed);
    return known ? resolveLocaleCode(language, known) : language;
  }

  async function resolve(language: string, signal?: AbortSignal): Promise<string> {
    signal?.throwIfAborted();
    const code = resolveCode(language);
    return signal ? untilAborted(code, signal) : code;
  }

  return { list, resolve };
}

function untilAborted<T>(result: Promise<T>, signal: AbortSignal): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason);
    signal.addEventListener('abort', abort, { once: true });
    result.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}

/** Loads the catalogue through the host, which asks with its own default language. */
export function hostLocaleLoader(request: (args: ApiRequestArgs) => Promise<ApiProxyResponse>): () => Promise<unknown> {
  return async () => {
    const { status, bodyText } = await request({
      method: 'GET',
      path: '/locales',
      timeoutMs: LOAD_TIMEOUT_MS,
      requestId: crypto.randomUUID(),
    });
    if (status !== 200) throw new Error(UNAVAILABLE);
    return JSON.parse(bodyText);
  };
}

/** Loads the catalogue with the page's own `fetch`, where no host is there to ask. */
export function fetchLocaleLoader(apiBaseUrl: string): () => Promise<unknown> {
  return async () => {
    const response = await fetch(`${apiBaseUrl.replace(/\/$/, '')}/locales`, {
      credentials: 'omit',
      signal: AbortSignal.timeout(LOAD_TIMEOUT_MS),
    });
    if (!response.ok) throw new Error(UNAVAILABLE);
    return response.json();
  };
}
