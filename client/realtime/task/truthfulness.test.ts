/*
 * Plays broken lines, sleeping machines, refused logins and odd answers of the service against the
 * real task store, and checks that what the user reads, what the service hears and what the task's
 * state says agree with each other. Sound is counted: the microphone's `spoken` and the entries of
 * `service.heard` share one numbering, so a lost, doubled or late piece shows as a wrong number. A
 * test first sets up how the service behaves, then causes the trouble, moves the fake time on, and
 * at last reads notices, state and the gap mark in the text. Everything hangs on the fixture that
 * the hooks renew, so the helpers and table rows must read it when they are called.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTaskFixture, type TaskFixture } from './testing/taskFixture'
import { useTextWithoutRecordStore } from '@/core/ending'
import { t } from '@/locales'
import { uplinkHealth } from '../line'

/**
 * A matcher, not a text: it works inside `toEqual` and `toContainEqual`. `toContain` compares by
 * identity, so `not.toContain(SPEECH_LOST)` would pass whatever was said.
 */
const SPEECH_LOST = expect.stringContaining('may be missing from the translation')
const LOGIN_EXPIRED = 'Login expired, please login again'
const SIGNED_OUT = 'You logged out in another window, so the task here has ended.'

/**
 * These are undefined while the tables of `it.each` are built. The rows therefore hold functions
 * that use them, never their values.
 */
let fixture: TaskFixture
let store: TaskFixture['store']
let service: TaskFixture['service']
/** What was said to the user since the task began to run. */
let said: () => string[]

/**
 * The model must be set before the start, because the fixture's answer to `/realtime/resolve`
 * reads it when the store asks.
 */
async function startTask(model: string): Promise<void> {
  service.model = model
  await fixture.start()
  expect(store.taskStatus).toBe('running')
  // Notices of the start itself are cut off here, so that tests can compare `said()` with an exact
  // list. If two were shown by now, the third becomes the first entry.
  const before = fixture.said().length
  said = () => fixture.said().slice(before)
}

