/*
 * Drives the host's call store through whole calls against a simulated service, with devices and
 * sockets that a test can spoil. A fixture hands out the store, the service and two ways in: ring
 * brings a guest who waits for an answer, connect a call that is live. Tests start an action
 * without awaiting it, let time go by with pass, and then compare the store's stage with the
 * status the service holds, since the two can disagree. A fresh Pinia beside the old one plays a
 * second tab, while browser storage stays common to both unless a test clears it.
 */
import { createPinia, disposePinia, getActivePinia, setActivePinia } from 'pinia'
import { describe, expect, it, vi } from 'vitest'
import type { CallLinkSession } from '@shared/service/call'
import { sleep } from '@shared/util/time'
import { type AccountContextsResponse, useAccountContextStore, useAuthStore, UserApi } from '@/core/account'
import { useUserConfigStore } from '@/core/deviceSettings'
import { commitAuthCredentials, runAuthCommit } from '@/core/credentials'
import { BusinessError } from '@/core/http'
import { fakeInterface, fakeService } from '@/core/http/testing/fakeService'
import { FakeSocket } from '@/core/socket/testing/fakeSocket'
import { useTextWithoutRecordStore } from '@/core/ending'
import { useUiStore } from '@/core/ui'
import { t } from '@/locales'
import { callLinkApi } from '../api/callLinkApi'
import { usePhoneModeStore } from '../mode/phoneMode'
import { UNSENT_ENDS_KEY } from '../mode/remembered'
import { type CallFixture, createCallFixture, freeLocks, pass, signInAs } from '../testing/callFixture'
import { type CallLinkHostStore, useCallLinkHostStore } from './store'

/**
 * The inner function delays the mock until the test calls it. Set while the table is being built,
 * the refusal would not belong to the one case it is meant for.
 */
const refuseCreation = (businessCode: number) => () =>
  vi.mocked(callLinkApi.createSession).mockRejectedValue(new BusinessError('', { businessCode }))

// The first case makes both languages the same, as the host of the fixture speaks 'en'. The others
// fail later, at the microphone or at the service.
it.each<[string, (fixture: CallFixture) => unknown]>([
  ['language.noModelSupportsThisLanguagePair', ({ host }) => (host.preferences.guestLang = 'en')],
  ['callLink.micDenied', ({ devices }) => (devices.behaviour.isRefused = true)],
  ['callLink.errorActiveExists', refuseCreation(2104)],
  ['callLink.errorGeneric', refuseCreation(2101)],
])('stays in the setup with %s, and keeps no microphone', async (errorKey, spoil) => {
  const fixture = createCallFixture()
  spoil(fixture)
  void fixture.host.createCall()
  // Awaiting createCall itself could hang, because what it waits for may need the time that pass
  // moves on.
  await pass(200)
  expect(fixture.host).toMatchObject({ errorKey, stage: 'setup', isBusy: false })
  // A microphone that was opened before the refusal must have been closed again, so the list has
  // to be empty and not merely unused.
  expect(fixture.devices.openTracks()).toEqual([])
})

it('announces the clone and both voices before every start, and withdraws the clone for a stock voice', async () => {
  const { host, service, connect } = createCallFixture()
  // This has to come before setMyCloneEnabled(true), which returns without effect as long as
  // hasClone is false.
  Object.assign(useUserConfigStore().config.global.voiceClone, { provider: 'fish', hasClone: true })
  host.preferences.peerVoiceKey = 'bo'
  host.setMyCloneEnabled(true)
  await connect()
  // The move gives the host a new connection, which has been told nothing. The messages compared
  // below therefore begin with the announcements again.
  service.migrate('host')
  await pass(1500)
  // Choosing a stock voice switches the clone off. As the clone was announced on this connection,
  // disableVoiceClone goes out ahead of the new tts_config.
  host.setMyVoice('cy')
  // An array given to toMatchObject must also match in length, so a repeated or additional message
  // fails the test. Pings are left out because their number depends on the time that passes.
  expect(service.call().host!.texts.filter(({ action }) => action !== 'ping')).toMatchObject([
    { action: 'enableVoiceClone', data: { provider: 'fish' } },
    { action: 'tts_config', data: { langPair: 'en-zh', voiceKind: 'clone', voiceResolvedFrom: 'clone' } },
    { action: 'tts_config', data: { langPair: 'zh-en', voiceId: 'bo-id', voiceSelectionSource: 'manual' } },
    { action: 'start', data: { callCode: 'call1', taskId: '1001', transLangList: ['en-zh'] } },
    { action: 'disableVoiceClone' },
    { action: 'tts_config', data: { langPair: 'en-zh', voiceKind: 'preset', voiceId: 'cy-id' } },
  ])
})

