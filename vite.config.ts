import { existsSync, readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import Components from 'unplugin-vue-components/vite'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import meta from './package.json' with { type: 'json' }

/** Shared widgets can be tried and tested side by side on `/#/gallery`, which the shipped app hasn't got. */
const gallery: Plugin = {
  name: 'gallery',
  apply: (_, { command }) => command === 'serve' || !!process.env.VITEST,
  transformIndexHtml: { order: 'pre', handler: (html) => html.replace('/src/main.ts', '/test/gallery/main.ts') },
}

/** Lucide's icons are drawn by `src/look/icon.ts`. */
const icons: Plugin = {
  name: 'icons',
  enforce: 'pre',
  resolveId: (id, importer) =>
    id.endsWith('/createLucideIcon.mjs') && importer?.includes('@lucide/vue') ? resolve('src/look/icon.ts') : undefined,
}

const vant = 'node_modules/vant/es'
const styles = readdirSync(vant)
  .filter((name) => existsSync(`${vant}/${name}/style/index.mjs`))
  .map((name) => `vant/es/${name}/style/index`)

export default defineConfig({
  define: { __VERSION__: JSON.stringify(meta.version) },
  // Vant's controls are written as tags; each brings its own script and style to the screen that uses it.
  plugins: [icons, vue(), Components({ dirs: [], dts: false, resolvers: [VantResolver()] }), gallery],
  // Two servers side by side keep out of each other's way.
  cacheDir: `node_modules/.vite/${process.env.PORT ?? 'app'}`,
  // All of Vant at once: found one by one, each control would reload the page that is being worked on.
  optimizeDeps: { include: ['vant/es', ...styles], rolldownOptions: { plugins: [icons] } },
  build: {
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            { name: 'index', test: /index\.html|first_paint\.ts/, priority: 2 },
            // What every start calls for once its screen lives.
            { name: 'awake', test: /src\/(shell\/(app|preload)|assistant\/chat\/tab_lifecycle)\.ts/, priority: 1 },
            // What many screens share: each icon and each control would be a file, and a start would fetch a hundred.
            { name: 'icons', test: /@lucide/, priority: 1 },
            { name: 'pieces', test: /src|vant/, minShareCount: 6 },
          ],
        },
      },
    },
  },
  test: {
    reporters: ['default', './tools/test_summary.ts'],
    maxWorkers: '75%', // each road has a browser beside it
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          include: ['{src,sandbox}/**/*.test.ts'],
          environment: 'node',
          setupFiles: './tools/browser_globals.ts',
        },
      },
      {
        extends: true,
        test: {
          name: 'roads',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          setupFiles: './tools/browser_globals.ts',
          globalSetup: './tools/build.mjs',
          isolate: false, // the sandbox and the browser's driver are loaded once by each worker
          testTimeout: 60_000,
          retry: process.env.CI ? 2 : 0, // a browser on a busy machine is late at times
          expect: { poll: { timeout: 8_000 } },
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
