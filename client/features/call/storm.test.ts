/** Random events against a host and the tabs of one guest. A failure names its seed and what happened. */
import { expect, it, vi } from 'vitest'
import { type CallFixture, createCallFixture, type GuestTab, pass } from './testing/callFixture'

/**
 * Seeds 1 to 40, each a test of its own, so one failing storm can be run again by its number.
 */
const SEEDS = Array.from({ length: 40 }, (_, at) => at + 1)
const STEPS = 70
/**
 * 2500 stands here twice and is drawn twice as often, in 2 of 9 cases. A wait of 0 lets the next
 * event fall into work that has hardly begun.
 */
const WAITS_MS = [0, 10, 25, 60, 200, 1200, 2500, 2500, 9000]
/** Longer than a start, a try of the recovery and a rejoin take together. */
const SETTLED_MS = 40_000
const RING_MS = 120_000

/**
 * Equal seeds and an equal order of draws give equal choices, so one additional draw anywhere
 * changes the rest of a storm. The shift by 0 keeps the state within 0 and 2 ** 32 - 1, so the
 * quotient stays below 1 and the index below the length: a state of 2 ** 31 with four choices
 * gives index 2. An empty list gives undefined.
 */
function createChance(seed: number) {
  let state = seed * 2_654_435_761
  return <T>(choices: readonly T[]): T => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return choices[Math.floor((state / 2 ** 32) * choices.length)]!
  }
}

type Pick = ReturnType<typeof createChance>