// The number is how long one start takes to fail: 15 seconds of silence, or 200 ms when an error
// arrives after 150.
it.each([
  ['never answers', 15_000, ({ service }: CallFixture) => (service.faults.ignoresStarts = true)],
  [
    'says that the guest is not ready',
    200,
    ({ service }: CallFixture) => {
      // The start stays unanswered here too, so that the error is the one reply the host gets to
      // it.
      service.faults.ignoresStarts = true
      setTimeout(() => FakeSocket.last.says({ action: 'error', reasonCode: 'callLink.guestNotReady' }), 150)
    },
  ],
])('gives up after five starts to which the service %s', async (_how, failsAfterMs, spoil) => {
  // Each round waits for the failure and 2100 ms more, so five rounds take 85.5 seconds for a
  // silent service and 11.5 for one that reports an error.
  const fixture = createCallFixture()
  await fixture.ring()
  for (let attempt = 1; attempt <= 5; attempt += 1) {
    // A failed start leads back to the ringing guest, whom the host can answer again. The fifth
    // failure ends the call at the service as well.
    expect(fixture.host.stage).toBe('incoming')
    // Spoiling is repeated in each round because the error is timed from the moment just before
    // that answer.
    spoil(fixture)
    void fixture.host.answer()
    await pass(failsAfterMs + 2100)
  }
  expect([fixture.host.stage, fixture.service.call().status]).toEqual(['ended', 'ended'])
})

// A start may take up to 15 seconds, and the answer comes here after 14. Unanswered pings must not
// make the host give the connection up before that.
it('gives a service that says nothing else, not even to pings, its time to answer a start', async () => {
  const { host, service, ring } = createCallFixture()
  service.faults.ignoresPings = true
  await ring()
  service.faults.ignoresStarts = true
  void host.answer()
  await pass(14_000)
  // The answer carries the task as a number, while the start message names it as a string.
  FakeSocket.last.says({ action: 'start_response', data: { taskId: 1001 } })
  expect(host.stage).toBe('live')
})

it('does not keep a guest waiting for the list of voices', async () => {
  const { host, ring } = createCallFixture()
  // All tests share the list, which is fetched anew only when it is old.
  vi.setSystemTime(Date.now() + 3_600_000)
  // The list takes 8 seconds, twice as long as the host waits below before the stage is read.
  vi.mocked(callLinkApi.getTtsCatalog).mockImplementation(() => sleep(8000))
  await ring()
  void host.answer()
  await pass(4000)
  // The stage is noted after 4 seconds but compared after 8. The slow request is then over before
  // the test can end, and does not reach into the next one.
  const { stage } = host
  await pass(4000)
  expect(stage).toBe('live')
})

// The service has begun the call, but the host is not told. After the 15 seconds for an answer it
// must connect again and reach 'live', not fall back to 'incoming'.
it('takes up a call whose start was never confirmed, without ringing again', async () => {
  const { host, service, connect } = createCallFixture()
  service.faults.omitsStartAnswer = true
  await connect()
  service.faults.omitsStartAnswer = false
  await pass(17_500)
  // The stage is 'live' already, though the confirmation with the taskId is looked for only 2
  // seconds later.
  expect(host.stage).toBe('live')
  await pass(2000)
  expect(host.runtime).toMatchObject({ started: true, taskId: 1001 })
})

// The call exists at the service although its creator saw an error, so a second attempt is refused
// until the first call is dealt with.
it('leads back to a call whose creation was never answered, or ends it', async () => {
  const { host, service } = createCallFixture()
  // The comma expression starts the action, lets 200 ms pass and only then reads errorKey, so the
  // result is the error as the action left it.
  const press = async (action: () => unknown) => (void action(), await pass(200), host.errorKey)
  // The way that ends the call comes first: it clears the service for the creation in the second
  // round. Returning leaves a call open.
  for (const [leave, stage, status] of [
    [host.endCallInTheWay, 'setup', 'ended'],
    [host.returnToCall, 'waiting', 'waiting'],
  ] as const) {
    // One creation succeeds at the service while its answer gets lost. Hence the first press
    // yields the generic error and the second finds a call in the way.
    service.lostAnswers.createSession = 1
    expect(await press(host.createCall)).toBe('callLink.errorGeneric')
    expect(await press(host.createCall)).toBe('callLink.errorActiveExists')
    expect(host.callInTheWay).toMatchObject({ callCode: service.call().code, guestJoined: false })
    // The elements are evaluated from left to right, so stage and status are read after the press
    // has been awaited.
    expect([await press(leave), host.stage, service.call().status]).toEqual(['', stage, status])
  }
})

