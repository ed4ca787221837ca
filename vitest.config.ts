import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'host',
          environment: 'node',
          include: ['{host,shared,service}/**/*.test.ts'],
          setupFiles: ['scripts/testSetup.mjs'],
          testTimeout: 20_000,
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
          include: ['renderer/**/*.test.{ts,tsx}'],
          setupFiles: ['scripts/testSetup.mjs', 'renderer/testSetup.ts'],
          testTimeout: 15_000,
        },
      },
      {
        test: {
          name: 'e2e',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          setupFiles: ['scripts/testSetup.mjs'],
          testTimeout: 120_000,
          hookTimeout: 120_000,
          maxWorkers: 4,
          // After the unit tests: they'd slow each other down.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
