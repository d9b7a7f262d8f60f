import { availableParallelism } from 'node:os'
import { resolve } from 'node:path'
import { playwright } from '@vitest/browser-playwright'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { findBrowser, hasSafari } from './tools/browser.ts'
import { testCachePlugin } from './tools/testCache.ts'
import { alias } from './vite.config.ts'

const browserTests = '**/*.browser.test.ts'

/** Generous, because everything runs side by side; no test waits for the clock. */
const patience = {
  setupFiles: ['./tools/testPatience.ts'],
  expect: { poll: { timeout: 15_000 } },
  testTimeout: 30_000,
  hookTimeout: 30_000,
}

/** Real sound and real windows depend on a machine that may stumble; a fault of ours comes back. */
const real = { ...patience, retry: 2 }

/** Journeys that listen to real sound or steer several windows break on a busy machine: few of them run at a time. */
const soundTests = 'e2e/**/*.sound.test.ts'

/** Journeys in the engine of Safari, which draws with all cores. */
const safariTests = 'e2e/**/*.safari.test.ts'

const cores = availableParallelism()

const journeys = {
  ...real,
  environment: 'node' as const,
  globalSetup: ['e2e/support/build.ts'],
  setupFiles: [...real.setupFiles, './e2e/support/end.ts'],
  testTimeout: 180_000,
  hookTimeout: 60_000,
  maxWorkers: Math.max(1, Math.floor(cores * 0.75)),
  sequence: { groupOrder: 1 },
}

export default defineConfig({
  test: {
    silent: 'passed-only',
    // Entries are named by their content and written atomically, so runs can share them.
    experimental: { fsModuleCache: true, fsModuleCachePath: resolve('.cache/vitest-modules') },
    projects: [
      {
        resolve: { alias },
        plugins: [vue(), testCachePlugin()],
        test: {
          ...patience,
          // What needed it is named at the end of a run.
          retry: 1,
          name: 'client',
          environment: 'happy-dom',
          // Its modules import style sheets, which Node can't read.
          server: { deps: { inline: ['element-plus'] } },
          include: ['client/**/*.test.ts'],
          exclude: [browserTests],
        },
      },
      {
        resolve: { alias },
        test: {
          ...patience,
          name: 'node',
          environment: 'node',
          include: ['{src,native-helpers,local,tools}/**/*.test.ts'],
          exclude: [browserTests],
        },
      },
      {
        resolve: { alias },
        test: {
          ...journeys,
          name: 'journeys',
          include: ['e2e/**/*.test.ts'],
          exclude: [soundTests, safariTests],
        },
      },
      {
        resolve: { alias },
        test: {
          ...journeys,
          name: 'sound journeys',
          include: [soundTests],
          maxWorkers: Math.max(1, Math.floor(cores * 0.4)),
          sequence: { groupOrder: 2 },
        },
      },
      {
        resolve: { alias },
        test: {
          ...journeys,
          name: 'safari journeys',
          include: hasSafari() ? [safariTests] : [],
          expect: { poll: { timeout: 45_000 } },
          maxWorkers: 2,
          sequence: { groupOrder: 3 },
        },
      },
      {
        resolve: { alias },
        plugins: [vue()],
        test: {
          ...real,
          name: 'browser',
          include: [`client/${browserTests}`],
          browser: {
            enabled: true,
            headless: true,
            // Beside everything else the browser may take its time to open.
            connectTimeout: 300_000,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findBrowser(),
                args: [
                  '--use-fake-device-for-media-stream',
                  '--use-fake-ui-for-media-stream',
                  '--autoplay-policy=no-user-gesture-required',
                ],
              },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 1200, height: 800 } }],
          },
        },
      },
    ],
  },
})
