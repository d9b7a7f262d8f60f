/*
 * Plays calls between a host, guest tabs and a faked service, and compares what the guest's page
 * shows with what the service and the storage hold. The fixture's connect gives a guest who is in
 * a call, ring one who waits for the host, and openLoadedTab with join the steps in between. Tabs
 * share one localStorage, so a later tab finds the seat of an earlier one, as after a reload. Many
 * actions are started without being awaited and then given time by pass, because a fault has to
 * strike in the middle of them. The epoch goes up with each join that the service takes, even if
 * its answer is lost.
 */
import { AxiosError } from 'axios'
import { expect, it, vi } from 'vitest'
import { sleep } from '@shared/util/time'
import { callLinkApi } from '../api/callLinkApi'
import { type CallFixture, createCallFixture, type GuestTab, pass, signInAs } from '../testing/callFixture'
import { useGuestMicrophone } from './useGuestMicrophone'

/**
 * Read straight from the storage and not through a controller, so it shows what another tab would
 * find; null without a seat.
 */
const storedSeat = () =>
  JSON.parse(localStorage.getItem('callLink.regionalGuestSecret.global.call1.seat') ?? 'null')

it('returns to its seat after a reload, with the clock going on', async () => {
  const { connect, openLoadedTab, join } = createCallFixture()
  const first = await connect()
  const { callStartedAt } = first.runtime
  await pass(60_000)
  first.close()
  const second = await openLoadedTab()
  // The stored seat tells the new page of its call, but it stops at the form, since a microphone
  // is only opened after the guest's consent.
  expect([second.pageState.value, second.isInCall.value]).toEqual(['entry', true])
  await join(second)
  expect([second.pageState.value, second.runtime.callStartedAt]).toEqual(['call', callStartedAt])
})

it("keeps a guest's name through a reload, but not for an account that signs in", async () => {
  const { openLoadedTab } = createCallFixture()
  signInAs(null)
  const first = await openLoadedTab()
  first.guestName.value = 'Li'
  first.close()
  const second = await openLoadedTab()
  expect(second.guestName.value).toBe('Li')
  // Signing in drops the typed name and its stored copy. After the sign-out there is neither a
  // nickname nor a stored 'Li', so the open tab and a new one both show an empty name.
  signInAs(9)
  await pass(100)
  signInAs(null)
  await pass(100)
  expect([second.guestName.value, (await openLoadedTab()).guestName.value]).toEqual(['', ''])
})

it('lets the later of two tabs win, and the earlier one never touch the seat again', async () => {
  const { connect, openLoadedTab, join, service } = createCallFixture()
  const first = await connect()
  const [second, third] = [await openLoadedTab(), await openLoadedTab()]
  await join(second)
  // The third tab was loaded at epoch 1, before the second one's join made it 2. Its wish to end
  // the call rests on an old picture, so it must fail and leave the call active.
  await third.endOrDecline()
  await third.confirmEnd()
  expect([first.pageState.value, second.pageState.value]).toEqual(['ended', 'call'])
  expect([third.errorKey.value, service.call().status, storedSeat().epoch]).toEqual([
    'callLink.errorSeatTaken',
    'active',
    2,
  ])
})

it('goes on from a join whose answer was lost', async () => {
  const { connect, service } = createCallFixture()
  const guest = await connect()
  // The service takes these two joins, but the guest never hears of it. The epoch goes from 1 to 2
  // and 3 unseen, and the third rejoin, which is answered, makes it 4.
  service.lostAnswers.joinPublic = 2
  service.cut('guest')
  await pass(6000)
  expect([guest.pageState.value, guest.runtime.started]).toEqual(['call', true])
  expect(storedSeat()).toEqual({ secret: 'secret of call1', epoch: 4, startedAt: expect.any(Number) })
})

