export interface RuntimeConfig {
  runtime: 'desktop' | 'mock';
  /** `http` talks to the backend; `mock` keeps everything in memory. */
  apiMode: 'http' | 'mock';
  /** Base of the backend's HTTP API. */
  apiBaseUrl: string;
  /** Base of the product's web site: sign-in, validation and checkout pages. */
  quorvelWebUrl: string;
}

declare global {
  interface Window {
    /** The service's addresses, set by a script that is served beside the page. */
    quorvelBuildSettings?: Pick<RuntimeConfig, 'apiBaseUrl' | 'quorvelWebUrl'>;
  }
}

let current: RuntimeConfig | null = null;

/** Called once, when the page starts. */
export function setRuntimeConfig(config: RuntimeConfig): void {
  current = config;
}

export function getRuntimeConfig(): RuntimeConfig {
  return current ?? builtInConfig();
}

function builtInConfig(): RuntimeConfig {
  return {
    runtime: 'desktop',
    apiMode: 'http',
    apiBaseUrl: 'https://www.quorvel.example/external-api',
    quorvelWebUrl: 'https://www.quorvel.example',
    ...window.quorvelBuildSettings,
  };
}
