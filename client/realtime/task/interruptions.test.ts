/*
 * Plays what can come between a running task and its end: lost connections, pauses, resumes by
 * hand, draining servers, lost sign-ins and stops that do not get through. Each test starts with a
 * running task on a fake service and fake time, changes how the service or an HTTP path answers,
 * lets the clock run, and then looks at the store, the sockets and the requests. Promises of the
 * store mostly settle while the clock runs, so they are started first and awaited afterwards. The
 * answers must be replaced before the event that calls for them.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { watch } from 'vue'
import { useAccountContextStore } from '@/core/account'
import { BusinessError } from '@/core/http'
import { connectPort } from '@/core/port'
import { sleep } from '@shared/util/time'
import { recordsPort } from './ports'
import { shown } from './testing/fakeToasts'
import { createTaskFixture, credentialsOf, type TaskFixture } from './testing/taskFixture'

/**
 * Set anew for each test, and again by `reopen`, which has to replace all three together; a stale
 * `store` or `service` would belong to a fixture already disposed of.
 */
let fixture: TaskFixture
let store: TaskFixture['store']
let service: TaskFixture['service']

beforeEach(async () => {
  vi.useFakeTimers()
  fixture = await createTaskFixture()
  ;({ store, service } = fixture)
  await fixture.start()
  // The tests build on this state: task 1001 runs in the personal workspace, over the first and so
  // far only socket.
  expect(store.taskStatus).toBe('running')
})
afterEach(async () => {
  await fixture.dispose()
  sessionStorage.clear()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Turns a rejection into a plain value. The handler is attached at once, so an operation may fail
 * while the clock is being moved without becoming an unhandled rejection.
 */
const outcomeOf = (work: Promise<unknown>): Promise<unknown> => work.catch((error: unknown) => error)
/**
 * Counts the stops that went by HTTP request. A stop that the socket confirmed does not show up
 * here, which is why an empty list often means success.
 */
const stopCalls = (): string[] => fixture.callsTo('/trans_task/stop_task').map((call) => call.url)

/** The service closes, or the line breaks (1006). */
async function drop(code: number): Promise<void> {
  service.last.closes(code)
  // Long enough for the close to be noticed, and far too short for the first new try, which comes
  // after 2 s.
  await fixture.run(5)
}

function refuseSignIn(): void {
  // Takes effect when the user is next asked about; until then the sign-in stands. So it can be
  // prepared before the line is dropped.
  fixture.http['/user/info'] = () => {
    fixture.signInAs(7)
    localStorage.clear()
    throw new Error('refused')
  }
}

function answerWithAnotherModel(): void {
  const { resume } = service.answers
  service.answers.resume = (socket) => {
    // The usual answer is put back before the notice goes out, so that the resume which the notice
    // sets off is answered normally. Otherwise each try would be sent on to yet another one.
    service.answers.resume = resume!
    socket.says('system_notification', { type: 'model_fallback_reconnect', toModel: '1.1C' })
  }
}

async function pause(): Promise<void> {
  await store.pauseTransTask()
  await fixture.run(100)
}

describe('a lost connection', () => {
  it('is replaced after 2 s, and the transcript goes on', async () => {
    await drop(1006)
    expect(store.taskStatus).toBe('paused')
    expect(store.autoReconnectInfo).toEqual({ current: 0, total: 3 })
    // With the 5 ms in `drop` this makes 1995 ms, just short of the 2 s; the next 200 ms carry the
    // clock past it.
    await fixture.run(1990)
    expect(service.sockets).toHaveLength(1)
    await fixture.run(200)
    expect(store.taskStatus).toBe('running')
    expect(store.isAutoReconnecting).toBe(false)
    expect(service.last.received[0]).toMatchObject({
      action: 'resume',
      data: { keywordResumeMode: 'preserve' },
    })
  })

  it('is replaced no later because the sign-in is still being asked about', async () => {
    // The answer takes 1500 ms. Asked during the 2 s wait it costs nothing, and the task runs by
    // 2205 ms; asked after it, the new connection could not begin before 3500 ms.
    fixture.http['/user/info'] = () => new Promise((resolve) => setTimeout(() => resolve({ id: 7 }), 1500))
    await drop(1006)
    await fixture.run(2200)
    expect(store.taskStatus).toBe('running')
  })

  it('is replaced in the workspace of the task, whichever is on the screen', async () => {
    // The task was begun in the personal workspace. Workspace 5 on the screen must leak neither
    // into the socket's address nor into the request that resolves the service.
    fixture.switchWorkspace(5)
    await drop(1006)
    await fixture.run(2200)
    expect(service.last.url).not.toContain('enterpriseAccountId')
    expect(fixture.callsTo('/realtime/resolve').at(-1)).toMatchObject({ workspace: null })
  })

  it('leaves a sentence where it is read that it has cut off', async () => {
    const begun = { sentenceId: 1, lang: 'en', sentenceEnd: false, text: 'The first forty units left' }
    service.last.says('asr', { transType: 'en-zh', segmentIndex: 0, ...begun })
    await drop(1006)
    await fixture.run(2200)
    // The rest of the sentence will not come, so it is closed with the text it had: `sentenceEnd`
    // turns from false to true and the words stay.
    expect(store.sentenceList.map(({ source }) => source)).toMatchObject([
      { text: begun.text, sentenceEnd: true },
    ])
  })

  it('is tried three times, then the user is told', async () => {
    service.onConnect = (socket) => service.later(() => socket.closes(1006))
    await drop(1006)
    const tries: number[] = []
    for (let ms = 0; ms < 20_000; ms += 100) {
      await fixture.run(100)
      // The first socket is the one that was lost, hence the minus one. Each new socket notes the
      // second in which it appeared, so the result shows the growing gaps: 2 s, 2 s, then 4 s.
      if (service.sockets.length - 1 > tries.length) tries.push(Math.round(ms / 1000))
    }
    expect(tries).toEqual([2, 4, 8])
    expect(store.taskStatus).toBe('paused')
    // Giving up keeps the task: it stays paused under its number, so that the user can still
    // resume it.
    expect(store.currentTaskId).toBe(1001)
    expect(fixture.ui.showAutoPauseModal).toBe(true)
    expect(store.isAutoReconnecting).toBe(false)
  })

  it('is tried again when the service takes the resume and says nothing', async () => {
    const { resume } = service.answers
    service.answers.resume = () => undefined
    await drop(1006)
    // The first try starts after 2 s and is still waiting here, 29 s later. The usual answer is
    // put back before that try is given up, so the next one succeeds.
    await fixture.run(31_000)
    service.answers.resume = resume!
    expect(store.taskStatus).toBe('resuming')
    await fixture.run(4000)
    expect(store.taskStatus).toBe('running')
    // The silent connection must have been closed when its successor took over; two open sockets
    // would serve one task.
    expect(service.open).toHaveLength(1)
  })

  it('is left alone when the sign-in is no good any more', async () => {
    refuseSignIn()
    await drop(1006)
    await fixture.run(10_000)
    // One socket in 10 s means that no try was made at all, although the first is due after 2 s.
    // No dialog either, since a resume could not succeed without a sign-in.
    expect(service.sockets).toHaveLength(1)
    expect(fixture.ui.showAutoPauseModal).toBe(false)
    expect(store.isAutoReconnecting).toBe(false)
  })

  it('is not replaced after a clean close; the user resumes', async () => {
    // Code 1000 is a regular close, so the task pauses without the countdown that 1006 starts.
    await drop(1000)
    await fixture.run(10_000)
    expect(store.taskStatus).toBe('paused')
    expect(service.sockets).toHaveLength(1)
  })

  it('is not mistaken for the close of another socket', async () => {
    fixture.closeAnotherSocket()
    await fixture.run(5)
    expect(store.taskStatus).toBe('running')
  })

  it('comes back sooner for who can’t wait, also when pressed twice', async () => {
    await drop(1006)
    await Promise.all([fixture.resume(), fixture.resume()])
    expect(store.taskStatus).toBe('running')
    expect(store.isAutoReconnecting).toBe(false)
    await fixture.run(10_000)
    // The lost socket and a single replacement. A third would mean that the second press, or the
    // countdown still due after 2 s, had opened a connection of its own.
    expect(service.sockets).toHaveLength(2)
    expect(store.taskStatus).toBe('running')
  })

  // Four ways in which reconnecting can end, two with the task running and two without. `meddle`
  // prepares each before the line drops, and the microphone must be let go in all of them.
  it.each([
    ['it runs again', 'running', () => undefined],
    ['a try is answered with another model', 'running', answerWithAnotherModel],
    ['the sign-in is no good any more', 'paused', refuseSignIn],
    ['no try is left', 'paused', () => (service.answers.resume = (socket) => socket.closes(1006))],
  ])('keeps the microphone of a phone only until %s', async (_name, status, meddle) => {
    const { microphone } = fixture
    microphone.isAndroid = true
    const keep = vi.spyOn(microphone.store, 'retainAndroidTaskAudioForReconnect')
    meddle()
    await drop(1006)
    // Shows that the microphone was really kept at first; without this the final `false` would
    // also fit a task that never held it.
    expect(keep).toHaveReturnedWith(true)
    await fixture.run(30_000)
    expect([store.taskStatus, microphone.isKept]).toEqual([status, false])
  })

  it('comes back with a capture that works', async () => {
    await drop(1006)
    // The capture breaks while the countdown runs. The spy is set after that, so the one call it
    // sees is the new capture opened by the try.
    fixture.microphone.onFailure(new Error('worklet'))
    const open = vi.spyOn(fixture.microphone, 'open')
    await fixture.run(3000)
    expect(store.taskStatus).toBe('running')
    expect(open).toHaveBeenCalledOnce()
  })

  it('tries again when the capture fails while it opens', async () => {
    const { microphone } = fixture
    await drop(1006)
    microphone.onFailure(new Error('worklet'))
    const open = vi.spyOn(microphone, 'open')
    // The first opening reports its failure through `onFailure` and does not reject, so the try
    // has to notice it that way. The second call reaches the real `open`, and 8 s leave room for
    // both.
    open.mockImplementationOnce(async () => microphone.onFailure(new Error('worklet')))
    await fixture.run(8000)
    expect([store.taskStatus, microphone.state.value]).toEqual(['running', 'RECORDING'])
    expect(open).toHaveBeenCalledTimes(2)
  })

  it('stays lost when the user gives up, also in the middle of a try', async () => {
    service.answers.resume = () => undefined
    await drop(1006)
    await fixture.run(2500)
    expect(store.taskStatus).toBe('resuming')
    store.abortAutoReconnect()
    // Checked without moving the clock: giving up acts at once, even though the try still waits
    // for its answer.
    expect(store.taskStatus).toBe('paused')
    expect(fixture.ui.showAutoPauseModal).toBe(true)
    await fixture.run(20_000)
    // Neither the half-finished connection nor a later try may survive the user's decision; 20 s
    // would cover the whole series of tries.
    expect(service.open).toEqual([])
    expect(store.taskStatus).toBe('paused')
  })
})

describe('a pause', () => {
  it('is private: nothing that was said meanwhile is sent after the resume', async () => {
    // The service closes by itself, so the worker never hears of a pause.
    await drop(1000)
    // `spoken` is the number of the latest mark spoken into the microphone, and `heard` lists the
    // marks that reached the service. What lies between `before` and `after` was said during the
    // pause.
    const before = fixture.microphone.spoken
    await fixture.run(5000)
    const after = fixture.microphone.spoken
    expect(after).toBeGreaterThan(before + 10)
    await fixture.resume()
    await fixture.run(2000)
    expect(service.heard.filter((mark) => mark > before && mark <= after)).toEqual([])
    // Later sound does arrive, so the empty list above is not due to a line that carries nothing.
    expect(service.heard.at(-1)).toBeGreaterThan(after)
  })

  it('stays private until the task runs, also when the service answers the resume with another model', async () => {
    await pause()
    const { resume } = service.answers
    service.answers.resume = (socket) => {
      // Two resumes are needed here: the first is answered with a change of model, the second only
      // after 3 s. The sound of the 2 s measured in between falls before the task runs and must
      // not be sent.
      service.answers.resume = (next, data) => setTimeout(() => resume!(next, data), 3000)
      socket.says('system_notification', { type: 'model_fallback_reconnect', toModel: '1.1C' })
    }
    await fixture.resume()
    const before = fixture.microphone.spoken
    await fixture.run(2000)
    const after = fixture.microphone.spoken
    await fixture.run(3000)
    expect(store.taskStatus).toBe('running')
    expect(service.heard.filter((mark) => mark > before && mark <= after)).toEqual([])
  })

  it('keeps what was said across a lost connection', async () => {
    const before = fixture.microphone.spoken
    await drop(1006)
    await fixture.run(6000)
    // The counterpart to the private pause: the user did not ask for this break, so what was
    // spoken into it is sent once the line is back.
    expect(service.heard).toContain(before + 2)
  })

  it('completes by itself when the service stays silent', async () => {
    service.answers.pause = () => undefined
    await store.pauseTransTask()
    // Still waiting at 4.9 s and done at 5.1 s: the service gets about 5 s to confirm a pause,
    // after which the task counts as paused anyway.
    await fixture.run(4900)
    expect(store.taskStatus).toBe('pausing')
    await fixture.run(200)
    expect(store.taskStatus).toBe('paused')
    // The silent connection is still there; the resume gets one of its own.
    await fixture.resume()
    expect(store.taskStatus).toBe('running')
    expect(service.open).toHaveLength(1)
    expect(service.last.received[0]?.action).toBe('resume')
  })

  it('is refused where nothing runs, and costs nothing twice', async () => {
    await pause()
    // A second pause of a paused task succeeds without doing anything, whereas a pause with no
    // task at all is a `STATE_ERROR`.
    await expect(store.pauseTransTask()).resolves.toBe(true)
    await store.stopTransTask().catch(() => undefined)
    await fixture.run()
    expect(await outcomeOf(store.pauseTransTask())).toMatchObject({ type: 'STATE_ERROR' })
  })

  it('follows a broken microphone, and says so once it is complete', async () => {
    fixture.microphone.onFailure(new Error('worklet'))
    await fixture.run(200)
    // The failure leads to a regular pause first, and the message comes last, so that no notice
    // about the pause covers the reason for it.
    expect(store.taskStatus).toBe('paused')
    expect(fixture.said().at(-1)).toBe('Audio initialization failed, please try again')
  })
})

describe('a resume by hand', () => {
  it('asks again soon where the line was lost, since it may still stand', async () => {
    service.onConnect = (socket) => service.later(() => socket.closes(1006))
    await drop(1006)
    // By now the tries at 2, 4 and 8 s have failed, so the resume below is the user's own and not
    // part of a countdown.
    await fixture.run(20_000)
    service.onConnect = (socket) => service.later(() => socket.opens())
    fixture.swallow(1000)
    void store.resumeTransTask()
    // Five seconds have to do, far less than the half minute for which a silent resume is
    // otherwise waited for.
    await fixture.run(5000)
    expect(store.taskStatus).toBe('running')
  })

  // A resume by hand does not fall back on automatic tries: whether the line drops or the answer
  // never comes, the user is told and the task is paused again. 31 s outlast the wait for an
  // answer.
  it.each([
    ['its connection drops before the answer', 1000, () => service.last.closes(1006)],
    ['no answer comes at all', 31_000, () => undefined],
  ])('ends in a pause when %s', async (_name, ms, answer) => {
    await pause()
    service.answers.resume = () => service.later(answer)
    await fixture.resume()
    await fixture.run(ms)
    expect(store.taskStatus).toBe('paused')
    expect(fixture.said().at(-1)).toBe('Failed to resume task, please try again')
    expect(store.isAutoReconnecting).toBe(false)
  })

  it('is made again as it was when the service answers it with another model', async () => {
    await pause()
    answerWithAnotherModel()
    await fixture.resume()
    await fixture.run(1000)
    expect(store.taskStatus).toBe('running')
    // The repeated request carries the same options as the first. Were they dropped on the way,
    // the task would come back with other settings than the user resumed it with.
    expect(service.last.received[0]).toMatchObject({
      action: 'resume',
      data: { sonioxAudioPipeline: 'stable_v1', keywordResumeMode: 'preserve' },
    })
  })

  it('says nothing when the user ended the task meanwhile', async () => {
    await pause()
    // Holds the resume at its first request, before there is a socket, so that the stop overtakes
    // it.
    fixture.http['/realtime/resolve'] = () => new Promise(() => undefined)
    const resuming = store.resumeTransTask()
    await fixture.run(10)
    const stopping = store.stopTransTask()
    await fixture.run(100)
    await stopping
    expect(store.taskStatus).toBe('idle')
    // `resuming` stands first and would win the race if it had settled. It stays pending on
    // purpose of the task's end: its caller gets neither a success nor an error to show.
    expect(await Promise.race([resuming, 'still open'])).toBe('still open')
  })
})

describe('a server that goes away', () => {
  const announce = (data: unknown): void => service.last.says('system_notification', data)

  it('hands the task over at once, and no word is lost', async () => {
    const before = fixture.microphone.spoken
    announce('server_draining')
    await fixture.run(3000)
    expect(store.taskStatus).toBe('running')
    // The ten marks that follow the announcement span the change of connection, and each must have
    // reached the service over one socket or the other.
    const said = Array.from({ length: 10 }, (_, index) => before + 1 + index)
    expect(service.heard).toEqual(expect.arrayContaining(said))
    expect(service.last.received[0]?.data).not.toHaveProperty('sonioxAudioPipeline')
  })

  it('waits for the end of a sentence when it may', async () => {
    // Up to 60 s may pass, so nothing moves during the first 5 s. The end of the sentence, in
    // source and translation, is what sets off the move before that limit.
    announce({ type: 'server_draining_soft', maxWaitSeconds: 60 })
    await fixture.run(5000)
    expect(service.sockets).toHaveLength(1)
    const sentence = { transType: 'en-zh', sentenceId: 1, text: 'Hello.', lang: 'en', sentenceEnd: true }
    service.last.says('asr', sentence)
    service.last.says('translation', { ...sentence, text: '你好。', lang: 'zh' })
    await fixture.run(500)
    expect(service.sockets).toHaveLength(2)
    expect(store.taskStatus).toBe('running')
  })

  it('tells monitoring at which step the move failed', async () => {
    const warn = vi.spyOn(console, 'warn')
    service.onConnect = (socket) => service.later(() => socket.closes(1006))
    announce('server_draining')
    await fixture.run(100)
    // The message names the step that failed, here the connecting. The task then goes over to the
    // usual automatic tries.
    expect(warn).toHaveBeenCalledWith(expect.stringContaining('drain_connect_failed'))
    expect(store.isAutoReconnecting).toBe(true)
  })

  it('leaves the rest to the patient way when the new one does not answer', async () => {
    const { resume } = service.answers
    service.answers.resume = () => undefined
    const onStaysPaused = vi.fn()
    // With `sync` the watcher sees a value that flips and flips back within one tick, which the
    // default flush would skip. So not even a moment's flicker of `staysPaused` goes unnoticed.
    const stopWatching = watch(() => store.staysPaused, onStaysPaused, { flush: 'sync' })
    announce('server_draining')
    await fixture.run(12_100)
    stopWatching()
    expect(store.taskStatus).toBe('paused')
    expect(store.isAutoReconnecting).toBe(true)
    expect(onStaysPaused).not.toHaveBeenCalled()
    service.answers.resume = resume!
    // From then on it is a lost line like any other, which may still be bad.
    fixture.swallow(3000)
    await fixture.run(6000)
    expect(store.taskStatus).toBe('running')
  })

  it.each([
    ['stopped', () => store.stopTransTask(), 'idle'],
    ['paused', () => store.pauseTransTask(), 'paused'],
    ['signed out of', async () => fixture.signInAs(null), 'idle'],
  ])('is no reason to reconnect a task that was %s meanwhile', async (_name, end, status) => {
    // At 0 ms the end comes before the move has got going, at 60 ms in the middle of it. In both
    // rounds the resume stays unanswered, so nothing but the user's action settles the matter.
    for (const ms of [0, 60]) {
      service.answers.resume = () => undefined
      announce('server_draining')
      await fixture.run(ms)
      // Started together, because the stop and the pause need the clock to move before they
      // settle.
      await Promise.all([outcomeOf(end()), fixture.run(500)])
      await fixture.run(20_000)
      expect(store.taskStatus).toBe(status)
      expect(store.isAutoReconnecting).toBe(false)
      expect(service.open).toEqual([])
      expect(fixture.microphone.state.value).not.toBe('RECORDING')
      // An ended task needs its user and a new start for the second round; a paused one goes into
      // it as it is.
      if (ms === 0 && status === 'idle') {
        fixture.signInAs(7)
        await fixture.start()
      }
    }
  })

  it('changes the model on the way, or restarts a start with it', async () => {
    // Set before the notice, because the store shows the model that the service really runs after
    // the resume, not the one that was announced.
    service.model = '1.0'
    announce({ type: 'model_fallback_reconnect', fromModel: '1.1', toModel: '1.0' })
    await fixture.run(1000)
    expect(store.taskStatus).toBe('running')
    expect(store.effectiveModelCode).toBe('1.0')
  })

  it('leaves the task paused when the user says so just before it is resumed with the new model', async () => {
    await pause()
    service.answers.resume = () => undefined
    await fixture.resume()
    announce({ type: 'model_fallback_reconnect', toModel: '1.0' })
    // Goes from timer to timer to stop right where the old attempt has ended and the new one has
    // not begun. A fixed delay could miss that gap.
    while (store.taskStatus === 'resuming') await vi.advanceTimersToNextTimerAsync()
    await store.pauseTransTask()
    await fixture.run(5000)
    expect(store.taskStatus).toBe('paused')
    expect(service.open).toEqual([])
  })

  it('names the new model only when there is one, to whom had chosen the old', async () => {
    store.setSelectedModel('1.1')
    announce({ type: 'model_fallback_reconnect', toModel: '1.1B2' })
    await fixture.run(1000)
    // The notice promised 1.1B2, but the service still runs 1.1, so nothing changed and nobody is
    // told. The second time the service has really switched, and that gives the one message
    // expected below.
    expect(store.effectiveModelCode).toBe('1.1')
    service.model = '1.1B2'
    announce({ type: 'model_fallback_reconnect', toModel: '1.1B2' })
    await fixture.run(1000)
    // One notice at a time: the first is still that the task began.
    for (const toast of shown) toast.close()
    expect(fixture.said()).toEqual(['Translation started', 'Model 1.1 is unavailable. Switched to 1.1B2.'])
  })

  it.each([
    ['fetches the catalogue anew when the service has no room for the model', '1.1B2', 1],
    ['fetches no second catalogue otherwise', undefined, 0],
  ])('%s', async (_name, fallbackFrom, times) => {
    await pause()
    // The start has fetched the catalogue already, so what counts is the difference: one more
    // request when the answer has a `fallbackFrom`, none without it.
    const before = fixture.callsTo('/realtime/catalog').length
    service.answers.resume = (socket) =>
      socket.says('resume_response', { ...service.running(1001), fallbackFrom })
    await fixture.resume()
    expect([store.taskStatus, fixture.callsTo('/realtime/catalog').length]).toEqual([
      'running',
      before + times,
    ])
  })

  it('begins a task anew that it cannot go on with', async () => {
    announce('oversized_credit_delta_restart')
    await fixture.run(1000)
    expect(store.taskStatus).toBe('running')
    // A new number, 1002 after 1001: the task was not resumed but replaced, and no stop request
    // was sent for the old one.
    expect(store.currentTaskId).toBe(1002)
    expect(stopCalls()).toEqual([])
  })
})

describe('a sign-in that is lost', () => {
  async function loseSignIn(): Promise<void> {
    // First nobody is signed in, then a stranger, for 20 s each. Neither may end or continue the
    // task of user 7.
    for (const userId of [null, 8]) {
      fixture.signInAs(userId)
      await fixture.run(20_000)
    }
  }

  it('ends a translation, of which the service hears once its owner is back', async () => {
    await loseSignIn()
    // The task is over on the screen at once, but the stop needs its owner's sign-in. It is held
    // back until user 7 returns and then goes out within 100 ms.
    expect([store.taskStatus, stopCalls()]).toEqual(['idle', []])
    fixture.signInAs(7)
    await fixture.run(100)
    expect(stopCalls()).toEqual(['/trans_task/stop_task/1001'])
  })

  it('leaves a presentation to be taken up again', async () => {
    // Ends the translation from the set-up over the socket, which leaves no stop request. Any
    // request counted at the end would therefore belong to the presentation.
    await Promise.all([store.stopTransTask(), fixture.run()])
    fixture.servePresentations()
    store.setSpeechShareModeEnabled(true)
    await fixture.start()
    expect([store.taskStatus, store.speechShareModeEnabled]).toEqual(['running', true])
    await loseSignIn()
    fixture.signInAs(7)
    await fixture.run(20_000)
    expect(stopCalls()).toEqual([])
  })
})

describe('a stop', () => {
  async function stop(ms: number): Promise<unknown> {
    const stopping = outcomeOf(store.stopTransTask())
    await fixture.run(ms)
    // Gives what the stop came to after `ms`: undefined when it succeeded, the error when it
    // failed, or the words 'still open'. The stop stands first, so it wins when it has settled.
    return await Promise.race([stopping, Promise.resolve('still open')])
  }

  it('goes by request when the socket does not confirm it', async () => {
    service.answers.stop = () => undefined
    // Nothing at 7.9 s, the request by 8.1 s: the socket has about 8 s to confirm before the stop
    // goes by HTTP.
    expect(await stop(7900)).toBe('still open')
    await fixture.run(200)
    expect(store.taskStatus).toBe('idle')
    expect(stopCalls()).toEqual(['/trans_task/stop_task/1001'])
  })

  it('leaves the task paused when nothing confirms it', async () => {
    service.answers.stop = (socket) => service.later(() => socket.closes(1006))
    fixture.http['/trans_task/stop_task'] = () => {
      throw new Error('offline')
    }
    expect(await stop(1000)).toMatchObject({ message: 'offline' })
    // Both ways have failed, so the task may still exist at the service. It keeps its number and
    // stays paused, not idle, which leaves the user something to end.
    expect(store.taskStatus).toBe('paused')
    expect(store.currentTaskId).toBe(1001)
  })

  // The names steer the test: with 'has' the member leaves the workspace before the stop, with
  // 'back' the first request fails for want of a line, and otherwise the refusal itself brings the
  // news.
  it.each(['hears of it by that', 'has heard of it before', 'hears of it once the line is back'])(
    'of a paused task leaves a member who was removed where they are, who %s',
    async (how) => {
      const account = useAccountContextStore()
      const leave = (): void => void account.handleEnterpriseAccountNotFound('removed')
      await stop(1000)
      account.switchToEnterprise(5)
      await fixture.start()
      await pause()
      if (how.startsWith('has')) leave()
      let isOffline = how.endsWith('back')
      fixture.http['/trans_task/stop_task'] = () => {
        if (isOffline) throw new Error('offline')
        if (account.isEnterpriseContext) leave()
        throw new BusinessError('removed', { businessCode: 5010 })
      }
      const [entered, stopped] = [vi.fn(), vi.fn()]
      watch(
        () => account.currentEnterpriseAccountId,
        (id) => id && entered(id),
        { flush: 'sync' },
      )
      store.setOnTaskStopped(stopped)
      await stop(1000)
      isOffline = false
      await fixture.run(11_000)
      // The refusal counts as the end of the task. The listener hears of it once, with 1002, as
      // 1001 was stopped before, and with the workspace in which the task ran.
      expect([store.taskStatus, entered.mock.calls, stopped.mock.calls]).toEqual(['idle', [], [[1002, 5]]])
    },
  )

  describe('without a line', () => {
    async function endOffline(): Promise<void> {
      // Leaves a paused task whose end could not be sent. Afterwards requests work again but new
      // sockets still close, so a test that resumes has to restore `onConnect` itself.
      service.onConnect = (socket) => service.later(() => socket.closes(1006))
      fixture.http['/trans_task/stop_task'] = () => {
        throw new Error('offline')
      }
      await drop(1006)
      await stop(1000)
      expect([store.taskStatus, store.isEndUnsent]).toEqual(['paused', true])
      expect(fixture.said()).not.toContain('Translation paused')
      fixture.http['/trans_task/stop_task'] = () => null
    }
    const goOnline = (): boolean => window.dispatchEvent(new Event('online'))

    it('is carried out as soon as the line is back', async () => {
      const stopped = vi.fn()
      store.setOnTaskStopped(stopped)
      await endOffline()
      const before = stopCalls().length
      goOnline()
      await fixture.run(10)
      expect([store.taskStatus, store.currentTaskId, store.isEndUnsent]).toEqual(['idle', null, false])
      // One more request than before: the event sends the end once, and the timed repeat does not
      // add another.
      expect(stopCalls()).toHaveLength(before + 1)
      expect(stopped).toHaveBeenCalledWith(1001, null)
      expect(fixture.microphone.isCapturing).toBe(false)
    })

    it('stays wanted when the browser puts the page aside and brings it back', async () => {
      await endOffline()
      window.dispatchEvent(new Event('pagehide'))
      window.dispatchEvent(Object.assign(new Event('pageshow'), { persisted: true }))
      await fixture.run(11_000)
      // Two requests: the one that failed offline and the one that got through. Putting the page
      // aside must neither send a third nor drop the wish.
      expect([store.taskStatus, stopCalls().length]).toEqual(['idle', 2])
    })

    it('is tried again by itself', async () => {
      await endOffline()
      // No `online` event comes here, so the repeat has to come from a timer, within 11 s.
      await fixture.run(11_000)
      expect(store.taskStatus).toBe('idle')
    })

    it('is taken back by a resume', async () => {
      await endOffline()
      service.onConnect = (socket) => service.later(() => socket.opens())
      const before = stopCalls().length
      await fixture.resume()
      goOnline()
      await fixture.run(60_000)
      expect([store.taskStatus, store.isEndUnsent]).toEqual(['running', false])
      // A task that was resumed must not be ended by an older wish. Neither the event nor a minute
      // of waiting may send it.
      expect(stopCalls()).toHaveLength(before)
    })

    it('is not taken back by a resume that is refused', async () => {
      fixture.http['/trans_task/stop_task'] = () =>
        sleep(500).then(() => {
          throw new Error('offline')
        })
      await drop(1006)
      // After 100 ms the request, which takes 500 ms to fail, is still under way. A resume in that
      // moment is refused, and a refused resume must not cancel the wish to end.
      await stop(100)
      expect(await outcomeOf(store.resumeTransTask())).toBeInstanceOf(Error)
      await fixture.run(1000)
      expect([store.taskStatus, store.isEndUnsent]).toEqual(['paused', true])
    })

    it('is called off by a resume also when it is on its way', async () => {
      await endOffline()
      fixture.http['/trans_task/stop_task'] = () => new Promise(() => {})
      await fixture.run(3500)
      const { signal } = fixture.callsTo('/trans_task/stop_task').at(-1)!
      // Still active before the resume, so the abort seen below is the resume's doing. Without it
      // a late stop could end the task that has just come back.
      expect(signal?.aborted).toBe(false)
      service.onConnect = (socket) => service.later(() => socket.opens())
      await fixture.resume()
      expect([store.taskStatus, signal?.aborted]).toEqual(['running', true])
    })

    describe('in a window that was closed', () => {
      async function reopen(): Promise<void> {
        // A new window starts without the old one's session storage, so the end must have been
        // kept elsewhere. The old fixture goes before the new one comes, or two stores would act
        // at once.
        sessionStorage.clear()
        await fixture.dispose()
        fixture = await createTaskFixture({ isReopened: true })
        ;({ store, service } = fixture)
      }

      /** It is the first to send whatever is found from now on. */
      function openOther(): () => void {
        let close = (): void => {}
        // The executor runs immediately, so `close` is already the resolver when it is returned.
        // Until it is called, whoever asks for a lock waits; afterwards their work runs.
        const isClosed = new Promise<void>((resolve) => (close = resolve))
        vi.spyOn(navigator.locks, 'request').mockImplementation((async (
          ...[, , work]: [0, 0, () => unknown]
        ) => {
          await isClosed
          return work()
        }) as never)
        return close
      }

      // A page that goes away for good ends its task. `pageshow` with `persisted` means that the
      // same page came back from the browser's cache, and the end noted on `pagehide` no longer
      // holds.
      it.each([
        ['told, when the window went in the middle of the task', [], 1],
        [
          'void, when the browser only put the page aside',
          [Object.assign(new Event('pageshow'), { persisted: true })],
          0,
        ],
      ])('is %s', async (_what, after, ends) => {
        for (const event of [new Event('pagehide'), ...after]) window.dispatchEvent(event)
        await reopen()
        await fixture.run(100)
        const told = fixture.said().filter((words) => words.includes('Its text is in your meeting records'))
        expect([stopCalls().length, told.length]).toEqual([ends, ends])
      })

      it.each([
        ['page', () => window.dispatchEvent(new Event('pagehide'))],
        ['sign-in', () => fixture.signInAs(null)],
      ])('is told without a word of a lost line when it was the %s that went', async (_what, go) => {
        go()
        await reopen()
        // The request never settles, which freezes the moment in which the end is on its way. It
        // is a first attempt, so nothing may claim that it failed to get through.
        fixture.http['/trans_task/stop_task'] = () => new Promise(() => {})
        await fixture.run(100)
        expect([stopCalls().length, store.isEndUnsent]).toEqual([1, false])
      })

      it('is carried out by the next, once', async () => {
        await endOffline()
        await reopen()
        await fixture.run(100)
        expect([stopCalls(), store.isEndUnsent]).toEqual([['/trans_task/stop_task/1001'], false])
        // A second reopening finds nothing left: once sent, the end is forgotten. The new fixture
        // counts requests from zero, hence the empty list.
        await reopen()
        await fixture.run(20_000)
        expect(stopCalls()).toEqual([])
      })

      it('is carried out by the next in the workspace that the task ran in', async () => {
        await stop(1000)
        useAccountContextStore().switchToEnterprise(5)
        await fixture.start()
        await endOffline()
        await reopen()
        await fixture.run(100)
        // The workspace has to be kept together with the task number, since the new window does
        // not have the task itself to ask.
        expect(fixture.callsTo('/trans_task/stop_task')).toMatchObject([{ workspace: 5 }])
      })

      it('is carried out by the next, also when nothing had come of it yet', async () => {
        service.onConnect = (socket) => service.later(() => socket.closes(1006))
        await drop(1006)
        fixture.http['/trans_task/stop_task'] = () => new Promise(() => {})
        void store.stopTransTask()
        await fixture.run(500)
        // The request had no answer when the window closed. So the wish must be on record before
        // the outcome is known, not just after a failure.
        await reopen()
        await fixture.run(100)
        expect(stopCalls()).toEqual(['/trans_task/stop_task/1001'])
      })

      it('is not sent again by the next when it got through', async () => {
        await stop(1000)
        expect(store.taskStatus).toBe('idle')
        await reopen()
        await fixture.run(20_000)
        expect(stopCalls()).toEqual([])
      })

      it('is left to another window for as long as that sends it', async () => {
        await endOffline()
        await reopen()
        // Asked for anew with the next identity.
        fixture.signInAs(null)
        await fixture.run(10)
        const closeOther = openOther()
        fixture.signInAs(7)
        await fixture.run(20_000)
        // As long as the other window holds the lock, this one neither sends the end nor shows it
        // as its own. Once that window closes, it goes out from here, once.
        expect([stopCalls(), store.isEndUnsent]).toEqual([[], false])
        closeOther()
        await fixture.run(100)
        expect(stopCalls()).toEqual(['/trans_task/stop_task/1001'])
      })

      it('waits for the person who asked for it', async () => {
        await endOffline()
        fixture.signInAs(8)
        await reopen()
        fixture.signInAs(8)
        await fixture.run(20_000)
        // Sent under user 8 the stop would carry the wrong sign-in, so it rests, unseen by them,
        // until user 7 is back.
        expect([stopCalls(), store.isEndUnsent]).toEqual([[], false])
        fixture.signInAs(7)
        await fixture.run(100)
        expect(stopCalls()).toEqual(['/trans_task/stop_task/1001'])
      })

      it('goes out with the sign-in that its person gives up, and nobody else hears of it', async () => {
        await endOffline()
        fixture.signInAs(8)
        await reopen()
        fixture.signInAs(8)
        await fixture.run(100)
        const owner = credentialsOf(7)
        // User 8 is signed in, yet the request has to carry the token handed over here. Once it
        // got through, the return of user 7 sends nothing more and shows no message.
        await store.sendEndsOf(owner)
        const byOwner = { headers: { Authorization: `Bearer ${owner.token}` } }
        expect(fixture.callsTo('/trans_task/stop_task')).toMatchObject([byOwner])
        fixture.signInAs(7)
        await fixture.run(100)
        expect([stopCalls().length, fixture.said()]).toEqual([1, []])
      })

      // A 401 says something about the sign-in, not about the task. Whether the sign-in goes just
      // before the refusal or 10 ms after it, the end is kept. Within this test `drop` is the
      // table's function and hides the helper of that name.
      it.each([
        ['before', (expire: () => void) => expire()],
        ['after', (expire: () => void) => void setTimeout(expire, 10)],
      ])('outlasts a sign-in that is dropped %s the refusal is heard', async (_when, drop) => {
        await endOffline()
        await reopen()
        fixture.http['/trans_task/stop_task'] = () => {
          drop(() => fixture.signInAs(null))
          throw Object.assign(new Error('expired'), { response: { status: 401 } })
        }
        await fixture.run(100)
        fixture.http['/trans_task/stop_task'] = () => null
        fixture.signInAs(7)
        await fixture.run(100)
        // The refused attempt and the one made after the owner's return.
        expect(stopCalls()).toHaveLength(2)
      })

      it('keeps a presentation from being offered again while another window still sends it', async () => {
        await endOffline()
        await reopen()
        fixture.signInAs(null)
        await fixture.run(10)
        openOther()
        fixture.signInAs(7)
        // The service still offers task 1001 for resuming, because the other window has not sent
        // its end yet. No question may appear for a task that the user has already ended.
        fixture.lendSpeechShare({
          getLatestResumable: async () => ({ taskId: 1001, speechShareMode: true }) as never,
        })
        store.setSpeechShareModeEnabled(true)
        void store.checkSpeechShareResumableOnOpen()
        await fixture.run(1000)
        expect(fixture.ui.resumableTaskConfirmPending).toBeNull()
      })

      it('says nothing when the service has ended the task by then', async () => {
        await endOffline()
        await reopen()
        fixture.http['/trans_task/stop_task'] = () => {
          // With 404 the task is gone, which is what the end was after; it is dropped without a
          // message.
          throw Object.assign(new Error('over'), { response: { status: 404 } })
        }
        await fixture.run(100)
        expect([fixture.said(), store.isEndUnsent]).toEqual([[], false])
      })
    })

    it('is void once another window has resumed the task', async () => {
      await endOffline()
      const before = stopCalls().length
      // The record in local storage is shared by the windows, and removing it is how a resume
      // elsewhere shows here. The wish lapses, but the task stays paused, since it has not ended.
      localStorage.removeItem('rovuze_unsent_task_ends')
      goOnline()
      await fixture.run(20_000)
      expect([stopCalls().length, store.taskStatus, store.isEndUnsent]).toEqual([before, 'paused', false])
    })

    // These answers say 'not now' and not 'no'. The first attempt is refused, the repeat within 11
    // s succeeds, and so there are two calls.
    it.each([408, 429, 503])('is kept while the service has no time for it (%i)', async (status) => {
      await endOffline()
      const stop = vi.fn<() => null>(() => null)
      stop.mockRejectedValueOnce(Object.assign(new Error('later'), { response: { status } }) as never)
      fixture.http['/trans_task/stop_task'] = stop
      goOnline()
      await fixture.run(11_000)
      expect([store.taskStatus, stop.mock.calls.length]).toEqual(['idle', 2])
    })

    // 404 ends the task whatever the record says. 400 is ambiguous, so the record decides: over
    // when it has ended, a failure when not. 403 remains a failure even with an ended record.
    it.each([
      [404, false, true],
      [400, true, true],
      [400, false, false],
      [403, true, false],
    ])('may be pressed again: refused with %i, record over: %s', async (status, hasEnded, isOver) => {
      await endOffline()
      // The port is connected right away; what `connectPort` returns disconnects it after the
      // test, so that the next row does not inherit this answer.
      onTestFinished(connectPort(recordsPort, { hasEnded: async () => hasEnded }))
      fixture.http['/trans_task/stop_task'] = () => {
        throw Object.assign(new Error('no'), { response: { status } })
      }
      await stop(1000)
      // When the task is over, the last message is still the one from its start, so no failure was
      // reported.
      expect([store.taskStatus, fixture.said().at(-1)]).toEqual(
        isOver ? ['idle', 'Translation started'] : ['paused', 'Failed to stop task, please try again'],
      )
    })

    it('ends in a plain pause when the service answers and refuses', async () => {
      await endOffline()
      fixture.http['/trans_task/stop_task'] = () => {
        throw Object.assign(new Error('no'), { response: { status: 403 } })
      }
      goOnline()
      await fixture.run(60_000)
      // A clear refusal would not change by repeating it. The wish is given up and the user told,
      // instead of trying for the whole minute.
      expect([store.taskStatus, store.isEndUnsent]).toEqual(['paused', false])
      expect(fixture.said().at(-1)).toBe('Failed to stop task, please try again')
    })
  })

  it('does not mind the closes of other sockets', async () => {
    service.answers.stop = () => undefined
    void outcomeOf(store.stopTransTask())
    await fixture.run(100)
    fixture.closeAnotherSocket()
    await fixture.run(100)
    // Had the foreign close been taken for this task's own, the stop would have turned to HTTP at
    // once. It goes on waiting for its confirmation.
    expect(stopCalls()).toEqual([])
    expect(store.taskStatus).toBe('stopping')
  })

  it.each(['task_deleted', 'task_already_completed'])(
    'is done when the service says %s',
    async (reasonCode) => {
      // The request is made to fail, so the success below can come from the socket's answer alone.
      fixture.http['/trans_task/stop_task'] = () => {
        throw new Error('no such task')
      }
      service.answers.stop = (socket) => service.later(() => socket.says('error', undefined, { reasonCode }))
      expect(await stop(1000)).toBeUndefined()
      expect(store.taskStatus).toBe('idle')
      expect(store.currentTaskId).toBeNull()
      expect(stopCalls()).toEqual([])
    },
  )
})

describe('who is signed in', () => {
  it('keeps the task when the token is refreshed', async () => {
    // The same user with a new token: it is the person who matters, not the credentials.
    fixture.signInAs(7, 's2')
    await fixture.run()
    expect(store.taskStatus).toBe('running')
  })

  it.each([8, null])('ends it at once when the user becomes %s', async (userId) => {
    const question = vi.fn()
    fixture.ui.resumableTaskConfirmPending = { resolve: vi.fn(), reject: question }
    fixture.signInAs(userId)
    // Read before the clock moves, because the next user must not see the task even for a moment.
    // Closing the socket and the microphone may take until `run`.
    expect(store.taskStatus).toBe('idle')
    expect(store.currentTaskId).toBeNull()
    // An open question about resuming belongs to the previous user and is closed along with the
    // task.
    expect(question).toHaveBeenCalledWith('close')
    await fixture.run()
    expect(service.open).toEqual([])
    expect(fixture.microphone.isCapturing).toBe(false)
  })
})

it('pauses with a dialog when the service hears nothing', async () => {
  service.last.says('error', undefined, { msg: 'NoResponse from engine' })
  // The pause does not take hold within the same call. A soft check reports a mismatch here and
  // still lets the rest of the test run.
  expect.soft(store.taskStatus).toBe('running')
  await fixture.run(10)
  expect(store.taskStatus).toBe('paused')
  expect(fixture.ui.showAutoPauseModalInfo).toContain('NoResponse')
})
