/** Opens the settings of a signed-in user with a dozen records, once their script is there. */
import type { Browser } from 'playwright-core'
import { seedRecords } from '../../local/service/records/samples'
import { startService } from '../../local/service/server'
import { buildClient, LOCAL_API_BASE } from '../clientBuild'
import { serveClient } from '../clientServer'
import type { Figure } from './figure'
import { signIn } from './longTask'

/**
 * An odd count gives the sorted times one middle entry: with 7 the index is (7 - 1) / 2 = 3, three
 * times on each side. An even count would give a fractional index, and so undefined.
 */
const OPENINGS = 7

/** Runs in the page: from the click until the frame that holds the account page has been painted. */
const OPEN_PANEL = `(async () => {
  const startedAt = performance.now()
  document.querySelector('.profile-button').click()
  do await new Promise(requestAnimationFrame)
  while (!document.querySelector('[data-recent-records]')?.getClientRects().length)
  await new Promise((resolve) => setTimeout(resolve))
  return performance.now() - startedAt
})()`

export async function measureSettingsPanel(browser: Browser): Promise<Figure[]> {
  await buildClient(LOCAL_API_BASE)
  const service = await startService()
  const client = await serveClient(0, service.url)
  const context = await browser.newContext({ viewport: { width: 1200, height: 800 }, locale: 'en-US' })
  try {
    const page = await context.newPage()
    await signIn(page, service)
    // Takes the first user in the map, so one has to exist by now: this can't move above the
    // sign-in.
    const [user] = service.world.users.values()
    seedRecords(service.world, { target: user!.email!, library: 'dozen' })
    await page.goto(client.url)
    await page.locator('.profile-button').waitFor()
    // Lets the loading of scripts settle first, or the first opening would also measure the
    // network.
    await page.waitForLoadState('networkidle')
    const settings = page.getByRole('dialog', { name: 'Settings' })
    const openings: number[] = []
    for (let count = 0; count < OPENINGS; count++) {
      openings.push(await page.evaluate<number>(OPEN_PANEL))
      await settings.getByRole('button', { name: 'Close' }).click()
      // OPEN_PANEL stops at the first visible record list. A dialog still on its way out would end
      // the next timing at once.
      await page.locator('.settings-dialog').waitFor({ state: 'detached' })
    }
    // Numbers need the comparator, as the default order is by text and puts 100 before 20. One
    // slow opening doesn't move the median.
    const median = openings.toSorted((a, b) => a - b)[(OPENINGS - 1) / 2]!
    return [
      { what: 'Settings: from the click to the first page', unit: 'ms', ours: median, aim: { amount: 100 } },
    ]
  } finally {
    await context.close()
    await client.close()
    await service.close()
  }
}