// The first round returns to a call that goes on. In the second the call ends after it was found
// and before the host returns to it.
it('goes on after a reload with a call that has connected, unless it has ended meanwhile', async () => {
  const { host, service, connect } = createCallFixture()
  const guest = await connect()
  for (const endsMeanwhile of [false, true]) {
    // A reload tells the service nothing.
    host.backToSetup()
    // This creation is refused because of the open call, and through that the store learns which
    // call returnToCall can lead to.
    void host.createCall()
    await pass(200)
    if (endsMeanwhile) service.end()
    void host.returnToCall()
    await pass(2000)
    if (!endsMeanwhile) expect([host.runtime.started, guest.runtime.connectionState]).toEqual([true, 'live'])
  }
  // After the second round the host is back in the setup with a reason to show, and the microphone
  // opened for the return is off.
  expect(host).toMatchObject({ stage: 'setup', errorKey: 'callLink.errorEnded', isBusy: false })
  expect(host.runtime.micActive).toBe(false)
})

// Within one browser the stolen lock tells the first tab. Another device shares no locks, so there
// the service has to say that the host was replaced.
it.each([
  [
    'another tab',
    () => navigator.locks.request('callLink.host.call1', { steal: true }, () => new Promise(() => {})),
  ],
  [
    'another device',
    ({ service }: CallFixture) =>
      service.tell(service.call().host, 'call_state', { state: 'ended', reason: 'replaced' }),
  ],
])('lets go of a call that %s takes over, without ending it', async (_where, takeOver) => {
  // The call must stay 'active' at the service, since it goes on elsewhere. Ending it here would
  // cut off the guest and the new holder.
  const fixture = createCallFixture()
  await fixture.connect()
  // One way returns a promise that stays open and may be rejected when its lock is lost. The catch
  // keeps that from counting as an unhandled rejection.
  Promise.resolve(takeOver(fixture)).catch(() => undefined)
  // The long wait would reveal a host that takes its lost line for a fault and fetches the call
  // back.
  await pass(20_000)
  expect([fixture.host.stage, fixture.service.call().status, fixture.toasts.at(-1)]).toEqual([
    'setup',
    'active',
    'Your call continues in another tab or on another device.',
  ])
})

// Both stores live on side by side and take the call from each other in turn, once in each
// direction.
it('leaves a call to the device that the host has chosen last, and offers the way back', async () => {
  const { host, service, connect } = createCallFixture()
  await connect()
  // Another browser, whose locks are its own.
  const request = (_name: string, _options: object, work: () => Promise<void>): Promise<void> => work()
  // This request runs its work at once and steals nothing, so neither store hears of the other
  // through locks.
  Object.defineProperty(navigator, 'locks', { value: { request }, configurable: true })
  const other = loadAnew()
  for (const [from, to] of [
    [host, other],
    [other, host],
  ] as const) {
    // In the first round the new store has to be refused a creation to find the call. In the
    // second the old one knows it already, having kept it when it was put out.
    if (!to.callInTheWay) void to.createCall()
    await pass(300)
    void to.returnToCall()
    await pass(10_000)
    expect([from.stage, from.callInTheWay?.callCode, to.stage, to.runtime.started]).toEqual([
      'setup',
      service.call().code,
      'live',
      true,
    ])
  }
})

// Code 1000 is a normal closure for a WebSocket, yet it does not mean that the call is over. The
// host has to connect again each time, and repeated cuts must not use up its patience.
it('keeps a call whose lines the service ends in good order again and again', async () => {
  const { host, service, connect } = createCallFixture()
  await connect()
  for (const aliveMs of [10_000, 6500, 20_000, 6500]) {
    service.cut('host', 1000)
    await pass(aliveMs)
    expect([host.stage, host.runtime.started]).toEqual(['live', true])
  }
})

// The first store keeps the call while the second, like a page loaded anew, looks for it. Finding
// one is no error, so errorKey stays empty.
it('knows of a call that was left behind before another is begun, and forgets one that has ended', async () => {
  const { host, service, connect } = createCallFixture()
  await connect()
  const reloaded = loadAnew()
  const find = async () => (
    void reloaded.findCallInTheWay(),
    await pass(100),
    reloaded.callInTheWay?.callCode
  )
  expect([await find(), reloaded.errorKey]).toEqual([service.call().code, ''])
  void host.hangUp()
  await pass(300)
  expect(await find()).toBeUndefined()
})

// The search starts first and takes the delayed answer, which still holds the call. The end is
// done before that answer arrives after 500 ms, and the call must not reappear.
it('believes no answer from before the end of a call that was in the way', async () => {
  const { service, connect } = createCallFixture()
  await connect()
  const reloaded = loadAnew()
  void reloaded.findCallInTheWay()
  await pass(100)
  const call = reloaded.callInTheWay
  // Once limits the stale answer to the next request, so later ones get the true state.
  vi.mocked(callLinkApi.getCurrentSession).mockImplementationOnce(() => sleep(500).then(() => call))
  void reloaded.findCallInTheWay()
  void reloaded.endCallInTheWay()
  await pass(1000)
  expect([service.call().status, reloaded.callInTheWay]).toEqual(['ended', null])
})

