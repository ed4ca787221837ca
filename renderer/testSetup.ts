import { cleanup } from '@testing-library/react';
import { afterEach } from 'vitest';

// Without vitest's globals the testing library doesn't register its own clean-up.
afterEach(cleanup);
