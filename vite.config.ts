import legacy from '@vitejs/plugin-legacy'
import { defineConfig } from 'vite'
import { joinMarkup } from './dev/build/join-markup'

export default defineConfig({
  base: './',
  cacheDir: '.cache/vite',
  // One build for every web view: what old phones run is what the tests run.
  plugins: [joinMarkup(), legacy({ targets: ['chrome >= 60', 'ios >= 12'], renderModernChunks: false })],
  build: { chunkSizeWarningLimit: 2000 },
})