// The return fails first at the microphone and then at the request for the session. Neither may
// clear callInTheWay, or the host would lose the way to a call that is still open.
it('still offers the way back after a return that has come to nothing', async () => {
  const { service, devices, connect } = createCallFixture()
  await connect()
  const reloaded = loadAnew()
  void reloaded.findCallInTheWay()
  await pass(100)
  for (const spoil of [
    () => (devices.behaviour.isRefused = true),
    () => {
      // The microphone has to work again, or the second round would fail for the first one's
      // reason and never test the request.
      devices.behaviour.isRefused = false
      vi.mocked(callLinkApi.getCurrentSession).mockRejectedValueOnce(new Error('offline'))
    },
  ]) {
    spoil()
    void reloaded.returnToCall()
    await pass(500)
    expect([reloaded.stage, reloaded.callInTheWay?.callCode]).toEqual(['setup', service.call().code])
  }
})

// A kept text can take the place of the login prompt, as later tests show. This one belongs to
// task 1 and not to the call at hand, so the prompt must appear.
it('gives up waiting for a guest with a session that the service no longer accepts, and asks to sign in', async () => {
  const { host, token, ring } = createCallFixture()
  void runAuthCommit((section) => commitAuthCredentials(token, section, 'global'))
  await ring()
  // It has a record that is out of reach, and says nothing of this call.
  useTextWithoutRecordStore().kept = { text: 'Good morning', taskId: 1, accountId: 5, isOnlyCopy: true }
  const { toasts } = fakeInterface()
  fakeService({ status: 401 })
  // The poll meets the expired session here and ends the waiting. The list of toasts is compared
  // whole, so the message may appear just once.
  vi.mocked(callLinkApi.getCurrentSession).mockRejectedValue({ response: { status: 401 } })
  await pass(3000)
  expect([host.stage, useUiStore().showLoginModal, toasts]).toEqual([
    'setup',
    true,
    [t('utils.request.loginExpired')],
  ])
})

// The first poll is answered after 3 seconds and says that the guest is offline. Later polls have
// by then reported the guest as present, and their word counts.
it('ignores a poll whose answer is overtaken by a later one', async () => {
  const { host, ring } = createCallFixture()
  await ring()
  const outdated = { ...host.session!, guestOnline: false }
  vi.mocked(callLinkApi.getCurrentSession).mockImplementationOnce(() => sleep(3000).then(() => outdated))
  // Reading the stage every 250 ms gives 24 samples over 6 seconds, so a lapse that corrects
  // itself between two polls is seen too.
  const stages = new Set<string>()
  for (let waited = 0; waited < 6000; waited += 250) stages.add((await pass(250), host.stage))
  expect([...stages]).toEqual(['incoming'])
})

it('does not answer a ring that ran out while the page slept', async () => {
  const { host, service, ring } = createCallFixture()
  await ring()
  // Setting the system time moves the clock without firing timers, much as a sleeping page does.
  // The host has to compare times when answering and can't rely on a timer that ended the ring.
  vi.setSystemTime(Date.now() + 180_000)
  void host.answer()
  await pass(300)
  expect([host.stage, service.call().status]).toEqual(['ended', 'ended'])
})

// Two minutes without any line leave the stage at 'live' with started false. What the service says
// once it can be reached decides between going on and 'ended'.
it('recovers for as long as the service keeps the call, and ends when it says otherwise', async () => {
  const { host, service, connect } = createCallFixture()
  await connect()
  for (const [endsMeanwhile, stage] of [
    [false, 'live'],
    [true, 'ended'],
  ] as const) {
    service.faults.isOffline = true
    service.cut('host')
    await pass(120_000)
    expect([host.stage, host.runtime.started]).toEqual(['live', false])
    if (endsMeanwhile) service.end()
    service.faults.isOffline = false
    await pass(5000)
    expect([host.stage, host.runtime.started]).toEqual([stage, !endsMeanwhile])
  }
})

// The last column is the stage once the end has arrived: a cancelled invitation goes back to the
// setup, while the other two show that they are over.
it.each<[string, (fixture: CallFixture) => Promise<unknown>, () => unknown, string]>([
  ['a call', ({ connect }) => connect(), () => useCallLinkHostStore().hangUp(), 'ended'],
  ['a guest', ({ ring }) => ring(), () => useCallLinkHostStore().decline(), 'ended'],
  [
    'an invitation',
    ({ host }) => (void host.createCall(), pass(200)),
    () => useCallLinkHostStore().cancelCall(),
    'setup',
  ],
])('leaves %s at once without a line, and ends it when that is back', async (_what, begin, leave, stage) => {
  const fixture = createCallFixture()
  const { host, service, devices } = fixture
  await begin(fixture)
  service.faults.isOffline = true
  service.cut('host')
  void leave()
  // This is read without any await after leaving, so the stage and the microphone must change in
  // the same step as the press.
  expect([host.stage, host.runtime.micActive]).toEqual(['ending', false])
  await pass(60_000)
  // After a minute offline neither the host's page nor the service may claim an end that has not
  // been delivered.
  expect([host.stage, host.isEndDelayed, service.call().status]).not.toContain('ended')
  expect(host.isEndDelayed).toBe(true)
  service.faults.isOffline = false
  // The browser's 'online' event has to set off the delayed end at once. The 100 ms below leave
  // little room for an ordinary repetition.
  dispatchEvent(new Event('online'))
  await pass(100)
  expect([host.stage, host.isEndDelayed, service.call().status]).toEqual([stage, false, 'ended'])
  expect(devices.openTracks().length).toBeLessThanOrEqual(1)
})

