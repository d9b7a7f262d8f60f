/*
 * Drives the store of a live task against a simulated service, microphone and HTTP answers, which
 * a fixture builds anew for each test. Time is fake, so whatever waits on a timer stands still
 * until the fixture runs the clock. That is why many tests keep the promise of a start or stop,
 * run the clock, and only then await it. The checks look at the store, at what the sockets
 * received and at the HTTP calls, so they cover what the service sees as well as what the user
 * sees.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTaskFixture, type TaskFixture } from './testing/taskFixture'
import { sleep } from '@shared/util/time'
import { request } from '@/core/http'

let fixture: TaskFixture
let store: TaskFixture['store']
let service: TaskFixture['service']

beforeEach(async () => {
  // Comes before the fixture, so that timers set while it is being built are fake too.
  vi.useFakeTimers()
  fixture = await createTaskFixture()
  ;({ store, service } = fixture)
})
afterEach(async () => {
  // The fixture goes while the clock is still fake, so that timers it clears are cleared on the
  // clock that made them.
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/** Settles without an unhandled rejection; answers the error, or what came of it. */
const outcomeOf = (work: Promise<unknown>): Promise<unknown> => work.catch((error: unknown) => error)

/**
 * Joins the messages of the sockets in the service's list, so an action counts even when it went
 * over an earlier connection.
 */
const sentActions = (): string[] =>
  service.sockets.flatMap((socket) => socket.received.map(({ action }) => action))

/**
 * A finished sentence whose times follow from its number: sentence 1 runs from 1000 to 1900 ms.
 */
const result = (sentenceId: number) => ({
  transType: 'en-zh',
  sentenceId,
  segmentIndex: 0,
  text: `Sentence ${sentenceId}`,
  lang: 'en',
  sentenceEnd: true,
  startMs: sentenceId * 1000,
  endMs: sentenceId * 1000 + 900,
})

describe('the lifecycle of a task', () => {
  it('starts, listens, pauses, resumes and stops', async () => {
    const stopped = vi.fn()
    store.setOnTaskStopped(stopped)
    await fixture.start()
    expect(store.taskStatus).toBe('running')
    expect(service.last.url).toMatch(/^ws.*\/api\/ws\/asr\?token=head\..*&lang=en-US$/)
    expect(service.last.received[0]).toMatchObject({
      action: 'start',
      data: {
        transLangList: ['en-zh', 'zh-en'],
        taskId: null,
        vocabularyId: null,
        uiLanguage: 'en-US',
        sonioxAudioPipeline: 'stable_v1',
        asrModel: '1.1',
        launchToken: 'L1',
        keywordAssistantSupported: true,
        modeCode: 'pair',
        targetLangs: ['zh'],
      },
    })

    service.last.says('asr', result(1))
    // Two seconds on the fake clock have to show up both as elapsed time and as sound that reached
    // the service.
    await fixture.run(2000)
    expect(store.sentenceList.map((record) => record.source?.text)).toEqual(['Sentence 1'])
    expect(store.totalElapsedTime).toBeGreaterThanOrEqual(2)
    expect(service.heard.length).toBeGreaterThan(10)

    await store.pauseTransTask()
    // The call returns once the pause is asked for; the status becomes paused only when the answer
    // arrives, which needs the clock to move.
    expect(store.taskStatus).toBe('pausing')
    await fixture.run(100)
    expect(store.taskStatus).toBe('paused')

    await fixture.resume()
    expect(store.taskStatus).toBe('running')
    // The first message of the latest socket is the resume, so resuming opened a connection of its
    // own and did not reuse the one that carried the start.
    expect(service.last.received[0]).toMatchObject({
      action: 'resume',
      data: { taskId: 1001, keywordResumeMode: 'refresh', sonioxAudioPipeline: 'stable_v1' },
    })
    // The sentence from before the pause has to survive the resume; only the stop further down
    // empties the list.
    expect(store.sentenceList).toHaveLength(1)

    // Not awaited yet: the answer and the close that complete the stop arrive only while the clock
    // runs.
    const stopping = store.stopTransTask({ shareTranscriptWithParticipants: true })
    await fixture.run(100)
    await stopping
    expect(service.last.received.at(-1)).toEqual({
      action: 'stop',
      data: { shareTranscriptWithParticipants: true },
    })
    expect(store.taskStatus).toBe('idle')
    expect(store.currentTaskId).toBeNull()
    expect(stopped).toHaveBeenCalledWith(1001, null)
    // A stop that the socket has confirmed must not be sent a second time over HTTP.
    expect(fixture.callsTo('/trans_task/stop_task')).toEqual([])
    expect(store.sentenceList).toHaveLength(0)
  })

  it('sends the sound of a model without the paced uplink straight on the socket', async () => {
    // Changed before the start, because the model decides the socket address and the capture mode
    // that are checked below.
    service.model = '1.0'
    await fixture.start()
    await fixture.run(1000)
    expect(service.last.url).toContain('/api/ws/speech')
    expect(fixture.microphone.mode).toBe('legacy')
    expect(service.heard.length).toBeGreaterThan(5)
  })

  it('lets a second stop join the first', async () => {
    await fixture.start()
    // Both calls are made before the clock moves, so the second one meets the first still under
    // way.
    const stops = Promise.all([store.stopTransTask(), store.stopTransTask()])
    await fixture.run(100)
    await stops
    expect(sentActions().filter((action) => action === 'stop')).toHaveLength(1)
  })

  it('waits with the stop for a speaker that is being renamed', async () => {
    await fixture.start()
    // Replaced by the promise's own resolve function as soon as the promise is made, so calling it
    // later ends the renaming.
    let finish = (): void => undefined
    void store.trackRealtimeSpeakerOperation(new Promise<void>((resolve) => (finish = resolve)))
    const stopping = store.stopTransTask()
    await fixture.run(1000)
    // A whole second has passed without a stop on the socket, so it is the renaming that holds it
    // back and not a short delay.
    expect(sentActions()).not.toContain('stop')
    finish()
    await fixture.run(100)
    await stopping
    expect(store.taskStatus).toBe('idle')
  })
})

