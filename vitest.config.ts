import { defineConfig } from 'vitest/config'

export default defineConfig({
  cacheDir: '.cache/vitest',
  test: {
    silent: 'passed-only',
    slowTestThreshold: 3000,
    // A busy computer takes its time to close a browser.
    teardownTimeout: 60_000,
    // Most of a small run's time is the making of modules.
    experimental: { fsModuleCache: true, fsModuleCachePath: '.cache/vitest-modules' },
    projects: [
      {
        test: {
          name: 'unit',
          globalSetup: 'dev/build/test-folder.ts',
          include: ['src/**/*.test.ts', 'dev/**/*.test.ts'],
          // No module keeps state, so the files may share what they import: that is most of a run's time.
          isolate: false,
          // These limits end a test that hangs; a computer that is only busy must not reach them.
          testTimeout: 300_000,
          expect: { poll: { timeout: 20_000 } },
          env: { TZ: 'Asia/Shanghai' },
        },
      },
      {
        test: {
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/serve-page.ts',
          // Far from what any journey needs, for the same reason.
          testTimeout: 300_000,
          expect: { poll: { timeout: 30_000 } },
          // A busy computer makes one of them stumble now and then; `npm test` names it.
          retry: 1,
          // Each file has a browser of its own.
          maxWorkers: 4,
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