/** `left` are the calls that somebody has ended, each with whether that still holds. */
function createEvents(
  { host, service, devices, openTab }: CallFixture,
  tabs: GuestTab[],
  left: Map<string, () => boolean>,
  pick: Pick,
) {
  // The latest tab has two of the three places and may also win the third: with two tabs open it
  // is drawn in 5 of 6 cases. The inner draw happens on every call, whether its result is used or
  // not. Without tabs the answer is undefined.
  const tab = (): GuestTab | undefined => pick([tabs.at(-1), tabs.at(-1), pick(tabs)])
  const side = () => pick(['host', 'guest'] as const)

  /** What people do who want to talk, so that most mishaps fall into a running call. */
  function goOn(): unknown {
    // Takes one step further per event, and the order matters: a call in the way comes first, then
    // creating, then answering, and only then is it the guest's turn. Without a tab, the missing
    // code differs from the call's, which opens one.
    const latest = tabs.at(-1)
    if (host.callInTheWay) return pick([host.returnToCall, host.endCallInTheWay])()
    if (!host.isBusy) return host.createCall()
    if (host.stage === 'incoming') return host.answer()
    const isUseless =
      latest?.callCode !== service.call().code || ['ended', 'unavailable'].includes(latest.pageState.value)
    return isUseless ? tabs.push(openTab()) : latest.requestJoin()
  }

  function hangUp(): unknown {
    // Noted before hanging up, so that the note doesn't depend on what hanging up does to the
    // session.
    if (host.isBusy && host.session) left.set(host.session.callCode, () => true)
    return host.hangUp()
  }

  function leaveAsGuest(guest = tab()): void {
    // Neither is awaited, as their answers need the clock to move. Whether the guest is leaving
    // shows at once in the page state, and nothing is noted otherwise.
    void guest?.endOrDecline()
    void guest?.confirmEnd()
    if (guest?.pageState.value !== 'ending') return
    // Read now, whereas the secret and the staleness of the seat are read when checkSettled calls
    // the stored function.
    const hadSeat = guest.seat.readGuestSeat() !== null
    // Refused is who has taken the seat in a later tab, and who never heard that a first join has succeeded.
    const isOwner = (): boolean => hadSeat || service.call().secret === null
    left.set(guest.callCode, () => isOwner() && !guest.seat.isSeatStale(guest.invitation.value!.guestEpoch))
  }

  const leave = (): unknown =>
    pick([hangUp, () => tab()?.cancelRequest(), leaveAsGuest, () => service.end()])()

  /** Ends after a while, of which the browser may or may not hear. */
  function forAWhile(end: () => void): void {
    // Both draws happen now and not in the callback, so the choices don't depend on when timers
    // fire. The longest time, 25 seconds, is shorter than SETTLED_MS, so these mishaps are over
    // when checkSettled looks. Where two of a kind overlap, the earlier one's end ends both.
    const isTold = pick([true, false])
    setTimeout(() => (end(), isTold && dispatchEvent(new Event('online'))), pick([100, 4000, 12_000, 25_000]))
  }

  const mishaps: Record<string, () => unknown> = {
    cut: () => service.cut(side()),
    migration: () => service.migrate(side()),
    outage() {
      service.faults.isOffline = true
      // Being offline stops requests and new sockets, but leaves an open socket as it is, so that
      // one is cut here.
      service.cut(side())
      forAWhile(() => (service.faults.isOffline = false))
    },
    standingLine() {
      service.stand()
      forAWhile(service.flow)
    },
    swallowedHandshakes() {
      service.faults.swallowsHandshakes = true
      service.cut(side())
      forAWhile(() => (service.faults.swallowsHandshakes = false))
    },
    hangUpWithoutLine() {
      // The outage has to come first: a request looks at isOffline after its latency and then
      // fails without having been carried out.
      mishaps.outage?.()
      void pick([hangUp, leaveAsGuest])()
    },
    lostAnswer: () =>
      (service.lostAnswers[
        pick(['createSession', 'endCurrentSession', 'endAsGuest', 'getCurrentSession'] as const)
      ] = 1),
    reload() {
      tabs.pop()?.close()
      tabs.push(openTab())
    },
    secondTab: () => tabs.push(openTab()),
    anyTabJoins: () => tab()?.requestJoin(),
    anyTabComesBack: () => tab()?.comeBack(),
    orderlyEnd: () => service.cut('host', 1000),
    lookForCall: () => host.findCallInTheWay(),
    lostJoinAnswer() {
      // Set for a rejoin but not for a first join, whose guest would not have learned the secret
      // and would be refused a seat that is no longer free.
      service.lostAnswers.joinPublic = service.call().secret ? 1 : 0
      service.cut('guest')
    },
    lostStartAnswer: () => (service.faults.omitsStartAnswer = pick([true, false, false])),
    microphone: () => devices.plug('inputs', pick(['built-in', 'headset']), pick([true, true, false])),
    speaker: () => devices.plug('outputs', 'headphones', pick([true, false])),
    chooseSpeaker: () => pick([host.runtime, tab()?.runtime])?.setOutputDevice(pick(['', 'headphones'])),
    leave,
  }
  const events = Object.entries(mishaps)
  // One goOn for each mishap, so half of all draws move the call forward.
  return [...events, ...events.map((): [string, () => unknown] => ['goOn', goOn])]
}

/** Holds at every moment. */
function checkAlways({ host, devices }: CallFixture, tabs: GuestTab[]): void {
  // These are upper bounds, since a side may not have opened its devices yet. A busy host and one
  // tab in the call allow two of each kind; a host who is ending no longer counts.
  const mayListen = tabs.filter(
    (tab) => tab.joining.value || ['waiting', 'call'].includes(tab.pageState.value),
  )
  const allowed = mayListen.length + Number(host.isBusy && host.stage !== 'ending')
  expect(devices.openTracks().length, 'open microphones').toBeLessThanOrEqual(allowed)
  expect(devices.openContexts(16_000).length, 'capturing contexts').toBeLessThanOrEqual(allowed)
  expect(devices.openContexts(24_000).length, 'playing contexts').toBeLessThanOrEqual(allowed)
}

