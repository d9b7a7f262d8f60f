import { chromium } from 'playwright-core'
import { openBenchPages } from './bench/benchPage'
import { needBrowser } from './machine'

const browser = await chromium.launch({ executablePath: needBrowser(), args: ['--autoplay-policy=no-user-gesture-required'] })
const pages = await openBenchPages(browser)
for (const [m, f] of [['settings', 'runSettingsBench'], ['lookup', 'runLookupBench'], ['frame', 'runFrameBench'], ['results', 'runResultsBench'], ['transcript', 'runTranscriptBench']] as const) {
  const begin = Date.now()
  try { console.log(m, JSON.stringify(await pages.run(m, f)), Date.now() - begin, 'ms') } catch (e) { console.log(m, e) }
}
await pages.close()
await browser.close()
