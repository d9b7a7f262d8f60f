// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createNetworkRecoveryProbe } from './networkRecovery'

let key: string | null
/**
 * Settles the promise of the latest probe call; an Error rejects it, as when the connection can't
 * be asked.
 */
let answer: (isAlive: boolean | Error) => void
const recover = vi.fn()
const phases: string[] = []
const probe = vi.fn(
  (_signal: AbortSignal) =>
    new Promise<boolean>((resolve, reject) => {
      answer = (result) => (result instanceof Error ? reject(result) : resolve(result))
    }),
)
const create = () =>
  createNetworkRecoveryProbe({
    getActiveKey: () => key,
    probe,
    recover,
    report: ({ phase }) => phases.push(phase),
  })

const ONLINE = { connected: true, source: 'browser_online' } as const
const OFFLINE = { connected: false, source: 'browser_offline' } as const
/**
 * The default equals the settle time, so it just lets a waiting probe start. With 0 no time passes
 * and only promises that are already settled get to run.
 */
const settle = (ms = 300): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  phases.length = 0
  key = '1:wsc'
})
afterEach(() => {
  vi.useRealTimers()
})

// Two changes in a row must lead to one probe, since the second finds the first still waiting. The
// change after the answer must start another, which makes two calls: whatever the outcome, a
// finished probe may not block the next.
it.each([
  ['a living connection alone', true, ['probe_started', 'connection_healthy'], 0],
  ['a dead one by reconnecting', false, ['probe_started', 'reconnect_requested'], 1],
  ['one that can not be asked', new Error('no'), ['probe_started', 'probe_unavailable'], 0],
])('leaves %s', async (_name, result, reported, recoveries) => {
  const network = create()
  network.handle(ONLINE)
  network.handle(ONLINE)
  await settle()
  answer(result)
  await settle(0)
  expect(phases).toEqual(reported)
  expect(recover).toHaveBeenCalledTimes(recoveries)
  network.handle(ONLINE)
  await settle()
  expect(probe).toHaveBeenCalledTimes(2)
})

// The network goes after 200 of the 300 ms, so the timer is called off before it can ask. In the
// second half the null key ends handle before a timer is even set.
it('asks nothing when the network goes again at once, or when no task runs', async () => {
  const network = create()
  network.handle(ONLINE)
  await settle(200)
  network.handle(OFFLINE)
  await settle()
  key = null
  network.handle(ONLINE)
  await settle()
  expect(probe).not.toHaveBeenCalled()
})

// Two ways to outdate an answer: first the key changes while the probe is open, then the probe is
// cancelled. Both answers say the connection is dead, and neither may lead to a reconnection.
it('does not act on the answer of a connection that is gone', async () => {
  const network = create()
  network.handle(ONLINE)
  await settle()
  key = '1:next'
  answer(false)
  await settle(0)
  network.handle(ONLINE)
  await settle()
  network.cancel()
  expect(probe.mock.lastCall?.[0].aborted).toBe(true)
  answer(false)
  await settle(0)
  expect(recover).not.toHaveBeenCalled()
})