// These two statuses are a refusal for the moment, so the end is sent again. A business error, by
// contrast, returns the host to the setup with an error.
it.each([408, 429])('hangs up again when the service had no time for it (%i)', async (status) => {
  const { host, service, connect } = createCallFixture()
  await connect()
  service.cut('host')
  vi.mocked(callLinkApi.endCurrentSession).mockRejectedValueOnce({ response: { status } })
  void host.hangUp()
  await pass(5000)
  expect([host.stage, service.call().status]).toEqual(['ended', 'ended'])
})

/**
 * A new Pinia forgets what was in memory, but storage and locks stay, and the previous store is
 * not disposed. That store goes on as another window would, so a test that wants it gone uses
 * openNext.
 */
function loadAnew(userId = 7): CallLinkHostStore {
  setActivePinia(createPinia())
  signInAs(userId)
  return useCallLinkHostStore()
}

/** With all that was kept in it alone. */
async function closeTab(): Promise<void> {
  // Disposing stops the store's watchers, and the locks are released as a browser does for a
  // closed tab. localStorage is left alone, for the next tab learns of unsent ends from it.
  disposePinia(getActivePinia()!)
  sessionStorage.clear()
  freeLocks()
  await pass(0)
}

/**
 * The active Pinia is the one that gets closed, so call this while the tab to be closed is still
 * the active one.
 */
async function openNext(userId?: number): Promise<CallLinkHostStore> {
  await closeTab()
  return loadAnew(userId)
}

// The delayed end has to survive both ways on: within the same store, and across a closed tab
// through what is stored.
it.each<[string, (host: CallLinkHostStore) => CallLinkHostStore | Promise<CallLinkHostStore>]>([
  ['went back to the setup', (host) => (host.backToSetup(), host)],
  ['closed the tab', () => openNext()],
])('lets a host begin the next call who has hung up without a line and %s', async (_what, goOn) => {
  const { host, service, connect } = createCallFixture()
  await connect()
  service.faults.isOffline = true
  service.cut('host')
  void host.hangUp()
  await pass(2500)
  const next = await goOn(host)
  await pass(2500)
  // A delayed end is shown but must not make the store busy, or the host could not begin another
  // call.
  expect([next.isEndDelayed, next.isBusy]).toEqual([true, false])
  service.faults.isOffline = false
  void next.createCall()
  await pass(500)
  // The code 'call2' shows that a new call was created. The old one was therefore ended first, as
  // an open call makes the service refuse a creation.
  expect([next.stage, next.isEndDelayed, service.call().code]).toEqual(['waiting', false, 'call2'])
})