it('asks a slow service once, and waits for its answer', async () => {
  // The original answer is kept, so that the replacement only delays it and does not change it.
  const resolve = fixture.http['/realtime/resolve']!
  fixture.http['/realtime/resolve'] = (call) => sleep(4000).then(() => resolve(call))
  // Together with the delay above, a start needs about 4000 + 4000 = 8000 ms, which the 8500 ms
  // below just cover.
  service.onConnect = (socket) => void setTimeout(() => socket.opens(), 4000)
  // Kept as functions, so that the resume is called only after the first round has ended in a
  // pause.
  const startOrResume = [() => store.startTransTask(), () => store.resumeTransTask()]
  for (const [before, ask] of startOrResume.entries()) {
    void ask()
    await fixture.run(8500)
    expect(store.taskStatus).toBe('running')
    // The index counts the rounds already done: one call and one socket after the start, two of
    // each after the resume. A retry on the slow service would make it more.
    expect(fixture.callsTo('/realtime/resolve')).toHaveLength(before + 1)
    expect(service.sockets).toHaveLength(before + 1)
    await store.pauseTransTask()
    await fixture.run(100)
  }
})

describe('a start that does not succeed', () => {
  it.each([
    ['nobody is signed in', () => fixture.signInAs(null), 'AUTH_ERROR', 'Please login first'],
    [
      'no sound source is ready',
      () => void (fixture.microphone.deviceState.value = 'NO_DEVICE'),
      'NOT_CHOOSE_DEVICE_WARNING',
      'Please select an audio source first',
    ],
    [
      'the launch is refused',
      () => {
        // The thrown text must not reach the user, who gets the general message of this row
        // instead.
        fixture.http['/realtime/resolve'] = () => {
          throw new Error('busy')
        }
      },
      'UNKNOWN_ERROR',
      'Failed to start task, please try again',
    ],
    [
      'the service cannot be reached',
      () => {
        // Closes the socket without ever opening it, which is how an unreachable service looks
        // from here.
        service.onConnect = (socket) => service.later(() => socket.closes(1006))
      },
      'NETWORK_ERROR',
      'Connection failed, please try again',
    ],
  ])('says why when %s', async (_name, arrange, type, message) => {
    arrange()
    // The rejection is caught before the clock runs; otherwise it would count as unhandled while
    // the test is still waiting.
    const starting = outcomeOf(store.startTransTask())
    await fixture.run(2000)
    expect(await starting).toMatchObject({ type, message })
    expect(store.taskStatus).toBe('idle')
    expect(service.open).toEqual([])
    // Whoever asked for the start shows the failure; a second notice would only confuse.
    expect(fixture.said()).toEqual([])
  })

  it('tries the sound source three times before it gives up', async () => {
    fixture.microphone.validate = vi.fn(() => {
      throw new Error('无活动音频流')
    })
    const starting = outcomeOf(store.startTransTask())
    // The tries are spread over about one second: at 999 ms the start still goes on, and by 1001
    // ms it has failed.
    await fixture.run(999)
    expect(store.taskStatus).toBe('starting')
    await fixture.run(2)
    expect(await starting).toMatchObject({ type: 'DEVICE_ERROR' })
  })

  it('asks first when several languages cost more', async () => {
    store.setLocalTranslationMode('multi_target')
    // Returns without starting anything; the open question and the idle status are the whole
    // result.
    await store.startTransTask()
    expect(fixture.ui.showMultiTargetStartConfirmModal).toBe(true)
    expect(store.taskStatus).toBe('idle')
    const starting = store.startTransTask({ skipMultiTargetConfirm: true })
    await fixture.run()
    await starting
    expect(store.taskStatus).toBe('running')
    // With several targets the list holds single languages, not pairs such as en-zh.
    expect(service.last.received[0]?.data?.transLangList).toEqual(['zh', 'en', 'ja'])
  })

  it.each([
    ['connect_timeout', 'Real-time translation is temporarily unavailable, please try again later'],
    ['', 'Real-time translation is temporarily unavailable, please try again later'],
    ['Your time is used up', 'Your time is used up'],
  ])('shows what the service means by "%s"', async (msg, words) => {
    // Here the connection succeeds and the service itself refuses the start, so the failure comes
    // as a message on an open socket.
    service.answers.start = (socket) => service.later(() => socket.says('error', undefined, { msg }))
    await fixture.start()
    expect(store.taskStatus).toBe('idle')
    expect(service.open).toEqual([])
    // Unlike the failures above, this one is told by a notice, and exactly once.
    expect(fixture.said()).toEqual([words])
  })

  it('gives up on a service that is there and never answers', async () => {
    // The socket opens and the start is received, but no answer ever follows.
    service.answers.start = () => undefined
    await fixture.start()
    // Just short of the limit: after 29 seconds the task still waits, and one second more ends it.
    await fixture.run(29_000)
    expect(store.taskStatus).toBe('starting')
    await fixture.run(1000)
    expect(store.taskStatus).toBe('idle')
    expect(service.open).toEqual([])
    expect(fixture.said()).toEqual(['Connection failed during startup [Code: 4005] no_answer'])
  })

  it('ends the task when the microphone fails after the service has confirmed it', async () => {
    // Fails only when capture opens, so the start has already been confirmed and both the socket
    // and the status have to be taken back.
    fixture.microphone.open = () => Promise.reject(new Error('busy'))
    await fixture.start()
    expect(store.taskStatus).toBe('idle')
    expect(service.open).toEqual([])
    expect(fixture.microphone.isCapturing).toBe(false)
  })
})

