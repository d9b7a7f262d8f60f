/** Measures what must stay fast, each figure beside a plain rival of the same minute where there is one. */
import { availableParallelism, loadavg } from 'node:os'
import { chromium } from 'playwright-core'
import { openBenchPages } from './bench/benchPage'
import { measureCall } from './bench/call'
import {
  measureAssistant,
  measureBurst,
  measureCorrections,
  measureFloating,
  measureFrame,
  measureLookup,
  measureRecords,
  measureResults,
  measureSettings,
  measureSound,
  measureSpeech,
  measureStoragePage,
  measureTranscript,
  measureViewer,
  measureWorkbook,
} from './bench/clientFigures'
import { type Figure, formatTable } from './bench/figure'
import { measureLongTask } from './bench/longTask'
import { measureOnboarding } from './bench/onboarding'
import { measureOpening } from './bench/opening'
import { measureRecordings } from './bench/recordings'
import { measureSettingsPanel } from './bench/settingsPanel'
import { needBrowser } from './machine'

/** Ratios mostly hold on a busy machine; what stands alone is higher there than it should be. */
const isBusy = (): boolean => loadavg()[0]! > availableParallelism()
/**
 * Read before the browser and the build add load of their own, and again at the end for load that
 * came later. With 8 processors available, a one-minute average of 9 counts as busy and 8 doesn't.
 * On Windows loadavg gives zeros, so no machine counts as busy there.
 */
const wasBusy = isBusy()

const browser = await chromium.launch({
  executablePath: needBrowser(),
  args: [
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--autoplay-policy=no-user-gesture-required',
  ],
})
const pages = await openBenchPages(browser)

/**
 * The keys are the names taken on the command line, and their order is the order of measuring. The
 * values are functions, so that nothing runs until it is chosen.
 */
const measurements: Record<string, () => Promise<Figure[]>> = {
  sound: () => measureSound(pages),
  frame: () => measureFrame(pages),
  transcript: () => measureTranscript(pages),
  burst: () => measureBurst(pages),
  corrections: () => measureCorrections(pages),
  floating: () => measureFloating(pages),
  records: () => measureRecords(pages),
  speech: () => measureSpeech(pages),
  viewer: () => measureViewer(pages),
  call: () => measureCall(pages),
  results: () => measureResults(pages),
  settings: () => measureSettings(pages),
  storage: () => measureStoragePage(pages),
  assistant: () => measureAssistant(pages),
  workbook: () => measureWorkbook(pages),
  texts: () => measureLookup(pages),
  panel: () => measureSettingsPanel(browser),
  opening: () => measureOpening(browser),
  onboarding: () => measureOnboarding(browser),
  recordings: measureRecordings,
  hours: () => measureLongTask(browser),
}
const names = Object.keys(measurements)
const chosen = process.argv.slice(2)
/**
 * Filtering the known names, not the arguments, keeps their order and drops repeats and unknown
 * ones: `hours sound sound other` measures sound, then hours.
 */
const wanted = chosen.length ? names.filter((name) => chosen.includes(name)) : names
if (!wanted.length) console.error(`Choose from: ${names.join(', ')}`)

const figures: Figure[] = []
for (const name of wanted) {
  // Progress goes to stderr, apart from the table on stdout.
  console.error(`Measuring: ${name}`)
  try {
    // Figures are added once the whole measurement has answered, so one that fails adds none.
    figures.push(...(await measurements[name]!()))
  } catch (error) {
    console.error(`${name} could not be measured:`, error)
    // Setting the code instead of exiting lets the other measurements run and the browser close,
    // while the command still ends as failed.
    process.exitCode = 1
  }
}
console.log(`\n${formatTable(figures)}`)
if (wasBusy || isBusy())
  console.log('The machine was busy: figures without a rival would be lower on a quiet one.')

await pages.close()
await browser.close()
