/** Runs the client's own measurements, each in a page that holds nothing else. */
import { writeFileSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Browser } from 'playwright-core'
import { build, preview } from 'vite'

/** Modules with measurements, by the name under which a page loads them. */
const MODULES = {
  uplink: 'client/realtime/line/bench/uplinkBench.ts',
  transcript: 'client/features/transcript/bench/index.ts',
  burst: 'client/features/transcript/bench/burstBench.ts',
  floating: 'client/features/floating/bench/floatingBench.ts',
  records: 'client/features/records/transcript/bench/longRecordBench.ts',
  speech: 'client/features/speech/player/bench/speechBench.ts',
  results: 'client/realtime/results/bench/resultsBench.ts',
  viewer: 'client/features/share/viewer/bench/viewerBench.ts',
  call: 'client/features/call/bench/callBench.ts',
  frame: 'client/realtime/task/bench/frameBench.ts',
  directSocket: 'client/realtime/task/bench/directSocketBench.ts',
  settings: 'client/core/deviceSettings/bench/settingsBench.ts',
  storagePage: 'client/features/settings/storage/bench/refreshBench.ts',
  assistant: 'client/features/assistant/bench/editorBench.ts',
  workbook: 'client/features/organisation/workbook/bench/workbookBench.ts',
  lookup: 'client/locales/bench/lookupBench.ts',
}
const DIST = resolve('.cache/bench')
const STYLES = 'styles.css'
const PAGE = `<!doctype html><title>Measurement</title><link rel="stylesheet" href="/${STYLES}">`

export interface BenchPages {
  /** Calls a function of a module in a page of its own. */
  run<Result>(module: keyof typeof MODULES, name: string, options?: object): Promise<Result>
  close(): Promise<void>
}

/** Built as for people: what only helps developers would be measured too. */
async function buildModules(): Promise<void> {
  await build({
    logLevel: 'error',
    build: {
      outDir: DIST,
      copyPublicDir: false,
      cssCodeSplit: false,
      chunkSizeWarningLimit: Infinity,
      rolldownOptions: {
        input: Object.fromEntries(Object.entries(MODULES).map(([name, path]) => [name, resolve(path)])),
        preserveEntrySignatures: 'strict',
        output: {
          // Without the client's groups, which would join all measurements into one script.
          codeSplitting: true,
          entryFileNames: '[name].js',
          assetFileNames: ({ names }) =>
            names[0]?.endsWith('.css') ? STYLES : 'assets/[name]-[hash][extname]',
        },
      },
    },
  })
  writeFileSync(resolve(DIST, 'index.html'), PAGE)
}

export async function openBenchPages(browser: Browser): Promise<BenchPages> {
  await buildModules()
  const server = await preview({
    logLevel: 'error',
    build: { outDir: DIST },
    preview: { host: '127.0.0.1', port: 0 },
  })
  const url = server.resolvedUrls!.local[0]!
  return {
    async run(module, name, options) {
      const page = await browser.newPage({ viewport: { width: 1200, height: 800 } })
      try {
        await page.goto(url)
        return await page.evaluate(async ([path, call, argument]) => (await import(path))[call](argument), [
          `/${module}.js`,
          name,
          options,
        ] as const)
      } finally {
        await page.close()
      }
    },
    close: () => server.close(),
  }
}