it.each(['speech_share', 'multi_target'] as const)(
  'runs on the model that the service has room for, and asks for the chosen one the next time: %s',
  async (mode) => {
    fixture.servePresentations()
    const resolve = fixture.http['/realtime/resolve']!
    // Keeps the rest of the normal answer and changes only the model, as when the chosen one has
    // no room.
    fixture.http['/realtime/resolve'] = (call) =>
      Object.assign(resolve(call) as object, { resolvedPublicModelCode: '1.1B2', fallbackFrom: '1.1' })
    service.model = '1.1B2'
    // Presentations have a switch of their own; the other mode is set as a translation mode.
    if (mode === 'speech_share') store.setSpeechShareModeEnabled(true)
    else store.setLocalTranslationMode(mode)
    store.setSpeechShareModelCode('1.1', mode, true)
    // The second round matters: if the fallback had replaced the person's choice, the second
    // request would ask for 1.1B2.
    for (const _task of [1, 2]) {
      void store.startTransTask({ skipMultiTargetConfirm: true })
      await fixture.run()
      expect([store.taskStatus, store.effectiveModelCode]).toEqual(['running', '1.1B2'])
      expect(service.last.received[0]?.data?.asrModel).toBe('1.1B2')
      void store.stopTransTask()
      await fixture.run()
    }
    const asked = { preferredPublicModelCode: '1.1', modelSelectionSource: 'manual' }
    // Both requests name 1.1 as a manual choice, although both tasks ran on 1.1B2.
    expect(fixture.callsTo('/realtime/resolve')).toMatchObject([{ data: asked }, { data: asked }])
  },
)

