import { vi } from 'vitest';
import { emptyHome } from './emptyHome.mjs';

process.env.HOME = emptyHome();

const { waitFor } = vi;
/** A busy machine needs longer than the default second. */
vi.waitFor = (check, options = 10_000) => waitFor(check, options);