it.each([
  ['comes back', 1520, () => undefined, 'call', 3],
  ['ends the call', 125, (guest: GuestTab) => (guest.openEndConfirm(), guest.confirmEnd()), 'ended', 2],
])(
  '%s, although its own join arrives long after it was given up',
  async (_what, arrivesAfterMs, act, pageState, epoch) => {
    const { connect, service } = createCallFixture()
    const guest = await connect()
    // Taken before the override below, so that the real join can still reach the service after the
    // guest was told that it had failed.
    const join = vi.mocked(callLinkApi.joinPublic).getMockImplementation()!
    vi.mocked(callLinkApi.joinPublic).mockImplementationOnce(async (...given) => {
      // Between the next question about the seat and what is based on its answer.
      setTimeout(() => void join(...given), arrivesAfterMs)
      throw new AxiosError('', AxiosError.ERR_NETWORK)
    })
    service.cut('guest')
    await pass(1600)
    void act(guest)
    await pass(4000)
    // Epoch 3 is the first join, the late one and the rejoin that follows. A guest who ends the
    // call makes no further join, so it stays at 2.
    expect([guest.pageState.value, service.call().epoch]).toEqual([pageState, epoch])
    expect(service.call().status).toBe(pageState === 'call' ? 'active' : 'ended')
  },
)

it.each([30, 60, 90])(
  'ends the call although a rejoin of its own arrives %i ms later',
  async (arrivesAfterMs) => {
    const { connect, service } = createCallFixture()
    const guest = await connect()
    const join = vi.mocked(callLinkApi.joinPublic).getMockImplementation()!
    vi.mocked(callLinkApi.joinPublic).mockImplementationOnce(async (...given) => {
      // Unlike above, this join has not failed: it is still on its way when the guest ends the
      // call, and its seat is granted under the ending.
      await sleep(arrivesAfterMs)
      return join(...given)
    })
    service.cut('guest')
    await pass(1560)
    guest.openEndConfirm()
    void guest.confirmEnd()
    await pass(1000)
    expect([guest.pageState.value, guest.errorKey.value, service.call().status]).toEqual([
      'ended',
      '',
      'ended',
    ])
  },
)

it.each([
  ['request', 'waiting', ''],
  // The secret comes with that answer alone, so nothing proves whose the seat is.
  ['answer', 'entry', 'callLink.errorSeatTaken'],
])('after a first join whose %s was lost, the next one ends at %s', async (lost, pageState, errorKey) => {
  const { host, service, openLoadedTab, join } = createCallFixture()
  void host.createCall()
  await pass(200)
  const guest = await openLoadedTab()
  if (lost === 'request') service.faults.isOffline = true
  else service.lostAnswers.joinPublic = 1
  await join(guest)
  // To the guest both losses look the same. They differ at the service, which either knows nothing
  // of the guest or holds a seat for a secret that never arrived.
  expect([guest.errorKey.value, guest.runtime.micActive]).toEqual(['callLink.errorGeneric', false])
  service.faults.isOffline = false
  await join(guest)
  expect([guest.pageState.value, guest.errorKey.value]).toEqual([pageState, errorKey])
})

it.each([
  [
    'somebody else',
    async ({ openLoadedTab, join }: CallFixture) => {
      const [early, other] = [await openLoadedTab(), await openLoadedTab()]
      await join(other)
      other.cancelRequest()
      // All tabs share the storage, so without this the early tab would take the other guest's
      // seat for its own.
      localStorage.clear()
      return early
    },
  ],
  [
    'the guest, who has opened the link once more',
    async ({ openLoadedTab, join }: CallFixture) => {
      const guest = await openLoadedTab()
      await join(guest)
      guest.cancelRequest()
      // Once the service reports the seat as free, loading this tab wipes it from the shared
      // storage, under the first tab's feet.
      await openLoadedTab()
      return guest
    },
  ],
  [
    'the guest, whose line was lost for long',
    async ({ openLoadedTab, join, service }: CallFixture) => {
      const guest = await openLoadedTab()
      await join(guest)
      service.faults.isOffline = true
      service.cut('guest')
      await pass(31_000)
      // Set while the guest is still offline, so the page can't have seen its seat being given up.
      service.call().isSeatFree = true
      service.faults.isOffline = false
      await pass(5000)
      return guest
    },
  ],
])('asks for a seat that was left by %s', async (_whom, leaveSeat) => {
  const fixture = createCallFixture()
  void fixture.host.createCall()
  await pass(200)
  const guest = await leaveSeat(fixture)
  await pass(100)
  await fixture.join(guest)
  expect([guest.pageState.value, guest.errorKey.value]).toEqual(['waiting', ''])
  // The page's own state would not prove that the new request has reached the service.
  expect(fixture.service.call().guest).not.toBeNull()
})

