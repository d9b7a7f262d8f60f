/** Opens the built client as a first-time visitor, on a service that answers at once. */
import { brotliCompressSync } from 'node:zlib'
import type { Browser } from 'playwright-core'
import { startService } from '../../local/service/server'
import { buildClient, LOCAL_API_BASE } from '../clientBuild'
import { serveClient } from '../clientServer'
import type { Figure } from './figure'

const OPENINGS = 7
const START_BUTTON = '[aria-label="Start Translation"]'

interface Opening {
  usableAt: number
  /** Addresses of what had been loaded by then. */
  scripts: string[]
}

/** Asked in every frame. Usable is a start button that a click would reach. */
function findUsable(selector: string): Opening | null {
  const button = document.querySelector(selector)
  if (!button) return null
  const { x, y, width, height } = button.getBoundingClientRect()
  if (!button.contains(document.elementFromPoint(x + width / 2, y + height / 2))) return null
  const files = performance.getEntriesByType('resource')
  return {
    usableAt: performance.now(),
    scripts: files.map(({ name }) => name).filter((name) => name.endsWith('.js')),
  }
}

async function openOnce(browser: Browser, url: string): Promise<Opening> {
  const context = await browser.newContext({ viewport: { width: 1200, height: 800 }, locale: 'en-US' })
  try {
    const page = await context.newPage()
    await page.goto(url, { waitUntil: 'commit' })
    const opening = await page.waitForFunction(findUsable, START_BUTTON)
    return (await opening.jsonValue())!
  } finally {
    await context.close()
  }
}

async function compressedKilobytes(addresses: readonly string[]): Promise<number> {
  const sizes = addresses.map(async (address) => {
    const script = await (await fetch(address)).arrayBuffer()
    return brotliCompressSync(script).length
  })
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0) / 1000
}

export async function measureOpening(browser: Browser): Promise<Figure[]> {
  await buildClient(LOCAL_API_BASE)
  const service = await startService()
  const client = await serveClient(0, service.url)
  try {
    const openings: Opening[] = []
    for (let count = 0; count < OPENINGS; count++) openings.push(await openOnce(browser, client.url))
    const kilobytes = await compressedKilobytes(openings[0]!.scripts)
    return [
      {
        what: 'Opening: until the home screen is usable',
        unit: 'ms',
        // Whatever else the machine does can only make an opening slower.
        ours: Math.min(...openings.map(({ usableAt }) => usableAt)),
        aim: { amount: 1000 },
      },
      {
        what: 'Opening: script before that, compressed with Brotli',
        unit: 'kB',
        ours: kilobytes,
        aim: { amount: 300 },
      },
    ]
  } finally {
    await client.close()
    await service.close()
  }
}
