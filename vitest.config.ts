import { readdirSync, readFileSync } from 'node:fs';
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

/** What people pay for, and how they sign in: tried once more with a service that is as awkward as it may be. */
const withDifficultService = [
  ...['account', 'billing', 'codeAgent', 'mediaWorkspace', 'paidWork', 'planning', 'threeD', 'usualWork'],
];

const difficult = {
  test: {
    ...wholeApplication,
    name: 'e2e, difficult service',
    include: withDifficultService.map((name) => `e2e/${name}.test.ts`),
    env: { QUORVEL_SERVICE_MANNER: 'difficult' },
  },
};

/** Files follow each other in few processes. What each changes there, `setupFiles` undo. */
const unit = {
  isolate: false,
  setupFiles: ['scripts/testSetup.mjs'],
  testTimeout: 30_000,
};

/** Tests of the page's plain modules, which say in their first line that they need no page. */
const withoutPage = readdirSync('renderer', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.test.ts'))
  .map((file) => `renderer/${file.replaceAll('\\', '/')}`)
  .filter((file) => readFileSync(file, 'utf8').startsWith('// @vitest-environment node'));

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          ...unit,
          name: 'host',
          environment: 'node',
          include: ['{host,shared,service}/**/*.test.ts', ...withoutPage],
          hookTimeout: 60_000,
        },
      },
      {
        plugins: [react()],
        // Node.js has no browser's form of it.
        resolve: { alias: { 'vscode-jsonrpc/browser': 'vscode-jsonrpc/node' } },
        test: {
          ...unit,
          name: 'renderer',
          environment: 'jsdom',
          include: ['renderer/**/*.test.{ts,tsx}'],
          exclude: withoutPage,
          setupFiles: [...unit.setupFiles, 'renderer/testSetup.ts'],
        },
      },
      {
        test: { ...wholeApplication, name: 'e2e', include: ['e2e/**/*.test.ts'] },
      },
      difficult,
    ],
  },
});
