/** Opens the built client as a first-time visitor, on a service that answers at once. */
import type { Browser } from 'playwright-core'
import { startService } from '../../local/service/server'
import { buildClient, CLIENT_DIST, LOCAL_API_BASE } from '../clientBuild'
import { serveClient } from '../clientServer'
import { FIRST_SCREEN_LIMIT_KB, weighFirstScreen } from '../firstScreenScript'
import type { Figure } from './figure'

const OPENINGS = 7
const START_BUTTON = '[aria-label="Start Translation"]'

/** Asked in every frame. Usable is a start button that a click would reach. */
function findUsable(selector: string): number | null {
  const button = document.querySelector(selector)
  // Null is no answer for waitForFunction, which then asks again; a button not yet rendered just
  // means another round.
  if (!button) return null
  const { x, y, width, height } = button.getBoundingClientRect()
  // Something lying over the middle of the button, such as a loading screen, is what
  // elementFromPoint finds instead, and the button does not count yet.
  if (!button.contains(document.elementFromPoint(x + width / 2, y + height / 2))) return null
  return performance.now()
}

/**
 * A fresh context has no cache and no storage, so every opening loads the client as on a first
 * visit.
 */
async function openOnce(browser: Browser, url: string): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 1200, height: 800 }, locale: 'en-US' })
  try {
    const page = await context.newPage()
    await page.goto(url, { waitUntil: 'commit' })
    // The selector is handed over as an argument because the function runs in the page, where
    // START_BUTTON does not exist.
    const opening = await page.waitForFunction(findUsable, START_BUTTON)
    // The value has to be fetched before the finally block closes the context, hence the await in
    // the return.
    return (await opening.jsonValue())!
  } finally {
    await context.close()
  }
}

export async function measureOpening(browser: Browser): Promise<Figure[]> {
  await buildClient(LOCAL_API_BASE)
  const service = await startService()
  const client = await serveClient(0, service.url)
  try {
    const openings: number[] = []
    // One after another, since openings side by side would compete for the processor and slow each
    // other down.
    for (let count = 0; count < OPENINGS; count++) openings.push(await openOnce(browser, client.url))
    return [
      {
        what: 'Opening: until the home screen is usable',
        unit: 'ms',
        // Whatever else the machine does can only make an opening slower.
        ours: Math.min(...openings),
        aim: { amount: 1000 },
      },
      {
        what: 'Opening: script before that in the heaviest language, compressed with Brotli',
        unit: 'kB',
        ours: weighFirstScreen(CLIENT_DIST, 'first-russian').kilobytes,
        aim: { amount: FIRST_SCREEN_LIMIT_KB },
      },
      {
        what: 'Opening: script before a viewer’s first screen, against the home screen’s',
        unit: 'kB',
        ours: weighFirstScreen(CLIENT_DIST, 'share-viewer').kilobytes,
        rival: weighFirstScreen(CLIENT_DIST).kilobytes,
        aim: { ratio: 1 },
      },
    ]
  } finally {
    await client.close()
    await service.close()
  }
}