describe('an end that its tab was closed with', () => {
  // Leaves a call that is over for the host and still active at the service, with its end unsent.
  // The optional workspace is the one the call is begun in.
  async function endOffline(workspace?: number): Promise<CallFixture> {
    const fixture = createCallFixture()
    if (workspace) useAccountContextStore().switchToEnterprise(workspace)
    await pass(0)
    await fixture.connect()
    fixture.service.faults.isOffline = true
    fixture.service.cut('host')
    void fixture.host.hangUp()
    await pass(2500)
    return fixture
  }

  it('is carried out by the next, which does not offer the call again', async () => {
    const { service } = await endOffline(5)
    service.faults.isOffline = false
    const next = await openNext()
    void next.findCallInTheWay()
    await pass(100)
    expect([next.callInTheWay, service.call().status]).toEqual([null, 'ended'])
    // The next tab has not switched to workspace 5, yet the end must be sent in it, since the call
    // was begun there.
    const inWorkspace = expect.objectContaining({ accountContextSnapshot: 5 })
    expect(callLinkApi.endCurrentSession).toHaveBeenLastCalledWith('call1', inWorkspace)
    // The count is taken after the end has succeeded. A further tab must add no request in 20
    // seconds, so a delivered end has to be removed from storage.
    const requests = vi.mocked(callLinkApi.endCurrentSession).mock.calls.length
    await openNext()
    await pass(20_000)
    expect(callLinkApi.endCurrentSession).toHaveBeenCalledTimes(requests)
  })

  // User 8 in the same browser finds the stored end but must not send it. It goes out within 100
  // ms once user 7 has signed in again.
  it('waits for the person who asked for it', async () => {
    const { service } = await endOffline()
    await openNext(8)
    service.faults.isOffline = false
    await pass(20_000)
    expect(service.call().status).toBe('active')
    signInAs(7)
    await pass(100)
    expect(service.call().status).toBe('ended')
  })

  it.each(['opens', 'was open already'])(
    'is carried out by a client that %s in another mode',
    async (how) => {
      // No host store is created in this test. Sending the stored end must therefore not depend on
      // call mode being switched on.
      const { service } = await endOffline()
      service.faults.isOffline = false
      await closeTab()
      const ends = localStorage.getItem(UNSENT_ENDS_KEY)!
      // A client that was open already must start without the entry and learn of it later, so the
      // entry is taken out and put back below.
      if (how === 'was open already') localStorage.removeItem(UNSENT_ENDS_KEY)
      setActivePinia(createPinia())
      signInAs(7)
      expect(usePhoneModeStore().enabled).toBe(false)
      localStorage.setItem(UNSENT_ENDS_KEY, ends)
      // Browsers send the storage event to other windows and not to the one that writes, so the
      // test has to dispatch it itself.
      dispatchEvent(new StorageEvent('storage', { key: UNSENT_ENDS_KEY }))
      await pass(30_000)
      await vi.waitFor(() => expect(service.call().status).toBe('ended'))
    },
  )

  // The old store still means to end the call when the other one takes it up again. The return is
  // the later wish, so the pending end must be dropped in both.
  it('is void once the host has returned to the call in another window', async () => {
    const { host, service } = await endOffline()
    const other = loadAnew()
    // The call is put in the way by hand, so that no search runs which might carry out or hide the
    // pending end.
    other.callInTheWay = { callCode: service.call().code } as CallLinkSession
    service.faults.isOffline = false
    void other.returnToCall()
    await pass(20_000)
    expect([host.isBusy, other.stage, service.call().status]).toEqual([false, 'live', 'active'])
  })
})

it('hangs up with a stop, freezes the clock, and leaves the socket twelve seconds', async () => {
  const { host, service, connect } = createCallFixture()
  await connect()
  const socket = service.call().host!
  await pass(5000)
  void host.hangUp()
  await pass(11_000)
  // The clock stands at the 5 seconds of the call and not at the 16 that have passed. The socket
  // is still open after 11 seconds, so that the service can finish.
  expect([host.stage, host.elapsedSeconds, socket.actions.at(-1), socket.closedWith]).toEqual([
    'ended',
    5,
    'stop',
    [],
  ])
  // 11,000 and 1100 ms make 12.1 seconds, just past the limit, and the socket must have been
  // closed exactly once.
  await pass(1100)
  expect(socket.closedWith).toHaveLength(1)
})

it.each([null, 8])(
  'abandons a call when the user becomes %s, in the name of the one who began it',
  async (next) => {
    const { host, service, token, connect } = createCallFixture()
    useAccountContextStore().switchToEnterprise(5)
    await pass(0)
    await connect()
    const socket = service.call().host!
    signInAs(next)
    // Nothing is awaited after the change of user, so the old call has to be dropped before the
    // new user sees anything.
    expect([host.stage, socket.actions.at(-1), host.runtime.micActive]).toEqual(['setup', 'stop', false])
    // The workspace goes with the account, and must not have the end sent again in the next one's name.
    await pass(100)
    // Exactly one request is allowed, and it carries the token of the first user, because the
    // current credentials are by now another's or none.
    expect(vi.mocked(callLinkApi.endCurrentSession).mock.calls).toMatchObject([
      ['call1', { authMode: 'independent', headers: { Authorization: `Bearer ${token}` } }],
    ])
  },
)

// The middle column is how the last request must be signed: with the call's workspace while the
// person is still signed in, and independently of the session after signing out.
it.each<[string, object, (fixture: CallFixture) => Promise<unknown>]>([
  [
    'is put out of its workspace without a line',
    { accountContextSnapshot: 5 },
    async ({ service }) => {
      useAccountContextStore().switchToPersonal({ force: true })
      await pass(1000)
      service.faults.isOffline = false
    },
  ],
  [
    'signs out before the service has heard of the end',
    { authMode: 'independent' },
    async ({ host, service }) => {
      void host.hangUp()
      await pass(1000)
      // The line returns and the user leaves in one step, so no repetition can slip in between
      // with the old session.
      service.faults.isOffline = false
      signInAs(null)
    },
  ],
])('leaves no call open when the host %s', async (_how, signing, leave) => {
  const fixture = createCallFixture()
  const { service, connect } = fixture
  useAccountContextStore().switchToEnterprise(5)
  await pass(0)
  await connect()
  service.faults.isOffline = true
  service.cut('host')
  await leave(fixture)
  await pass(5000)
  // The service's status is what counts here, as the host's own page has moved on in either case.
  expect(service.call().status).toBe('ended')
  expect(callLinkApi.endCurrentSession).toHaveBeenLastCalledWith('call1', expect.objectContaining(signing))
})

