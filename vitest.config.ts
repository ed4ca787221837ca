import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const wholeApplication = {
  environment: 'node',
  // They have nothing in common but what they import, which takes seconds.
  isolate: false,
  setupFiles: ['scripts/testSetup.mjs'],
  testTimeout: 120_000,
  hookTimeout: 120_000,
};

/**
 * What people pay for, and how they sign in: tried once more with a service that is as awkward as it may be. CI has ten
 * minutes on any machine, and leaves that to `npm test`.
 */
const withDifficultService = ['account', 'billing', 'mediaWorkspace', 'paidWork', 'planning'];

const difficult = {
  test: {
    ...wholeApplication,
    name: 'e2e, difficult service',
    include: withDifficultService.map((name) => `e2e/${name}.test.ts`),
    env: { QUORVEL_SERVICE_MANNER: 'difficult' },
  },
};

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'host',
          environment: 'node',
          include: ['{host,shared,service}/**/*.test.ts', 'renderer/boot/diskFaults.test.ts'],
          setupFiles: ['scripts/testSetup.mjs'],
          testTimeout: 30_000,
          hookTimeout: 60_000,
        },
      },
      {
        plugins: [react()],
        // Node.js has no browser's form of it.
        resolve: { alias: { 'vscode-jsonrpc/browser': 'vscode-jsonrpc/node' } },
        test: {
          name: 'renderer',
          environment: 'jsdom',
          // Each test file still has a page and modules of its own, for half of the price.
          pool: 'vmForks',
          include: ['renderer/**/*.test.{ts,tsx}'],
          // It works on the host's files, whose errors are of another kind here.
          exclude: ['renderer/boot/diskFaults.test.ts'],
          setupFiles: ['scripts/testSetup.mjs', 'renderer/testSetup.ts'],
          testTimeout: 30_000,
        },
      },
      {
        test: { ...wholeApplication, name: 'e2e', include: ['e2e/**/*.test.ts'] },
      },
      ...(process.env.QUORVEL_TEST_BRIEFLY ? [] : [difficult]),
    ],
  },
});