it('is busy from the first press on, while the microphone is being opened, and lets a second join', async () => {
  // The microphone takes two seconds to get ready, which leaves a gap in which a second press
  // could start another task.
  fixture.microphone.store.whenInitialized = () => new Promise((resolve) => setTimeout(resolve, 2000))
  const starts = Promise.all([outcomeOf(store.startTransTask()), outcomeOf(store.startTransTask())])
  // Checked before the clock has moved, so the store has to be busy from the call itself and not
  // from a later step.
  expect(store.isActioningStatus).toBe(true)
  await fixture.run(3000)
  // Both callers succeed, yet only one start is sent.
  expect(await starts).toEqual([undefined, undefined])
  expect(store.taskStatus).toBe('running')
  expect(sentActions()).toEqual(['start'])
})

it('lets the next person start while the last one has not answered for the microphone', async () => {
  // Never settles, like a permission question that stays unanswered.
  fixture.microphone.store.whenInitialized = () => new Promise(() => undefined)
  void outcomeOf(store.startTransTask())
  await fixture.run(100)
  // The change of user has to release the start that hangs, or the next person would find the
  // store busy for good.
  fixture.signInAs(8)
  expect(store.isActioningStatus).toBe(false)
  fixture.microphone.store.whenInitialized = async () => undefined
  await fixture.start()
  expect(store.taskStatus).toBe('running')
})

describe('a start that was given up', () => {
  it('leaves nothing behind after a stop, wherever it was', async () => {
    // Gives up at several moments: before the clock moves, and 5, 12 and 25 ms into the start, so
    // that the stop meets it at different steps.
    for (const ms of [0, 5, 12, 25]) {
      const starting = store.startTransTask()
      await fixture.run(ms)
      const stopping = store.stopTransTask()
      // Leaves time for late answers, so that a socket or microphone opened after the stop would
      // show below.
      await fixture.run(5000)
      await Promise.all([starting, stopping])
      expect(store.taskStatus).toBe('idle')
      expect(service.open).toEqual([])
      expect(fixture.microphone.isCapturing).toBe(false)
    }
  })

  it('ends a task on the service that nobody waits for, without a word, and never the running one', async () => {
    await fixture.start()
    const asked = vi.spyOn(request, 'request')
    // A repeated confirmation of the running task must not end it.
    service.last.says('start_response', service.running(1001))
    // Nobody here knows task 2002, so it has to be ended on the service, while 1001 goes on.
    service.last.says('start_response', service.running(2002))
    await fixture.run()
    expect(store.taskStatus).toBe('running')
    expect(store.currentTaskId).toBe(1001)
    expect(fixture.callsTo('/trans_task/stop_task').map((call) => call.url)).toEqual([
      '/trans_task/stop_task/2002',
    ])
    // Its failure would be told to somebody who knows of no such task.
    expect(asked.mock.calls[0]?.[0].showError).toBe(false)
  })
})

