import legacy from '@vitejs/plugin-legacy'
import { defineConfig } from 'vite'
import { joinMarkup } from './dev/build/join-markup.ts'
import { polyfills, polyfillsWhereNeeded, readableByOldWebViews } from './dev/build/old-web-views.ts'
import { simulatedPhone } from './dev/build/simulated-phone.ts'
import { strictMode } from './dev/build/strict-mode.ts'

const oldest = ['chrome60', 'ios12']

export default defineConfig({
  base: './',
  cacheDir: '.cache/vite',
  define: {
    DEPLOYED_UPDATES: JSON.stringify({
      android: process.env.VEMO_UPDATE_URL ?? '',
      web: process.env.VEMO_WEB_UPDATE_URL ?? process.env.VEMO_UPDATE_URL ?? '',
      retiredHosts: process.env.VEMO_RETIRED_UPDATE_HOSTS?.split(/[\s,]+/) ?? [],
    }),
    DEPLOYED_SERVER_URL: JSON.stringify(process.env.VEMO_SERVER_URL ?? ''),
    DEPLOYED_BACKEND_URL: JSON.stringify(process.env.VEMO_PUSH_BACKEND_URL ?? ''),
  },
  // One build for every web view: what old phones run is what the tests run, but for the polyfills.
  plugins: [
    joinMarkup(),
    legacy({ targets: ['chrome >= 60', 'ios >= 12'], polyfills, renderModernChunks: false, externalSystemJS: true }),
    polyfillsWhereNeeded(),
    strictMode(),
    readableByOldWebViews(),
    simulatedPhone(),
  ],
  // Otherwise every name in a JSON file becomes a variable.
  json: { namedExports: false },
  // The legacy plugin leaves workers as they are.
  worker: { rolldownOptions: { transform: { target: oldest } } },
  build: {
    cssTarget: oldest,
    chunkSizeWarningLimit: 2000,
    rolldownOptions: { checks: { pluginTimings: false } },
  },
})