it('declines an invitation that somebody else has asked to join and left', async () => {
  const { host, service, openLoadedTab, join } = createCallFixture()
  void host.createCall()
  await pass(200)
  const [early, other] = [await openLoadedTab(), await openLoadedTab()]
  await join(other)
  localStorage.clear()
  const decline = async () => {
    void early.endOrDecline()
    await pass(300)
    return [early.pageState.value, early.errorKey.value, service.call().status]
  }
  // While the other guest holds the seat, declining is refused and the invitation stays open. The
  // same tab, without a reload, may decline as soon as the seat is free.
  expect(await decline()).toEqual(['entry', 'callLink.errorSeatTaken', 'waiting'])
  other.cancelRequest()
  await pass(100)
  expect(await decline()).toEqual(['ended', '', 'ended'])
})

it('asks again about a link that was opened on a dead line, once that is back', async () => {
  const { host, service, openLoadedTab } = createCallFixture()
  void host.createCall()
  await pass(200)
  service.faults.isOffline = true
  const guest = await openLoadedTab()
  expect([guest.pageState.value, guest.errorKey.value]).toEqual(['unavailable', 'callLink.errorGeneric'])
  service.faults.isOffline = false
  // The page asks again only from 'unavailable' with the generic error, which is the state checked
  // above. After a real refusal this event would change nothing.
  window.dispatchEvent(new Event('online'))
  await pass(200)
  expect([guest.pageState.value, guest.errorKey.value]).toEqual(['entry', ''])
})

it('stores nothing of an answer with another epoch than the next', async () => {
  const { host, openLoadedTab, join, devices } = createCallFixture()
  void host.createCall()
  await pass(200)
  const guest = await openLoadedTab()
  // The first join of a new call has to be answered with epoch 1, so 2 can't be the answer to this
  // guest's request.
  vi.mocked(callLinkApi.joinPublic).mockResolvedValue({
    guestEpoch: 2,
    guestSecret: 's',
    ticket: 't',
    status: 'waiting',
  })
  await join(guest)
  // The refusal releases the guest's microphone; the one track still open is the host's.
  expect([guest.errorKey.value, storedSeat(), devices.openTracks().length]).toEqual([
    'callLink.errorSeatTaken',
    null,
    1,
  ])
})

it.each([
  ['a call', true, (guest: GuestTab) => (guest.openEndConfirm(), guest.confirmEnd())],
  ['an invitation', false, (guest: GuestTab) => guest.endOrDecline()],
])('leaves %s at once without a line, and ends it when that is back', async (_what, isCall, leave) => {
  const { host, service, devices, connect, openLoadedTab } = createCallFixture()
  // For an invitation the call has to be created here, and it must still be waiting when the guest
  // leaves.
  if (!isCall) await (void host.createCall(), pass(200))
  const guest = await (isCall ? connect() : openLoadedTab())
  service.faults.isOffline = true
  service.cut('guest')
  void leave(guest)
  // Checked before any time passes: the microphone must close at once and not wait for the
  // service.
  expect([guest.pageState.value, guest.runtime.micActive]).toEqual(['ending', false])
  await pass(60_000)
  expect([guest.pageState.value, guest.isEndDelayed.value]).toEqual(['ending', true])
  service.faults.isOffline = false
  dispatchEvent(new Event('online'))
  await pass(100)
  expect([guest.pageState.value, service.call().status]).toEqual(['ended', 'ended'])
  await pass(2000)
  expect([host.stage, devices.openTracks()]).toEqual(['ended', []])
})