/** Holds once the service has been within reach for a while. */
function checkSettled(
  { host, service }: CallFixture,
  tabs: GuestTab[],
  left: Map<string, () => boolean>,
): void {
  const call = service.call()
  // It is enough to look at the latest call, because the service creates none before the earlier
  // one has ended.
  if (left.get(call.code)?.()) expect(call.status, 'a call that somebody has ended').toBe('ended')
  const seated = tabs.filter(({ pageState }) => ['waiting', 'call'].includes(pageState.value))
  expect(seated.length, 'holders of the seat').toBeLessThanOrEqual(call.status === 'ended' ? 0 : 1)
  for (const { runtime, pageState } of seated) {
    expect(runtime.localConnectionState).toBe('connected')
    expect(pageState.value).toBe(call.status === 'active' ? 'call' : 'waiting')
  }
  expect(
    tabs.filter((tab) => tab.joining.value || ['loading', 'ending'].includes(tab.pageState.value)),
  ).toEqual([])
  // The matcher in the middle accepts any stage that doesn't contain "ending".
  expect([host.busyAction, host.stage, host.isEndDelayed]).toEqual([
    false,
    expect.not.stringMatching('ending'),
    false,
  ])
  if (!host.isBusy) return
  expect(host.stage).toBe(
    { active: 'live', waiting: call.guest ? 'incoming' : 'waiting', ended: 'ended' }[call.status],
  )
  expect(host.runtime.started).toBe(call.status === 'active')
}

/** A host who wants to talk gets into a call, whatever is left of an earlier one. */
async function checkWayIn({ host, service }: CallFixture, pick: Pick): Promise<void> {
  if (host.isBusy) return
  void host.createCall()
  // The first wait is for creating a call or hearing that one is in the way, the second for
  // returning to that one or ending it.
  await pass(300)
  if (host.callInTheWay) void pick([host.returnToCall, host.endCallInTheWay])()
  await pass(300)
  // A host may remain without a call here if the earlier one was ended. What must not be left is
  // an idle host beside a call that is still waiting or active.
  expect([host.isBusy, service.call().status], 'a way into a call').not.toEqual([false, 'waiting'])
  expect([host.isBusy, service.call().status], 'a way into a call').not.toEqual([false, 'active'])
}

it.each(SEEDS)('keeps a call sound through storm %i', async (seed) => {
  const fixture = createCallFixture()
  const { host, service, devices } = fixture
  const pick = createChance(seed)
  const tabs: GuestTab[] = []
  const left = new Map<string, () => boolean>()
  const events = createEvents(fixture, tabs, left, pick)
  const story: string[] = []
  vi.spyOn(console, 'warn').mockImplementation(() => {})

  try {
    for (let step = 1; step <= STEPS; step += 1) {
      const [name, happen] = pick(events)
      // Told before the event happens, with the state it meets, so the last entry is the one that
      // broke the rule.
      story.push(`${name} (${host.stage}/${tabs.at(-1)?.pageState.value})`)
      // Not awaited: most of these finish only when the clock moves, which the next line does.
      void happen()
      await pass(pick(WAITS_MS))
      checkAlways(fixture, tabs)
      if (step % 10 !== 0) continue
      // No timer ends this one, so it is taken back before settling. Lost answers stay until the
      // check is done, and are cleared so that the way in isn't disturbed.
      service.faults.omitsStartAnswer = false
      await pass(SETTLED_MS)
      checkSettled(fixture, tabs, left)
      service.lostAnswers = {}
      await checkWayIn(fixture, pick)
    }
    // Long enough for any ringing to have run out, so nobody may still show an incoming call.
    await pass(RING_MS)
    expect([host.stage, ...tabs.map(({ pageState }) => pageState.value)]).not.toContain('incoming')
    service.end()
    await pass(SETTLED_MS)
    checkSettled(fixture, tabs, left)
    // After the last call has ended, a socket, track or timer that remains belongs to something
    // that wasn't stopped.
    expect([host.isBusy, service.openSockets(), devices.openTracks(), vi.getTimerCount()]).toEqual([
      false,
      [],
      [],
      0,
    ])
  } catch (error) {
    throw new Error(`After: ${story.join(', ')}`, { cause: error })
  }
})
