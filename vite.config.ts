import { existsSync, readdirSync } from 'node:fs'
import { resolve } from 'node:path'
import { VantResolver } from '@vant/auto-import-resolver'
import vue from '@vitejs/plugin-vue'
import Components from 'unplugin-vue-components/vite'
import type { Plugin } from 'vite'
import { defineConfig } from 'vitest/config'
import meta from './package.json' with { type: 'json' }

/** Adds the screen `/#/gallery`, which shows all shared widgets. Only for the dev server and for tests. */
const gallery: Plugin = {
  name: 'gallery',
  apply: (_, { command }) => command === 'serve' || !!process.env.VITEST,
  transformIndexHtml: { order: 'pre', handler: (html) => html.replace('/src/main.ts', '/test/gallery/main.ts') },
}

/** Makes Lucide's icons use `src/look/icon.ts`, which renders them faster than Lucide's own code. */
const icons: Plugin = {
  name: 'icons',
  enforce: 'pre',
  resolveId: (id, importer) =>
    id.endsWith('/createLucideIcon.mjs') && importer?.includes('@lucide/vue') ? resolve('src/look/icon.ts') : undefined,
}

const vant = 'node_modules/vant/es'
/** The CSS modules of all Vant components. */
const styles = readdirSync(vant)
  .filter((name) => existsSync(`${vant}/${name}/style/index.mjs`))
  .map((name) => `vant/es/${name}/style/index`)

export default defineConfig({
  define: { __VERSION__: JSON.stringify(meta.version) },
  // `Components` imports a Vant component and its CSS wherever a template contains its tag, such as <van-popup>.
  plugins: [icons, vue(), Components({ dirs: [], dts: false, resolvers: [VantResolver()] }), gallery],
  // Each port has a cache of its own, so that several dev servers can run at the same time.
  cacheDir: `node_modules/.vite/${process.env.PORT ?? 'app'}`,
  // Prepares all of Vant when the dev server starts. Otherwise, each newly used component would reload the page.
  optimizeDeps: { include: ['vant/es', ...styles], rolldownOptions: { plugins: [icons] } },
  build: {
    // The oldest browsers in which the app works. Vite's own default would need iOS 16.4.
    target: ['chrome97', 'ios16'],
    chunkSizeWarningLimit: 700,
    rolldownOptions: {
      output: {
        codeSplitting: {
          groups: [
            { name: 'index', test: /index\.html|first_paint\.ts/, priority: 2 },
            // Code that every start loads right after the first paint, in one file.
            { name: 'awake', test: /src\/(shell\/(app|preload)|assistant\/chat\/tab_lifecycle)\.ts/, priority: 1 },
            // Code that many screens share. Without the next two groups, each icon and widget would be a file of its
            // own, and every start would load a hundred files.
            { name: 'icons', test: /@lucide/, priority: 1 },
            { name: 'pieces', test: /src|vant/, minShareCount: 6 },
          ],
        },
      },
    },
  },
  test: {
    reporters: ['default', './tools/test_summary.ts'],
    maxWorkers: '75%', // leaves some processor time for the browser that each browser test runs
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
          name: 'browser',
          include: ['test/**/*.test.ts'],
          environment: 'node',
          setupFiles: './tools/browser_globals.ts',
          globalSetup: './tools/build.mjs',
          isolate: false, // each worker loads the sandbox and Playwright only once, not again for each test file
          testTimeout: 60_000,
          retry: process.env.CI ? 2 : 0, // on a busy machine, the browser is sometimes too slow for a test
          expect: { poll: { timeout: 8_000 } },
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
