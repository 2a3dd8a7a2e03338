import { defineConfig } from 'vitest/config'

export default defineConfig({
  cacheDir: '.cache/vitest',
  test: { include: ['src/**/*.test.ts', 'dev/**/*.test.ts'], env: { TZ: 'Asia/Shanghai' } },
})
