/** A new profile that is shown the onboarding: its first page in both layouts, and the confetti of the last. */
import type { Browser, Page } from 'playwright-core'
import { startService } from '../../local/service/server'
import { FIRST_RUN_SETTINGS } from '../../local/service/settings'
import { buildClient, LOCAL_API_BASE } from '../clientBuild'
import { serveClient } from '../clientServer'
import type { Figure } from './figure'

const OPENINGS = 5
const BURST_MS = 2800
/** A change of step, and the first change of its slides. */
const SLIDES_MS = 5500
/**
 * Widths of the window in pixels; the names end up in the row labels.
 */
const LAYOUTS = { desktop: 1200, phone: 390 }

/** Usable is a "Get started" that can be seen and that a click would reach. */
function findUsable(): number | null {
  // This function is sent to the page as text, so it can use nothing from this module. One
  // reachable button is enough, should there be several.
  const isUsable = [...document.querySelectorAll('.home-onboarding .action-button')].some((button) => {
    const { x, y, width, height } = button.getBoundingClientRect()
    // A button that is covered or outside the window fails here: the point then belongs to another
    // element or to none, and contains(null) is false.
    const isOnTop = button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    return isOnTop && button.checkVisibility({ checkOpacity: true })
  })
  // Null makes waitForFunction ask again. The time is the page's own clock, which starts with the
  // navigation, so the trip of the answer back to Node is not counted.
  return isUsable ? performance.now() : null
}

/**
 * The first callback only sets the start, and each later one closes one interval, so frames begins
 * at 1. At 60 frames a second, 2,800 ms take about 168 intervals and give 16.7 ms. Dropped frames
 * make the mean larger.
 */
async function meanFrameMs(spanMs: number): Promise<number> {
  const first = await new Promise<number>(requestAnimationFrame)
  for (let frames = 1; ; frames++) {
    const passed = (await new Promise<number>(requestAnimationFrame)) - first
    if (passed >= spanMs) return passed / frames
  }
}

export async function measureOnboarding(browser: Browser): Promise<Figure[]> {
  await buildClient(LOCAL_API_BASE)
  const service = await startService(0, { settings: FIRST_RUN_SETTINGS })
  const client = await serveClient(0, service.url)

  // A page from browser.newPage has a context of its own, with empty storage and cache, and
  // closing the page closes that too. No opening can therefore profit from the one before.
  async function inNewProfile<Result>(width: number, act: (page: Page) => Promise<Result>): Promise<Result> {
    const page = await browser.newPage({ viewport: { width, height: 800 }, locale: 'en-US' })
    return act(page).finally(() => page.close())
  }

  async function open(page: Page): Promise<number> {
    await page.goto(client.url, { waitUntil: 'commit' })
    return (await (await page.waitForFunction(findUsable)).jsonValue())!
  }

  async function celebrate(page: Page): Promise<Figure> {
    // Init scripts run before the page's own, so the client finds this draft when it starts and
    // goes to the last step.
    await page.addInitScript(`localStorage.setItem('onboarding_mobile_draft_v1', '{"step":"complete"}')`)
    await page.goto(client.url)
    const replay = page.getByRole('button', { name: 'Replay celebration' })
    await replay.waitFor()
    // Two bursts, 5,600 ms, give the page time to come to rest; confetti still falling would slow
    // the frames of the rival.
    await page.waitForTimeout(2 * BURST_MS)
    const rival = await page.evaluate(meanFrameMs, BURST_MS)
    await replay.click()
    const ours = await page.evaluate(meanFrameMs, BURST_MS)
    return {
      what: 'Onboarding: a frame of confetti, against an empty one',
      unit: 'ms',
      ours,
      rival,
      aim: { ratio: 1 },
    }
  }

  async function watchSlides(page: Page): Promise<Figure> {
    await page.addInitScript(`localStorage.setItem('onboarding_desktop_draft_v1', '{"step":"scenario"}')`)
    await page.goto(client.url)
    await page.getByRole('button', { name: 'Online meetings' }).click()
    await page.waitForTimeout(BURST_MS)
    // The rival is the same page before the change of step, so the two spans differ by what the
    // slides add.
    const rival = await page.evaluate(meanFrameMs, SLIDES_MS)
    await page.getByRole('button', { name: 'Next' }).click()
    const ours = await page.evaluate(meanFrameMs, SLIDES_MS)
    return {
      what: 'Onboarding: a frame of the desktop’s slides, against an empty one',
      unit: 'ms',
      ours,
      rival,
      aim: { ratio: 1 },
    }
  }

  try {
    const figures: Figure[] = []
    for (const [layout, width] of Object.entries(LAYOUTS)) {
      const openings: number[] = []
      for (let count = 0; count < OPENINGS; count++) openings.push(await inNewProfile(width, open))
      const what = `Onboarding: until the first page is usable, ${layout}`
      // The quickest opening counts, as the one least disturbed by other work on the machine.
      figures.push({ what, unit: 'ms', ours: Math.min(...openings), aim: { amount: 1000 } })
    }
    return [
      ...figures,
      await inNewProfile(LAYOUTS.phone, celebrate),
      await inNewProfile(LAYOUTS.desktop, watchSlides),
    ]
  } finally {
    await client.close()
    await service.close()
  }
}
