import { existsSync, readFileSync } from 'node:fs';
import { basename } from 'node:path';
import { errorMessage } from '../shared/errorMessage';
import { RENDERER_ORIGIN } from './rendererFiles';
import { resolveProductUrl } from './urlPolicy';

const DEFAULT_WEB_URL = 'https://www.quorvel.example/';

interface ProductConfig {
  webUrl?: string;
  apiBaseUrl?: string;
}

export interface ProductAddresses {
  /** The service's web site; backend requests present its origin. */
  webUrl: string;
  apiBaseUrl: string;
  /** What the main window shows, and the anchor of every trust decision. */
  productUrl: string;
}

interface ProductAddressesOptions {
  packaged: boolean;
  selfCheck: boolean;
  configFile: string;
  env: NodeJS.ProcessEnv;
}

function readConfig(file: string): ProductConfig {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch (error) {
    throw new Error(`${basename(file)} is damaged: ${errorMessage(error)}`, { cause: error });
  }
}

/** Fails when an address isn't safe to use; the application then doesn't start. */
export function resolveProductAddresses(options: ProductAddressesOptions): ProductAddresses {
  const { packaged, selfCheck, configFile, env } = options;
  const strict = packaged && !selfCheck;
  const config = packaged && existsSync(configFile) ? readConfig(configFile) : {};
  const webUrl = resolveProductUrl(env.QUORVEL_WEB_URL || config.webUrl || DEFAULT_WEB_URL, strict);
  return {
    webUrl,
    apiBaseUrl: strict ? resolveProductUrl(config.apiBaseUrl ?? '', true) : new URL('/external-api', webUrl).href,
    productUrl:
      !packaged && env.QUORVEL_RENDERER_URL
        ? resolveProductUrl(env.QUORVEL_RENDERER_URL, false)
        : `${RENDERER_ORIGIN}/`,
  };
}
