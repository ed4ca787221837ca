import { afterAll, vi } from 'vitest';
import { emptyHome } from './emptyHome.mjs';

process.env.HOME = emptyHome();

const { waitFor } = vi;
/** A busy machine needs longer than the default second. */
vi.waitFor = (check, options = 10_000) => waitFor(check, options);

// Test files share a process, and what it has loaded of packages. The application's own modules are new for each.
afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
  vi.resetModules();
});
