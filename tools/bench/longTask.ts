/** Four hours of talk at high speed, in the whole client: what they leave behind in the page. */
import type { Browser, CDPSession, Page } from 'playwright-core'
import { sleep } from '@shared/util/time'
import type { LiveTask } from '../../local/service/live/task'
import { startService, type LocalService } from '../../local/service/server'
import { clientOf, frame } from '../../local/service/testing'
import { buildClient, LOCAL_API_BASE } from '../clientBuild'
import { serveClient } from '../clientServer'
import { WELCOME_GUIDE_SEEN } from '../welcomeGuideSeen'
import type { Figure } from './figure'

const HOURS = 4
const SHORT_MINUTES = 5
const LOUD = 8000
const FRAME_MS = 128
/** The service answers the first piece with half a sentence, and the second with all of it. */
const PIECES_FRAMES = [10, 30]
/** End stands where Start was, and takes no press until a double click is over. */
const DOUBLE_CLICK_MS = 700
/** Notices and fading dialogs are gone by then. */
const SETTLE_MS = 5000
/** A sentence is a record with two sides, and has a place in a panel: not many times what a plain one takes. */
const RECORD_RATIO = 5

/** Counts the timers that wait. Text, since the page runs it before anything else. */
const COUNT_TIMERS = `
  window.waitingTimers = new Set()
  for (const kind of ['Timeout', 'Interval']) {
    const [set, clear] = [window['set' + kind], window['clear' + kind]]
    window['set' + kind] = (run, ...rest) => {
      const id = set(() => {
        if (kind === 'Timeout') waitingTimers.delete(id)
        run()
      }, ...rest)
      waitingTimers.add(id)
      return id
    }
    window['clear' + kind] = (id) => {
      waitingTimers.delete(id)
      clear(id)
    }
  }`

interface Belongings {
  heapBytes: number
  /** Elements and texts that scripts hold although they are in no page. */
  detached: number
  listeners: number
  timers: number
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

export async function signIn(page: Page, service: LocalService): Promise<void> {
  const token = await clientOf(service).signIn()
  const [userId] = service.world.users.keys()
  const record = JSON.stringify({ version: 1, token, userId, region: 'global' })
  await page.addInitScript(`localStorage.setItem('rovuze_auth_credentials_v1', ${JSON.stringify(record)})`)
  await page.addInitScript(WELCOME_GUIDE_SEEN)
}

async function beginTask(page: Page, { world }: LocalService): Promise<LiveTask> {
  const id = world.nextTaskId
  await button(page, 'Start Translation').click()
  await button(page, 'Pause Translation').waitFor()
  await sleep(DOUBLE_CLICK_MS)
  return world.tasks.get(id)!
}

async function endTask(page: Page): Promise<void> {
  await button(page, 'End Translation').click()
  await page
    .getByRole('dialog', { name: 'End Translation' })
    .getByRole('button', { name: 'End', exact: true })
    .click()
  await page.locator('[data-records-route-surface] > header').getByRole('button', { name: 'Close' }).click()
  await button(page, 'Start Translation').waitFor()
}

async function talk(page: Page, task: LiveTask, minutes: number): Promise<void> {
  const pieces = PIECES_FRAMES.map((frames) =>
    Buffer.concat(Array.from({ length: frames }, () => frame(LOUD))),
  )
  const sentenceMs = PIECES_FRAMES.reduce((sum, frames) => sum + frames * FRAME_MS, 0)
  for (let minute = 0; minute < minutes; minute++) {
    for (let ms = 0; ms < 60_000; ms += sentenceMs) for (const piece of pieces) task.hear(piece)
    await page.evaluate('new Promise(requestAnimationFrame)')
  }
}

async function countBelongings(page: Page, devtools: CDPSession): Promise<Belongings> {
  await devtools.send('HeapProfiler.collectGarbage')
  const attached = await page.evaluate(() => {
    const walker = document.createTreeWalker(document)
    let count = 1
    while (walker.nextNode()) count++
    return count
  })
  const { metrics } = await devtools.send('Performance.getMetrics')
  const metric = (name: string): number => metrics.find((one) => one.name === name)!.value
  return {
    heapBytes: metric('JSHeapUsedSize'),
    detached: metric('Nodes') - attached,
    listeners: metric('JSEventListeners'),
    timers: await page.evaluate<number>('waitingTimers.size'),
  }
}

/** One copy alone would be lost in the scatter of the page's memory. */
const COPIES = 10

/** What was said, in the plainest form that a page could keep. */
const plainRecords = ({ transcript }: LiveTask, from: number): object[] =>
  transcript.sentences
    .slice(from)
    .map(({ translations, ...sentence }) => ({ ...sentence, ...Object.fromEntries(translations) }))

async function playHours(page: Page, service: LocalService): Promise<Figure[]> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const count = () => countBelongings(page, devtools)

  // The first task brings in what is loaded once and stays.
  await talk(page, await beginTask(page, service), SHORT_MINUTES)
  await endTask(page)
  await sleep(SETTLE_MS)
  const before = await count()

  const task = await beginTask(page, service)
  await talk(page, task, 60)
  const afterAnHour = await count()
  const said = task.transcript.sentences.length
  await talk(page, task, (HOURS - 1) * 60)
  const atTheEnd = await count()
  const records = JSON.stringify(plainRecords(task, said))
  await page.evaluate(
    ([text, copies]) =>
      Object.assign(window, { kept: Array.from({ length: copies }, () => JSON.parse(text)) }),
    [records, COPIES] as const,
  )
  const withRecords = await count()
  await endTask(page)
  await sleep(SETTLE_MS)
  const after = await count()

  const grown = (kind: 'detached' | 'listeners' | 'timers'): number => Math.max(0, after[kind] - before[kind])
  return [
    {
      what: 'Four hours of talk: memory, against plain records',
      unit: 'MB',
      ours: (atTheEnd.heapBytes - afterAnHour.heapBytes) / 1e6,
      rival: (withRecords.heapBytes - atTheEnd.heapBytes) / COPIES / 1e6,
      aim: { ratio: RECORD_RATIO },
    },
    {
      what: 'Four hours of talk: elements, listeners, timers left',
      unit: '',
      ours: grown('detached') + grown('listeners') + grown('timers'),
      aim: { amount: 0 },
    },
  ]
}

export async function measureLongTask(browser: Browser): Promise<Figure[]> {
  await buildClient(LOCAL_API_BASE)
  const service = await startService()
  const client = await serveClient(0, service.url)
  const context = await browser.newContext({ viewport: { width: 1200, height: 800 }, locale: 'en-US' })
  try {
    const page = await context.newPage()
    await page.addInitScript(COUNT_TIMERS)
    await signIn(page, service)
    await page.goto(client.url)
    return await playHours(page, service)
  } finally {
    await context.close()
    await client.close()
    await service.close()
  }
}
