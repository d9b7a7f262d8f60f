/*
 * Slows the browser's network through the DevTools protocol to check that the client's timeout
 * bounds the wait for an answer to begin, not the whole download.
 */
import { afterEach, expect, it } from 'vitest'
import { cdp } from 'vitest/browser'
import { HttpClient } from './client'

const LIMIT_MS = 600

async function limitLine(latency: number, downloadThroughput: number): Promise<void> {
  const protocol = cdp() as unknown as { send(method: string, parameters?: object): Promise<unknown> }
  await protocol.send('Network.enable')
  // Latency is in milliseconds, throughput in bytes per second; -1 means no limit.
  const limits = { offline: false, latency, downloadThroughput, uploadThroughput: -1 }
  await protocol.send('Network.emulateNetworkConditions', limits)
}
// The emulation would otherwise carry over into the next test, also after a failure.
afterEach(() => limitLine(0, -1))

/** Some hundred kilobytes. */
const fetchLargeFile = () =>
  new HttpClient().get('/package-lock.json', {
    baseURL: location.origin,
    authMode: 'independent',
    responseType: 'blob',
    timeout: LIMIT_MS,
  })

it('lets a long answer arrive for as long as data comes, and gives up one that doesn’t begin', async () => {
  await limitLine(0, 150_000)
  const askedAt = performance.now()
  expect(await fetchLargeFile()).toHaveProperty('status', 200)
  // At 150,000 bytes a second, passing 1200 ms takes a body of more than 180,000 bytes.
  expect(performance.now() - askedAt).toBeGreaterThan(2 * LIMIT_MS)
  // 3000 ms of latency outlast the 600 ms limit before anything arrives.
  await limitLine(5 * LIMIT_MS, 150_000)
  await expect(fetchLargeFile()).rejects.toHaveProperty('code', 'ECONNABORTED')
})