it.each([
  ['before', 'ended'],
  ['after', 'unavailable'],
])('ends a call although the line was only back %s a reload', async (_when, reloadedTo) => {
  const { service, connect, openLoadedTab } = createCallFixture()
  const guest = await connect()
  // The old page is gone before it hears anything.
  vi.mocked(callLinkApi.endAsGuest).mockImplementationOnce(() => new Promise(() => {}))
  guest.openEndConfirm()
  void guest.confirmEnd()
  guest.close()
  // Either the line is back by the time of the reload and loading alone ends the call, or the new
  // page can't load and has to finish the ending when the line returns.
  service.faults.isOffline = reloadedTo === 'unavailable'
  const reloaded = await openLoadedTab()
  await pass(100)
  expect(reloaded.pageState.value).toBe(reloadedTo)
  service.faults.isOffline = false
  dispatchEvent(new Event('online'))
  await pass(200)
  expect([reloaded.pageState.value, service.call().status]).toEqual(['ended', 'ended'])
})

it('tries eight times quickly, then slowly, and quickly again after a success', async () => {
  const { connect, service } = createCallFixture()
  await connect()
  const attempts: number[] = []
  vi.mocked(callLinkApi.joinPublic).mockClear()
  // An attempt shows up either as a join or as a question about the seat. The one taken off is the
  // question from opening the link, since only the joins were cleared.
  const tries = () =>
    vi.mocked(callLinkApi.joinPublic).mock.calls.length +
    vi.mocked(callLinkApi.resolvePublic).mock.calls.length -
    1
  service.faults.isOffline = true
  service.cut('guest')
  // The counts are read at 12.5, 16.5 and 17.5 seconds after the cut. The eighth attempt is
  // followed by more than 4 seconds of silence before the ninth.
  for (const ms of [12_500, 4000, 1000]) attempts.push((await pass(ms), tries()))
  expect(attempts).toEqual([8, 8, 9])
  service.faults.isOffline = false
  await pass(5500)
  service.cut('guest')
  // Shorter than the slow pause, so the guest can only be back if the success has started the
  // quick attempts afresh.
  await pass(1700)
  expect(service.call().guest).not.toBeNull()
})

it('works from memory when the storage refuses', async () => {
  const { connect, service } = createCallFixture()
  // Nothing is ever stored, so the rejoin after the cut can only use the secret kept in memory.
  vi.stubGlobal('localStorage', {
    getItem: () => null,
    setItem() {
      throw new DOMException('', 'QuotaExceededError')
    },
  })
  const guest = await connect()
  service.cut('guest')
  await pass(2000)
  expect([guest.pageState.value, guest.runtime.started]).toEqual(['call', true])
})

it.each([
  ['may ask again while the call is open', false, 'entry', ''],
  [
    'learns it from the last screen when that has ended the call',
    true,
    'unavailable',
    'callLink.declinedByHost',
  ],
])('a guest who is declined %s', async (_what, endsCall, pageState, errorKey) => {
  const { host, service, ring, toasts } = createCallFixture()
  const guest = await ring()
  // The host's decline ends the call, so asking the service again finds it gone. The bare message
  // leaves the call open, and the guest returns to the form.
  if (endsCall) void host.decline()
  else service.tell(service.call().guest, 'call_state', { state: 'declined' })
  await pass(200)
  expect([guest.pageState.value, guest.errorKey.value, guest.seat.readGuestSeat()]).toEqual([
    pageState,
    errorKey,
    null,
  ])
  // With the call gone the last screen carries the reason, so a toast would say it twice.
  expect(toasts.includes('The host declined your request')).toBe(!endsCall)
})

it('leads back to a host who has not answered, and into a call that goes on in a later tab', async () => {
  const { host, service, ring, openLoadedTab, join } = createCallFixture()
  const guest = await ring()
  vi.mocked(callLinkApi.endCurrentSession).mockResolvedValue(null)
  await pass(118_000)
  // The guest's request has run out, but the seat is kept for coming back; only the microphone is
  // given up.
  expect([guest.phase.value, guest.seat.seatEpoch(), guest.runtime.micActive]).toEqual([
    'unanswered',
    1,
    false,
  ])
  await pass(5000)
  void guest.comeBack()
  await pass(500)
  expect([guest.pageState.value, service.call().guest !== null]).toEqual(['waiting', true])
  host.backToSetup()
  void host.createCall()
  await pass(300)
  void host.returnToCall()
  await pass(2500)
  void host.answer()
  await pass(500)

  const later = await openLoadedTab()
  await join(later)
  expect([guest.phase.value, later.pageState.value]).toEqual(['elsewhere', 'call'])
  // Coming back is a new join, so it takes the seat from the later tab just as that tab took it
  // before.
  void guest.comeBack()
  await pass(500)
  expect([guest.pageState.value, guest.runtime.started, later.phase.value]).toEqual([
    'call',
    true,
    'elsewhere',
  ])
})