// The fake clock must be there before the fixture, whose methods advance it. `uplinkHealth`
// belongs to a module and outlives a fixture, so it is reset by hand.
beforeEach(async () => {
  vi.useFakeTimers()
  uplinkHealth.value = 'healthy'
  fixture = await createTaskFixture()
  ;({ store, service } = fixture)
})
// Disposal comes first because it still advances the fake time for the worker. Only then may the
// real timers, the real clock functions and the real globals return.
afterEach(async () => {
  await fixture.dispose()
  sessionStorage.clear()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * With a mark of 40, heard pieces 39, 40, 41 and 42 give 41 and 42: what was spoken after the mark
 * was taken and still reached the service.
 */
const heardAfter = (mark: number): number[] => service.heard.filter((heard) => heard > mark)

/** The line breaks, and no new one comes about for a while. */
function cutLine(ms: number): void {
  // The new behaviour is in place before the socket closes, so that even a try made at once runs
  // into it. Every connection begun until the timer fires is closed with 1006 too.
  const { onConnect } = service
  service.onConnect = (socket) => service.later(() => socket.closes(1006))
  service.last.closes(1006)
  // This is a fake timer: even with 0 ms the old behaviour returns only when the test next moves
  // the time.
  setTimeout(() => (service.onConnect = onConnect), ms)
}

/** No timer runs meanwhile, as on a machine that sleeps. */
function standStill(seconds: number): void {
  // The function is bound before the spy replaces it, otherwise the mock would call itself. Both
  // clocks jump by the same amount, 3,600,000 ms for an hour, while no timer fires.
  const now = performance.now.bind(performance)
  vi.spyOn(performance, 'now').mockImplementation(() => now() + seconds * 1000)
  vi.setSystemTime(Date.now() + seconds * 1000)
}
const sleepAnHour = (): void => standStill(3600)

/** Before the next sentence, the text says for how long there was no line; at 0, that it was too slow. */
async function readMark(): Promise<number | null | undefined> {
  // A number past the end of the list makes this a new sentence. It arrives over the newest
  // socket, so the line must be working again when the mark is read.
  const sentenceId = store.sentenceList.length + 1
  const words = { transType: 'en-zh', lang: 'en', text: 'Hello.', sentenceEnd: true }
  service.last.says('asr', { ...words, sentenceId })
  await fixture.run(10)
  // Undefined means that the sentence carries no mark at all, which is how tests state that
  // nothing was missed.
  return store.sentenceList.at(-1)!.missed?.disconnectedMs
}

describe.each(['1.1', '1.0'])('with model %s', (model) => {
  // Runs after the outer hook, which has to build the fixture first. The two models are also given
  // different socket addresses by the fixture.
  beforeEach(() => startTask(model))

  it.each([
    [1006, false],
    [1005, true],
    [1001, true],
  ])('a close with %i while pausing leaves the task paused (confirmed: %s)', async (code, isConfirmed) => {
    // With 1006 the pause is never confirmed and the line just drops; in the other rows the
    // confirmation precedes the close. The outcome must be the same.
    service.answers.pause = (socket) =>
      service.later(() => {
        if (isConfirmed) socket.says('pause_response', { taskId: 1001, status: 'paused' })
        socket.closes(code)
      })
    const pressedAt = fixture.microphone.spoken
    await store.pauseTransTask()
    // Long enough for a mistaken reconnection to show itself, as sound that is heard after the
    // press or as a second notice.
    await fixture.run(20_000)
    expect(store.taskStatus).toBe('paused')
    expect(heardAfter(pressedAt)).toEqual([])
    expect(said()).toEqual(['Translation paused'])
  })

  it('nothing is sent while End waits for a speaker that is being renamed', async () => {
    void store.trackRealtimeSpeakerOperation(new Promise((resolve) => setTimeout(resolve, 3000)))
    const pressedAt = fixture.microphone.spoken
    // The rename settles on a fake timer after 3000 ms, so time has to move while End is pending.
    // Awaiting End alone would leave that timer standing.
    await Promise.all([store.stopTransTask(), fixture.run(4000)])
    expect(heardAfter(pressedAt)).toEqual([])
  })

  it('a late copy of the answer to the start does not undo a pause', async () => {
    // The pause gets no answer of its own here, only a message saying that the task runs. Taking
    // it at its word would let sound flow again.
    service.answers.pause = (socket) => socket.says('start_response', service.running(1001))
    const pressedAt = fixture.microphone.spoken
    await store.pauseTransTask()
    await fixture.run(10_000)
    expect(heardAfter(pressedAt)).toEqual([])
  })

  it('an outage that outlasts a try loses no speech, and ends with one notice', async () => {
    cutLine(3000)
    await fixture.run(7000)
    expect(uplinkHealth.value).toBe('healthy')
    await fixture.run(60_000)
    // Checks for an unbroken count: 5, 6, 7 equals 5+0, 5+1, 5+2, while 5, 7 or 5, 6, 6 fails. The
    // next line adds that the newest piece has arrived too, so nothing is left waiting.
    expect(service.heard).toEqual(service.heard.map((_, index) => service.heard[0]! + index))
    expect(service.heard.at(-1)).toBe(fixture.microphone.spoken)
    expect(said()).toEqual(['Network restored, translation resumed'])
    expect(await readMark()).toBeUndefined()
  })

  it.each([
    ['lives', [sleepAnHour]],
    ['breaks', [sleepAnHour, () => cutLine(5000)]],
    ['is dead', [sleepAnHour, () => (service.last.isDead = true)]],
    ['has just broken', [() => cutLine(5000), sleepAnHour]],
  ])('the text says for how long the machine slept, whose line %s', async (_how, events) => {
    // An answer is still on its way.
    service.latencyMs = 1500
    await fixture.run(6500)
    for (const happen of events) happen()
    await fixture.run(30_000)
    expect(store.taskStatus).toBe('running')
    expect(said()).not.toContain('Network restored, translation resumed')
    // Compares in steps of 30 s, which leaves room for the seconds around the sleep: 3,605,000 ms
    // gives 120, as does the hour itself, but 3,590,000 ms gives 119 and fails.
    expect(Math.floor((await readMark())! / 30_000)).toBe(3600 / 30)
  })

  it.each([
    ['asks whether to leave', () => window.dispatchEvent(new Event('beforeunload'))],
    ['is that of a phone app', () => vi.stubGlobal('Capacitor', { isNativePlatform: () => true })],
  ])('a page that stands still while it %s has missed nothing', async (_why, begin) => {
    // The reason must be there before the clocks jump. A jump without one is marked in the text,
    // as the test above shows.
    begin()
    standStill(60)
    await fixture.run(5000)
    expect(await readMark()).toBeUndefined()
  })

  it('an outage whose first try hangs loses no speech either', async () => {
    // Swallowing starts before the close, so the first try finds a service that neither accepts
    // nor refuses. After 6000 ms new connections are answered again.
    fixture.swallow(6000)
    service.last.closes(1006)
    await fixture.run(60_000)
    expect(store.taskStatus).toBe('running')
    expect(service.heard).toEqual(service.heard.map((_, index) => service.heard[0]! + index))
    expect(service.heard.at(-1)).toBe(fixture.microphone.spoken)
    expect(said()).toEqual(['Network restored, translation resumed'])
  })

  it.each([
    ['a reconnection', () => cutLine(0), 2000],
    ['a change of server', () => service.last.says('system_notification', 'server_draining'), 0],
  ])('no speech is lost when the service answers %s with another model', async (_name, interrupt, ms) => {
    // The usual answer is put back by the first resume, so only that one meets the change of model
    // and the next succeeds.
    const { resume } = service.answers
    service.answers.resume = (socket) => {
      service.answers.resume = resume!
      const fallback = { type: 'model_fallback_reconnect', toModel: '1.1C' }
      // Late, so that a good deal of speech waits.
      setTimeout(() => socket.says('system_notification', fallback), 3000)
    }
    interrupt()
    await fixture.run(ms + 10_000)
    expect(store.taskStatus).toBe('running')
    expect(service.heard).toEqual(service.heard.map((_, index) => service.heard[0]! + index))
    expect(said()).not.toContainEqual(SPEECH_LOST)
  })

  it('a change of server keeps what a busy page hears in that very moment', async () => {
    const before = fixture.microphone.spoken
    service.last.says('system_notification', 'server_draining')
    // One more piece is spoken without any time passing, between the notice and whatever the
    // client does about it. It must arrive first, as `before + 1`, followed by the next regular
    // one.
    fixture.microphone.speak()
    await fixture.run(3000)
    expect(heardAfter(before).slice(0, 2)).toEqual([before + 1, before + 2])
  })

  it('a resume by hand during an outage keeps its speech too', async () => {
    const cutAt = fixture.microphone.spoken
    cutLine(0)
    await fixture.run(1500)
    await fixture.resume()
    await fixture.run(3000)
    // The first piece after the cut must come first, so the resume by hand has to send what waited
    // and not begin afresh.
    expect(heardAfter(cutAt)[0]).toBe(cutAt + 1)
  })

  it('a pause in the middle of a try ends it, sends nothing later, and tells what is missing', async () => {
    const cutAt = fixture.microphone.spoken
    service.last.closes(1006)
    fixture.swallow(10_000)
    await fixture.run(3000)
    expect([store.taskStatus, store.canPause]).toEqual(['resuming', true])
    await store.pauseTransTask()
    expect([store.staysPaused, store.canPause]).toEqual([true, false])
    // Outlasts the 10 s of swallowing, so anything left over from the abandoned try would have its
    // chance to reach the service.
    await fixture.run(30_000)
    expect([store.taskStatus, said()]).toEqual(['paused', [SPEECH_LOST]])
    const resumedAt = fixture.microphone.spoken
    await fixture.resume()
    await fixture.run(3000)
    expect(heardAfter(cutAt)[0]).toBeGreaterThan(resumedAt)
    // A precision of -3 allows less than 500 ms either way, so 2500 to 3500 passes. Only the 3 s
    // before the pause count; with the 30 s of rest it would be about 33,000.
    expect(await readMark()).toBeCloseTo(3000, -3)
  })

  it('a reconnection that is given up stops listening, and tells what it lost', async () => {
    cutLine(60_000)
    await fixture.run(3000)
    store.abortAutoReconnect()
    await fixture.run(60_000)
    expect(fixture.microphone.state.value).not.toBe('RECORDING')
    // One notice at a time: the dialog says why, and then this is said.
    expect(said()).toEqual([])
    // Closing the dialog is what releases the held notice; running for 0 ms lets the store react.
    fixture.ui.showAutoPauseModal = false
    await fixture.run(0)
    expect(said()).toEqual([SPEECH_LOST])
    const resumedAt = fixture.microphone.spoken
    // Emptied in place, because the fake goes on adding to this same array. The first entry is
    // then the first piece heard after the resume.
    service.heard.length = 0
    await fixture.resume()
    await fixture.run(1000)
    expect(service.heard[0]).toBeGreaterThan(resumedAt)
    // Unlike a pause by the person, giving up does not stop the count: 3 s of trying and 60 s of
    // standing still are both missing.
    expect(await readMark()).toBeGreaterThan(60_000)
  })

  // The fixture signs in user 7, so `null` is nobody and 8 is somebody else. The notice still
  // waits behind the dialog when the account changes.
  it.each([null, 8])('what was lost is no news for whoever is there next: %s', async (next) => {
    cutLine(60_000)
    await fixture.run(3000)
    store.abortAutoReconnect()
    await fixture.run(1000)
    fixture.signInAs(next)
    await fixture.run(1000)
    expect(said()).not.toContainEqual(SPEECH_LOST)
  })

  it.each([
    ['a pause', () => store.pauseTransTask()],
    ['an End that is taken back', () => store.stopTransTask().catch(() => undefined)],
  ])('%s by the person is no outage, also when the line was lost before it', async (_name, rest) => {
    // Makes End fail so that it can be taken back; the row with the pause does not depend on it.
    fixture.http['/trans_task/stop_task'] = () => {
      throw new Error('offline')
    }
    cutLine(60_000)
    await fixture.run(3000)
    await rest()
    await fixture.run(600_000)
    await fixture.resume()
    await fixture.run(1000)
    // The ten minutes of rest must not count. With them the mark would be near 603,000 instead of
    // 3000.
    expect(await readMark()).toBeCloseTo(3000, -3)
  })

  it.each([
    [
      'only lacks a microphone',
      'Audio initialization failed, please try again',
      () => {
        fixture.microphone.validate = () => {
          throw new Error('无活动音频流')
        }
      },
    ],
    [
      'the service refuses',
      'No minutes left',
      () => {
        service.answers.resume = (socket) => socket.says('error', undefined, { msg: 'No minutes left' })
      },
    ],
  ])('a reconnection that %s does not blame the network', async (_name, reason, prevent) => {
    prevent()
    // With 0 ms the service accepts connections again at once, so the only obstacle left is the
    // one that the row has set up.
    cutLine(0)
    await fixture.run(30_000)
    expect(store.taskStatus).toBe('paused')
    // The text thrown by the microphone is replaced by a general one, while the service's own
    // `msg` is shown word for word.
    expect(fixture.ui.showAutoPauseModalInfo).toBe(reason)
  })

  it('speech that went into a dead line is told as lost', async () => {
    service.last.isDead = true
    // No close is played, so the client has to find out by itself that the line is dead.
    await fixture.run(30_000)
    expect(store.taskStatus).toBe('running')
    expect(await readMark()).toBeGreaterThan(15_000)
    // The banner over the panels says it too, and then no notice repeats it.
    expect([
      ...said(),
      ...(uplinkHealth.value === 'dropped' ? [t('transRecord.uplinkDropped')] : []),
    ]).toEqual([SPEECH_LOST])
  })

  it('so is speech before an End that the line no longer carried', async () => {
    service.last.isDead = true
    await fixture.run(2000)
    await Promise.all([store.stopTransTask(), fixture.run(10_000)])
    expect(said()).toEqual([SPEECH_LOST])
    await fixture.start()
    // The loss belongs to the ended task and must not mark the first sentence of the next one.
    expect(await readMark()).toBeUndefined()
  })

  it('an End that waits for the line is told first, and then what was lost before it', async () => {
    fixture.http['/trans_task/stop_task'] = () => {
      throw new Error('offline')
    }
    cutLine(60_000)
    await fixture.run(3000)
    await Promise.all([store.stopTransTask().catch(() => undefined), fixture.run(3000)])
    // While End has not reached the service, the loss is held back. Once the address answers
    // again, the client's own retry delivers End within the 11 s below, and the notice follows.
    expect([store.isEndUnsent, said()]).toEqual([true, []])
    fixture.http['/trans_task/stop_task'] = () => null
    await fixture.run(11_000)
    expect([store.isEndUnsent, said()]).toEqual([false, [SPEECH_LOST]])
  })

  it('a resume by hand that fails has lost nothing', async () => {
    await store.pauseTransTask()
    await fixture.run(100)
    // The resume is never answered, only cut off after 3 s. The task was paused before, so there
    // is no speech to report.
    service.answers.resume = (socket) => setTimeout(() => socket.closes(1006), 3000)
    await fixture.resume()
    await fixture.run(5000)
    expect(said()).not.toContainEqual(SPEECH_LOST)
  })
})

describe('a running task', () => {
  beforeEach(() => startTask('1.1'))

  it.each([
    ['End', () => store.stopTransTask()],
    ['Pause', () => store.pauseTransTask()],
  ])('tells of speech that still waited behind a slow line at %s', async (_name, press) => {
    // A socket that reports this many unsent bytes makes the client hold sound back, so speech is
    // still waiting when the button is pressed.
    service.last.bufferedAmount = 20_000
    await fixture.run(2500)
    await Promise.all([press(), fixture.run(1000)])
    expect(said().at(-1)).toEqual(SPEECH_LOST)
  })

  it.each<[string, press: () => Promise<unknown>, interrupt: () => unknown]>([
    ['End', () => store.stopTransTask(), () => undefined],
    ['Pause', () => store.pauseTransTask(), () => undefined],
    [
      'Pause in the moment when the server goes away',
      () => store.pauseTransTask(),
      async () => {
        service.last.says('system_notification', 'server_draining')
        // Goes from timer to timer to stop exactly when the flag rises; a fixed number of
        // milliseconds could run past that short moment.
        while (!store.isDrainingReconnecting) await vi.advanceTimersToNextTimerAsync()
      },
    ],
  ])(
    'still sends at %s the little that waits since a mended outage, and warns of nothing',
    async (_name, press, interrupt) => {
      cutLine(3000)
      await fixture.run(10_000)
      expect(store.taskStatus).toBe('running')
      await interrupt()
      const pressedAt = fixture.microphone.spoken
      await Promise.all([press(), fixture.run(1000)])
      // The last piece heard is the last one spoken before the press: the backlog went out whole,
      // and nothing later followed it.
      expect(service.heard.at(-1)).toBe(pressedAt)
      expect(said()).not.toContainEqual(SPEECH_LOST)
    },
  )

  // The same news comes in several shapes, as a text or nested in `msg` or `data`. A
  // `pause_response` that nobody asked for pauses too, even when it names task 5.
  it.each([
    ['error', { msg: { message: 'NoResponse' } }],
    ['error', { data: 'NoResponse' }],
    ['error', { data: { msg: 'NoResponse' } }],
    ['pause_response', { data: { taskId: 1001, status: 'paused' } }],
    ['pause_response', { data: { taskId: 5 } }],
    ['stop_response', { data: { status: 'idle' } }],
  ] as const)('is paused by %s %j, which stops its sound', async (action, fields) => {
    service.last.says(action, undefined, fields)
    await fixture.run(100)
    expect(store.taskStatus).toBe('paused')
    await fixture.resume()
    const resumedAt = fixture.microphone.spoken
    await fixture.run(1000)
    expect(heardAfter(resumedAt)).not.toEqual([])
  })

  it.each([
    ['stop', () => store.stopTransTask(), []],
    ['pause', () => store.pauseTransTask(), ['This task has ended, please start a new one']],
  ])('is not restarted by the service during a %s', async (action, press, notices) => {
    // The usual answer is kept and sent right after the restart notice, so that notice arrives
    // while the stop or pause is still under way.
    const honest = service.answers[action]!
    service.answers[action] = (socket, data) => {
      socket.says('system_notification', 'oversized_credit_delta_restart')
      honest(socket, data)
    }
    await Promise.all([press(), fixture.run(5000)])
    expect(store.taskStatus).toBe('idle')
    // A restart would need a second connection, so one socket in all proves that none was tried.
    expect(service.sockets).toHaveLength(1)
    expect(fixture.microphone.isCapturing).toBe(false)
    expect(said()).toEqual(notices)
  })

  it.each([
    ['the service refuses the token', () => service.last.closes(4401), LOGIN_EXPIRED],
    [
      'it does so while sound still waits',
      async () => {
        service.last.bufferedAmount = 20_000
        await fixture.run(2500)
        service.last.closes(4401)
      },
      LOGIN_EXPIRED,
    ],
    [
      'it does so beside the text of an older meeting',
      () => {
        useTextWithoutRecordStore().kept = { text: 'Good morning', taskId: 1, accountId: 5, isOnlyCopy: true }
        service.last.closes(4401)
      },
      LOGIN_EXPIRED,
    ],
    ['another window signs out', () => fixture.signInAs(null), SIGNED_OUT],
  ])('says why it ended, and offers an expired login again, when %s', async (_name, revoke, reason) => {
    // One row first has to let sound pile up, so it is awaited. The exact list below then shows
    // that neither the waiting sound nor the older text adds a second notice.
    await revoke()
    await fixture.run(5000)
    expect(store.taskStatus).toBe('idle')
    expect(said()).toEqual([reason])
    expect(fixture.ui.showLoginModal).toBe(reason === LOGIN_EXPIRED)
  })

  it.each([
    ['the microphone is lost', () => window.dispatchEvent(new CustomEvent('audioConflict', { detail: {} }))],
    ['recognition falls silent', () => service.last.says('error', 'NoResponse')],
  ])('shows a dialog and no success when it pauses because %s', async (_name, interrupt) => {
    interrupt()
    await fixture.run(1000)
    expect(store.taskStatus).toBe('paused')
    const isExplained = () => fixture.ui.showAudioConflictModal || fixture.ui.showAutoPauseModal
    expect(isExplained()).toBe(true)
    expect(said()).toEqual([])
    // From the floating window, which leaves the dialog behind it open.
    await fixture.resume()
    // Resuming must clear both the dialog and its reason, or they would still describe a pause
    // that is over.
    expect([isExplained(), fixture.ui.showAutoPauseModalInfo]).toEqual([false, null])
  })

  it('names only the expired login when the token is refused at a resume', async () => {
    await Promise.all([store.pauseTransTask(), fixture.run(100)])
    service.answers.resume = (socket) => service.later(() => socket.closes(4401))
    await fixture.resume()
    expect(said()).toEqual(['Translation paused', LOGIN_EXPIRED])
  })

  it('takes back the question whether to end it when the service has ended it', async () => {
    fixture.ui.showStopTransConfirmModal = true
    service.last.says('error', undefined, { reasonCode: 'task_deleted', msg: 'Deleted' })
    await fixture.run(10)
    expect(fixture.ui.showStopTransConfirmModal).toBe(false)
  })

  // With 20,000 bytes waiting, End and Pause warn of lost speech. A logout chosen by the user must
  // not, and must not offer the login again either.
  it.each([0, 20_000])('ends without a word when the user signs out here (%i bytes wait)', async (bytes) => {
    service.last.bufferedAmount = bytes
    await fixture.run(2500)
    await Promise.all([fixture.auth.logout('user_manual'), fixture.run(5000)])
    expect(store.taskStatus).toBe('idle')
    expect(said()).toEqual([])
    expect(fixture.ui.showLoginModal).toBe(false)
  })
})

// These tests don't use `startTask`, which insists on a running task. They read `fixture.said()`,
// since `said` is only set there.
describe('a start', () => {
  it('that is ended before its answer is ended on the service too', async () => {
    service.answers.start = () => undefined
    await fixture.start()
    await Promise.all([store.stopTransTask(), fixture.run()])
    // The stop must go out although the client was never told a task number by an answer to its
    // start.
    expect(service.last.received.map(({ action }) => action)).toEqual(['start', 'stop'])
    expect(service.open).toEqual([])
  })

  it.each([
    ['the service refuses the token', () => service.last.closes(4401), LOGIN_EXPIRED],
    ['another window signs out', () => fixture.signInAs(null), SIGNED_OUT],
  ])('says why it ended, and offers an expired login again, when %s', async (_name, revoke, reason) => {
    service.answers.start = () => undefined
    await fixture.start()
    revoke()
    await fixture.run(1000)
    expect(store.taskStatus).toBe('idle')
    expect(fixture.said()).toEqual([reason])
    expect(fixture.ui.showLoginModal).toBe(reason === LOGIN_EXPIRED)
  })

  it('blames the connection when the refused token has been renewed meanwhile', async () => {
    service.answers.start = () => undefined
    await fixture.start()
    // Same user, but another session and so another token. It must be in place before the close,
    // which then refers to a token no longer in use.
    fixture.signInAs(7, 'renewed')
    service.last.closes(4401)
    await fixture.run(1000)
    expect(fixture.said()).toEqual([expect.stringContaining('Connection failed during startup')])
    expect(fixture.ui.showLoginModal).toBe(false)
  })

  it('fails on an answer that lets no sound through', async () => {
    service.answers.start = (socket) => socket.says('start_response', { taskId: 1001, status: 'paused' })
    await fixture.start()
    expect(store.taskStatus).toBe('idle')
    expect(fixture.said()).toEqual(['Failed to start task, please try again'])
    // The answer did name task 1001, so the failed start also has to end it on the service, and
    // exactly once.
    expect(fixture.callsTo('/trans_task/stop_task/1001')).toHaveLength(1)
  })
})
