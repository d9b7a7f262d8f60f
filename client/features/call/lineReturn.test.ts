/*
 * Drives a host and a guest against a call service whose line can be cut, stand still or swallow
 * handshakes, and checks what each side tells its user and how soon both are back. Each test
 * builds its own fixture, breaks the line, lets time go by with `pass`, and reads the state only
 * then. Calls that may not settle while the line is down are started with `void` and not awaited.
 */
import { expect, it } from 'vitest'
import { type CallFixture, createCallFixture, pass } from './testing/callFixture'

type Service = CallFixture['service']

const LINES: [string, (service: Service) => void, (service: Service) => void][] = [
  [
    'was cut',
    (service) => {
      // The fault is set before the cuts, so that the very first try to reconnect already meets
      // it.
      service.faults.isOffline = true
      service.cut('host')
      service.cut('guest')
    },
    (service) => (service.faults.isOffline = false),
  ],
  ['stood still', (service) => service.stand(), (service) => service.flow()],
  [
    'answered no handshake',
    (service) => {
      service.faults.swallowsHandshakes = true
      service.cut('host')
      service.cut('guest')
    },
    (service) => (service.faults.swallowsHandshakes = false),
  ],
]

it.each([
  [6000, false],
  [9000, true],
])('says %i ms after an end on a standing line that there is no connection: %s', async (waitedMs, isTold) => {
  const { host, service, connect } = createCallFixture()
  await connect()
  service.stand()
  void host.hangUp()
  await pass(waitedMs)
  // The notice of a delayed end comes somewhere between 6 and 9 s. The call stays in `ending`
  // meanwhile, and once the line flows the end still arrives without a second `hangUp`.
  expect([host.stage, host.isEndDelayed]).toEqual(['ending', isTold])
  service.flow()
  await pass(4000)
  expect([service.call().status, host.isEndDelayed]).toEqual(['ended', false])
})

it.each(LINES)(
  'has both back within 15 s of a line that %s, and at once when told',
  async (_how, lose, mend) => {
    const { host, service, connect } = createCallFixture()
    const guest = await connect()
    const isBack = (): boolean => host.runtime.started && guest.runtime.started
    /** Another phase of the tries each time. */
    for (let outageMs = 12_000; outageMs < 90_000; outageMs += 7300) {
      // One call lives through all 22 outages: eleven lengths from 12,000 to 85,000 ms, each
      // mended once silently and once with the browser's `online` event. Silently, both sides have
      // 15 s to find the line again by their own tries; told, they have 1 s.
      for (const isTold of [false, true]) {
        lose(service)
        await pass(outageMs)
        expect(isBack()).toBe(false)
        mend(service)
        if (isTold) dispatchEvent(new Event('online'))
        await pass(isTold ? 1000 : 15_000)
        expect([isBack(), host.runtime.connectionState], `${outageMs} ms, told: ${isTold}`).toEqual([
          true,
          'live',
        ])
      }
    }
  },
)

it('tells a host who waits that there is no connection, and rings as soon as it is back', async () => {
  const { host, service, openLoadedTab, join } = createCallFixture()
  void host.createCall()
  await pass(3000)
  expect(host.isOutOfReach).toBe(false)
  service.stand()
  await pass(10_000)
  // Being out of reach doesn't end the waiting: the stage stays, so a guest who joins later can
  // still ring.
  expect([host.stage, host.isOutOfReach]).toEqual(['waiting', true])
  service.flow()
  await pass(100)
  expect(host.isOutOfReach).toBe(false)
  await join(await openLoadedTab())
  await pass(2000)
  expect(host.stage).toBe('incoming')
})

it('marks in the text of both where the line has missed speech, and only there', async () => {
  const { host, service, connect } = createCallFixture()
  const guest = await connect()
  const gaps = () => [host.runtime, guest.runtime].map((call) => call.gaps.map(({ missedMs }) => missedMs))
  service.cut('host')
  await pass(10_000)
  // A cut that is mended by reconnecting within these 10 s leaves no gap on either side.
  expect(gaps()).toEqual([[], []])
  service.stand()
  await pass(20_000)
  service.flow()
  await pass(15_000)
  // A precision of -4 allows a difference of less than 5000 ms, so anything between 17 and 27 s
  // passes for the 20 s standstill.
  const about20s = [expect.closeTo(22_000, -4)]
  expect(gaps()).toEqual([about20s, about20s])
})

it.each([
  ['host', 'guest'],
  ['guest', 'host'],
] as const)(
  'marks in the text of the other side each return of a %s, but not their absence’s length',
  async (side, other) => {
    const { host, service, connect } = createCallFixture()
    const guest = await connect()
    const reader = { host, guest }[other].runtime
    const speak = (sentenceId: number): void =>
      service.tell(service.call()[other], 'asr', { sentenceId, text: 'Hello.', sentenceEnd: true })
    speak(1)
    await pass(100)
    expect(reader.gaps).toEqual([])
    service.cut(side)
    await pass(10_000)
    speak(2)
    await pass(100)
    // Their old line has died without the service's notice.
    service.tell(service.call()[other], 'call_state', { state: 'connected' })
    await pass(100)
    // Two returns make two gaps: one after the cut, one for the bare `connected` that no notice of
    // a loss came before. Both lengths are null, because the reader is not told how long the other
    // side was away.
    expect(reader.gaps.map(({ missedMs }) => missedMs)).toEqual([null, null])
  },
)