it('can still come back after an attempt that the service has not answered', async () => {
  const { service, ring } = createCallFixture()
  const guest = await ring()
  vi.mocked(callLinkApi.endCurrentSession).mockResolvedValue(null)
  await pass(123_000)
  const seen: string[] = []
  // In the first round the question gets no answer, so comeBack restores 'unanswered'. Without
  // that the second round would do nothing, as it only starts from there or from 'elsewhere'.
  for (const isOffline of [true, false]) {
    service.faults.isOffline = isOffline
    void guest.comeBack()
    await pass(500)
    seen.push(guest.phase.value)
  }
  expect(seen).toEqual(['unanswered', 'waiting'])
})

it('keeps the seat that is granted while the guest signs in', async () => {
  const { host, openLoadedTab } = createCallFixture()
  void host.createCall()
  await pass(200)
  const guest = await openLoadedTab()
  vi.mocked(callLinkApi.endCurrentSession).mockResolvedValue(null)
  void guest.requestJoin()
  // Long enough for the join to be under way and too short for its answer; the check of joining
  // below confirms it.
  await pass(40)
  signInAs(8)
  await pass(1)
  expect(guest.joining.value).toBe(true)
  await pass(200)
  // The sign-in calls off the step that asked for the seat, yet the granted epoch 1 must be
  // stored, or the guest could not prove the seat to be theirs.
  expect([guest.pageState.value, guest.joining.value, storedSeat().epoch]).toEqual(['entry', false, 1])
})

it('applies a microphone that is picked while another is opening, and marks none that is unplugged', async () => {
  const { host, openLoadedTab, scope, devices } = createCallFixture()
  void host.createCall()
  await pass(200)
  const guest = await openLoadedTab()
  const picker = scope.run(() => useGuestMicrophone(guest))!
  void guest.requestJoin()
  // The first microphone is still opening at this point, so the pick must not be lost when that
  // one is ready.
  await pass(10)
  picker.value = 'headset'
  await pass(300)
  // The runtime is checked too, since the picker alone would only show what was asked for.
  expect([picker.value, guest.runtime.inputDeviceId]).toEqual(['headset', 'headset'])
  devices.plug('inputs', 'headset', false)
  await pass(100)
  expect(picker.value).toBe('__unavailable__')
})

it('leaves the text of an ended call to its guest, until somebody else may be there', async () => {
  const { connect, service } = createCallFixture()
  const { runtime, phase } = await connect()
  service.tell(service.call().guest, 'asr', { text: 'Good morning' })
  await pass(100)
  service.end()
  await pass(100)
  const read = () => [phase.value, ...runtime.lines.map(({ source }) => source)]
  // Taken before the sign-out, because the reset that follows it empties the same lines.
  const atTheEnd = read()
  signInAs(null)
  await pass(100)
  expect([atTheEnd, read()]).toEqual([['ended', 'Good morning'], ['ended']])
})

it('shows the text of a guest who has signed out to nobody who ends the call afterwards', async () => {
  const { connect, service } = createCallFixture()
  const { runtime, phase, ...guest } = await connect()
  service.tell(service.call().guest, 'asr', { text: 'Good morning' })
  await pass(100)
  signInAs(null)
  await pass(100)
  // The account is already gone here, so no further change of owner would clear the text; it has
  // to be cleared by the sign-out itself.
  await guest.endOrDecline()
  void guest.confirmEnd()
  await pass(1000)
  expect([phase.value, runtime.lines]).toEqual(['ended', []])
})