describe('a task that the service has confirmed and that is given up here', () => {
  // Leaves two seconds between the confirmation and the sound, in which the row's event can
  // strike.
  const openSlowly = (): void => void (fixture.microphone.open = () => sleep(2000))
  const answerOddly = (action: 'pause' | 'resume'): void => {
    // The id is right but the status is none that the client expects, so the answer can't be taken
    // as success.
    service.answers[action] = (socket) => socket.says(`${action}_response`, { taskId: 1001, status: 'odd' })
  }

  // Each row holds its name, what is prepared before the start, and what happens once the start
  // has been asked for.
  it.each<[string, () => unknown, () => unknown]>([
    [
      'the microphone fails',
      () => (fixture.microphone.open = () => Promise.reject(new Error('busy'))),
      () => undefined,
    ],
    ['the line breaks while the microphone opens', openSlowly, () => service.last.closes(1006)],
    ['an error comes meanwhile', openSlowly, () => service.last.says('error', undefined, { msg: 'busy' })],
    [
      'the start goes wrong',
      () => {
        // Changes the workspace before the answer goes out, because in this row the task already
        // fails on that answer.
        service.answers.start = (socket) => {
          fixture.switchWorkspace(6)
          socket.says('start_response', { taskId: 1001, status: 'odd' })
        }
      },
      () => undefined,
    ],
    ['a pause goes wrong', () => answerOddly('pause'), () => store.pauseTransTask()],
    [
      'a resume goes wrong',
      () => answerOddly('resume'),
      async () => {
        await store.pauseTransTask()
        await fixture.run(100)
        await fixture.resume()
      },
    ],
  ])('is ended on the service too when %s', async (_name, arrange, act) => {
    fixture.switchWorkspace(5)
    arrange()
    await fixture.start()
    // The person moves on to workspace 6, but the task ran in 5. An end sent with the current
    // workspace would go to the wrong one.
    fixture.switchWorkspace(6)
    await act()
    await fixture.run()
    expect([store.taskStatus, store.currentTaskId]).toEqual(['idle', null])
    const ends = fixture.callsTo('/trans_task/stop_task')
    // The lists must be equally long to match, so this also proves that the end was sent just
    // once.
    expect(ends).toMatchObject([{ url: '/trans_task/stop_task/1001', workspace: 5 }])
  })

  it('can be taken up again when it is a presentation that had begun', async () => {
    fixture.servePresentations()
    store.setSpeechShareModeEnabled(true)
    answerOddly('pause')
    await fixture.start()
    await store.pauseTransTask()
    await fixture.run()
    // The same odd answer as above, but no end is sent: a presentation that had begun stays open
    // on the service so that it can be resumed.
    expect([store.taskStatus, fixture.callsTo('/trans_task/stop_task')]).toEqual(['idle', []])
  })

  it('is ended once the line is back', async () => {
    const end = vi.fn<() => null>(() => null)
    // Only the first request fails; later ones get the normal answer.
    end.mockRejectedValueOnce(new Error('offline') as never)
    fixture.http['/trans_task/stop_task'] = end
    openSlowly()
    await fixture.start()
    service.last.closes(1006)
    await fixture.run(100)
    expect(store.isEndUnsent).toBe(true)
    // Matches the ten seconds after which an unsent end is tried again. The two calls are the
    // failed one and this repeat.
    await fixture.run(10_000)
    expect([end.mock.calls.length, store.isEndUnsent]).toEqual([2, false])
  })

  it('is ended when it begins anew with another model', async () => {
    openSlowly()
    await fixture.start()
    // Arrives while the microphone is still opening, so task 1001 is confirmed but not yet heard.
    service.last.says('system_notification', { type: 'model_fallback_reconnect', toModel: '1.1C' })
    await fixture.run(5000)
    expect([store.taskStatus, store.currentTaskId]).toEqual(['running', 1002])
    // The new run has the id 1002; without this end, 1001 would stay open on the service beside
    // it.
    expect(fixture.callsTo('/trans_task/stop_task')).toMatchObject([{ url: '/trans_task/stop_task/1001' }])
  })
})
