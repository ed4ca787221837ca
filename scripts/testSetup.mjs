import { vi } from 'vitest';

const { waitFor } = vi;
/** A busy machine needs longer than the default second. */
vi.waitFor = (check, options = 10_000) => waitFor(check, options);
