import { playwright } from '@vitest/browser-playwright'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import { findBrowser } from './tools/browser.ts'
import { alias } from './vite.config.ts'

const browserTests = '**/*.browser.test.ts'

export default defineConfig({
  test: {
    // Generous, because everything runs side by side; no test waits for the clock.
    testTimeout: 20_000,
    hookTimeout: 30_000,
    projects: [
      {
        resolve: { alias },
        plugins: [vue()],
        test: {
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
          name: 'node',
          environment: 'node',
          include: ['{src,local,tools}/**/*.test.ts'],
          exclude: [browserTests],
        },
      },
      {
        resolve: { alias },
        test: {
          name: 'journeys',
          environment: 'node',
          include: ['e2e/**/*.test.ts'],
          globalSetup: ['e2e/support/build.ts'],
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        resolve: { alias },
        plugins: [vue()],
        test: {
          name: 'browser',
          include: [`client/${browserTests}`],
          browser: {
            enabled: true,
            headless: true,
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