describe('the text of a call that the host did not end, or whose record is lost', () => {
  // The ids are the organisations the host still belongs to. The answer takes 100 ms, which lets
  // tests act after 50, before anybody knows whether a record can be reached.
  function answerWorkspaces(ids: number[]): void {
    const answer = {
      currentContextType: 'personal',
      currentEnterpriseAccountId: null,
      hasEnterpriseAccount: ids.length > 0,
      contexts: [
        { contextType: 'personal' },
        ...ids.map((enterpriseAccountId) => ({
          contextType: 'enterprise',
          enterpriseAccountId,
          current: true,
        })),
      ],
    } as AccountContextsResponse
    vi.spyOn(UserApi, 'getAccountContexts').mockImplementation(() => sleep(100).then(() => answer))
  }

  // Sets up a live call in call mode with one sentence spoken, so that there is a text to lose. An
  // accountId begins it in that organisation.
  async function talk(accountId?: number): Promise<CallFixture> {
    const fixture = createCallFixture()
    if (accountId !== undefined) useAccountContextStore().switchToEnterprise(accountId)
    const phoneMode = usePhoneModeStore()
    phoneMode.enabled = true
    // The mode loads its host store by a dynamic import, so it is not there right after switching
    // on.
    await vi.waitFor(() => expect(phoneMode.host).not.toBeNull())
    await fixture.connect()
    const { service } = fixture
    service.tell(service.call().host, 'asr', { text: 'Good morning' })
    await pass(100)
    return fixture
  }
  // Unlike signing out, this keeps the id of the person in expiredUserId. With it the store can
  // tell user 7 coming back from a stranger.
  const expireSession = (): void =>
    useAuthStore().syncCredentials({
      version: 1,
      token: null,
      userId: null,
      region: 'global',
      expiredUserId: '7',
    })
  // The speaker stands on a line above the words, so 'Good morning' is kept as "You", a line break
  // and "Good morning".
  const textOf = (words: string): string => `You\n${words}`
  const kept = () => useTextWithoutRecordStore().kept

  it.each<[string, () => unknown]>([
    ['another account comes', () => signInAs(8)],
    ['the person signs out', () => signInAs(null)],
    ['the person closes it', () => useTextWithoutRecordStore().close()],
  ])('outlasts the session and the next call, until %s', async (_what, leave) => {
    const { host, connect } = await talk()
    // The session expires and the same person signs in again. Neither may remove the text, and the
    // login prompt stays away while the text is shown.
    for (const change of [expireSession, () => signInAs(7)]) {
      change()
      await pass(20_000)
      expect([host.stage, host.runtime.micActive, useUiStore().showLoginModal]).toEqual([
        'setup',
        false,
        false,
      ])
      expect(kept()).toMatchObject({ text: textOf('Good morning'), isOnlyCopy: false })
    }
    // A new call must not overwrite or close the text of the earlier one, even when it has gone
    // live.
    await connect()
    expect([host.stage, kept()?.text]).toEqual(['live', textOf('Good morning')])
    leave()
    expect(kept()).toBeNull()
  })

  // Call mode goes off with the session and comes back at sign-in, but just for the person whose
  // call it was. User 8 must not land in it.
  it.each([
    [7, true],
    [8, false],
  ])('leads only the same person back to the mode of their open call: %d', async (next, isOn) => {
    await talk()
    expireSession()
    expect(usePhoneModeStore().enabled).toBe(false)
    // Signing in may load the page anew.
    setActivePinia(createPinia())
    expect(usePhoneModeStore().enabled).toBe(false)
    signInAs(next)
    expect(usePhoneModeStore().enabled).toBe(isOn)
    // Call mode fetches its store once more, which must not outlast the test.
    await vi.dynamicImportSettled()
    await pass(100)
  })

  const leaveWorkspace = (): unknown => useAccountContextStore().switchToPersonal({ force: true })
  // In all three the host no longer belongs to organisation 5, so the record can't be opened and
  // the text in memory is the only copy.
  it.each<[string, (fixture: CallFixture) => unknown]>([
    ['ends the call', ({ host }) => host.hangUp()],
    ['is put out of its workspace', leaveWorkspace],
    [
      'may not even end the call',
      ({ host }) => {
        // The host is put out while the request is under way, so the refusal arrives when the
        // workspace has already changed.
        vi.mocked(callLinkApi.endCurrentSession).mockImplementation(async () => {
          leaveWorkspace()
          throw new BusinessError('', { businessCode: 403 })
        })
        return host.hangUp()
      },
    ],
  ])('stays when a host who has left the organisation %s', async (_how, end) => {
    const fixture = await talk(5)
    answerWorkspaces([])
    void end(fixture)
    // 300 ms cover the 100 that the list of workspaces takes, so the decision about the text has
    // been made.
    await pass(300)
    expect(kept()).toMatchObject({ text: textOf('Good morning'), isOnlyCopy: true })
    expect(fixture.host.recordToOpen).toBeNull()
  })

  // The mode is left after 50 ms and the answer comes after about 100. The text has to be held
  // until then, though the call's page is gone.
  it.each([
    ['is the only copy', [], textOf('Good morning')],
    ['has a record', [5], undefined],
  ])('outlasts another mode, chosen before anybody knows, when it %s', async (_what, ids, text) => {
    const { host } = await talk(5)
    answerWorkspaces(ids)
    void host.hangUp()
    await pass(50)
    usePhoneModeStore().enabled = false
    // Leaving the mode brings an ended call back to the setup, and no text is shown as long as the
    // question is open.
    expect([host.stage, kept()]).toEqual(['setup', null])
    await pass(300)
    // recordToOpen stays null even where a record exists, since the host has chosen to be
    // elsewhere.
    expect([host.recordToOpen, kept()?.text]).toEqual([null, text])
  })

  // With the session gone nobody can say whether a record exists. The text is kept, but must not
  // be called the only copy.
  it('stays when the search for its record shows that the session has expired', async () => {
    const { service } = await talk(5)
    vi.spyOn(UserApi, 'getAccountContexts').mockImplementation(async () => {
      expireSession()
      throw Object.assign(new Error('unauthorized'), { response: { status: 401 } })
    })
    service.end()
    await pass(300)
    expect(kept()).toMatchObject({ text: textOf('Good morning'), isOnlyCopy: false })
  })

  it('is beside one word of the expired session, also while the way back is looked for', async () => {
    const { host } = await talk()
    const { toasts } = fakeInterface()
    fakeService({ status: 401 })
    // Without the mock the request really goes out and meets the 401 set above. Otherwise the
    // missing toast would prove nothing.
    vi.mocked(callLinkApi.getCurrentSession).mockRestore()
    expireSession()
    await host.findCallInTheWay()
    await pass(300)
    expect([kept()?.text, toasts]).toEqual([textOf('Good morning'), []])
  })

  // The same store still has the first sentence and adds the second to it. A page loaded anew
  // knows just what was said after the return.
  it.each<[string, (host: CallLinkHostStore) => CallLinkHostStore, string[]]>([
    ['the setup', (host) => host, ['Good morning', 'Here again']],
    ['a reload', () => loadAnew(), ['Here again']],
  ])('is the only copy after a return to the call by way of %s, too', async (_way, enter, words) => {
    const fixture = await talk(5)
    const { service } = fixture
    answerWorkspaces([])
    // Without a line and a sign-in that holds, the service hears of no end, and keeps the call.
    vi.mocked(callLinkApi.endCurrentSession).mockRejectedValueOnce(
      new BusinessError('', { businessCode: 403 }),
    )
    service.call().host!.closes(4401)
    leaveWorkspace()
    await pass(300)
    const host = enter(fixture.host)
    void host.findCallInTheWay()
    await pass(100)
    void host.returnToCall()
    await pass(3000)
    service.tell(service.call().host, 'asr', { text: 'Here again', requestId: 'anew' })
    await pass(100)
    void host.hangUp()
    await pass(300)
    // The two parts are joined by an empty line, and the second begins with its own "You".
    expect(kept()).toMatchObject({ text: words.map(textOf).join('\n\n'), isOnlyCopy: true })
  })

  // The refusal is lasting here, unlike the passing ones above. Showing 'ended' would be false, so
  // the host gets the setup with an error.
  it('does not call a call ended that the service keeps', async () => {
    const { host } = await talk()
    vi.mocked(callLinkApi.endCurrentSession).mockRejectedValue(new BusinessError('', { businessCode: 2199 }))
    void host.hangUp()
    await pass(300)
    expect([host.stage, host.errorKey]).toEqual(['setup', 'callLink.errorGeneric'])
  })

  // 1001 is the call's taskId, under which the record is opened. Whoever has left the workspace is
  // not drawn back to it, but the text is not kept either, as the record exists.
  it.each([
    ['the host is there', () => {}, 1001],
    ['the host has gone elsewhere', leaveWorkspace, null],
  ])('makes way for its record where %s', async (_where, go, record) => {
    const { host } = await talk(5)
    answerWorkspaces([5])
    void host.hangUp()
    await pass(50)
    go()
    await pass(300)
    expect([kept(), host.recordToOpen]).toEqual([null, record])
  })
})
