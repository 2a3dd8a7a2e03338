import { defineConfig } from 'vitest/config'

export default defineConfig({
  cacheDir: '.cache/vitest',
  test: {
    silent: 'passed-only',
    slowTestThreshold: 3000,
    // A busy computer takes its time to close a browser.
    teardownTimeout: 60_000,
    projects: [
      {
        test: {
          name: 'unit',
          globalSetup: 'dev/build/test-folder.ts',
          include: ['src/**/*.test.ts', 'dev/**/*.test.ts'],
          env: { TZ: 'Asia/Shanghai' },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/serve-page.ts',
          testTimeout: 30_000,
          // Each file has a browser of its own.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
