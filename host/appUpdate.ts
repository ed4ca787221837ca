// Asks the service, once a run, whether it offers a newer build for this system. Whatever goes wrong, there is no update.
import { z } from 'zod';
import type { AppUpdateInfo, AppUpdateOps } from '../shared/bridge';
import { replyText } from './api/replyText';
import type { OpHandlers } from './ops';
import { hasCredentials } from './urlPolicy';

const CHECK_TIMEOUT_MS = 10_000;

function isPlainHttps(text: string): boolean {
  if (!URL.canParse(text)) return false;
  const url = new URL(text);
  return url.protocol === 'https:' && !hasCredentials(url);
}

const AppDistribution = z.object({
  currentVersion: z.string().max(256),
  downloadFilename: z.string(),
  url: z.string().refine(isPlainHttps),
});
type AppDistribution = z.infer<typeof AppDistribution>;

const AppDistributions = z.object({ windows: AppDistribution.nullish(), macos: AppDistribution.nullish() });

/** Linux builds are never offered updates. */
const CATALOG_KEYS: Partial<Record<NodeJS.Platform, keyof z.infer<typeof AppDistributions>>> = {
  win32: 'windows',
  darwin: 'macos',
};

interface UpdateCheckOptions {
  apiBaseUrl: string;
  platform: NodeJS.Platform;
  installedVersion: string;
  /** Sends without the profile's cookies. */
  fetch: (
    url: string,
    options: { cache: 'no-store'; credentials: 'omit'; signal: AbortSignal },
  ) => Promise<{ ok: boolean; body: AsyncIterable<Uint8Array> | null }>;
}

async function checkForAppUpdate(options: UpdateCheckOptions): Promise<AppDistribution | null> {
  const { apiBaseUrl, platform, installedVersion, fetch } = options;
  const key = CATALOG_KEYS[platform];
  if (!key) return null;
  try {
    const reply = await fetch(`${apiBaseUrl.replace(/\/+$/, '')}/app-distributions`, {
      cache: 'no-store',
      credentials: 'omit',
      signal: AbortSignal.timeout(CHECK_TIMEOUT_MS),
    });
    if (!reply.ok) return null;
    const offered = AppDistributions.parse(JSON.parse(await replyText(reply)))[key];
    return offered && isNewerVersion(offered.currentVersion, installedVersion) ? offered : null;
  } catch {
    return null;
  }
}

interface AppUpdateOptions extends UpdateCheckOptions {
  openExternal: (url: string) => Promise<void>;
  /** Self-checks ask nobody. */
  disabled: boolean;
}

export class AppUpdateService {
  private readonly options: AppUpdateOptions;
  private check: Promise<AppDistribution | null> | null = null;

  constructor(options: AppUpdateOptions) {
    this.options = options;
  }

  readonly ops: OpHandlers<AppUpdateOps> = { get: () => this.get(), open: () => this.open() };

  /** The one check of this run; a failed one is not repeated before the next start. */
  load(): Promise<AppDistribution | null> {
    this.check ??= this.options.disabled ? Promise.resolve(null) : checkForAppUpdate(this.options);
    return this.check;
  }

  async get(): Promise<AppUpdateInfo | null> {
    const update = await this.load();
    return update && { currentVersion: update.currentVersion };
  }

  async open(): Promise<void> {
    const update = await this.load();
    if (update) await this.options.openExternal(update.url);
  }
}

const NUMBER = '(?:0|[1-9]\\d*)';
const IDENTIFIER = `(?:${NUMBER}|\\d*[A-Za-z-][0-9A-Za-z-]*)`;
const VERSION = new RegExp(
  `^(${NUMBER})\\.(${NUMBER})\\.(${NUMBER})(?:-(${IDENTIFIER}(?:\\.${IDENTIFIER})*))?(?:\\+[0-9A-Za-z-]+(?:\\.[0-9A-Za-z-]+)*)?$`,
);

/** Semantic Versioning 2.0.0; text of any other form is never newer, nor older. */
export function isNewerVersion(candidate: string, installed: string): boolean {
  const [offered, present] = [VERSION.exec(candidate), VERSION.exec(installed)];
  if (!offered || !present) return false;
  for (const part of [1, 2, 3]) {
    const order = compareNumbers(offered[part]!, present[part]!);
    if (order !== 0) return order > 0;
  }
  const [offeredPre, presentPre] = [offered[4], present[4]];
  if (offeredPre === undefined || presentPre === undefined) return offeredPre === undefined && presentPre !== undefined;
  return comparePreReleases(offeredPre.split('.'), presentPre.split('.')) > 0;
}

/** Numbers of any length, without leading zeros. */
const compareNumbers = (a: string, b: string): number => a.length - b.length || compareTexts(a, b);

const compareTexts = (a: string, b: string): number => (a === b ? 0 : a < b ? -1 : 1);

function comparePreReleases(a: string[], b: string[]): number {
  for (const [index, identifier] of a.entries()) {
    const other = b[index];
    if (other === undefined) return 1;
    const numeric = [identifier, other].map((text) => /^\d+$/.test(text));
    const order =
      numeric[0] === numeric[1]
        ? (numeric[0] ? compareNumbers : compareTexts)(identifier, other)
        : Number(numeric[1]) - Number(numeric[0]);
    if (order !== 0) return order;
  }
  return a.length - b.length;
}
