/*
 * Follows a task on an iPhone through starting, pausing, resuming, switching source and ending,
 * and checks what its status, id, extension session and sound sources come to. Each test gets a
 * fresh fixture under fake timers. An action is started without awaiting it, `run` moves the clock
 * so that answers and limits can fall due, and only then is its promise awaited; awaiting first
 * would hang. Replacing `extension.service` changes how the service answers, so it has to happen
 * before the command that should meet that answer.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createPhoneFixture, phone, type PhoneFixture } from './testing/phoneFixture'

let fixture: PhoneFixture
let task: PhoneFixture['task']
let extension: PhoneFixture['extension']
let run: PhoneFixture['run']

// The clock is faked before the fixture is built, so timers set while building it are under the
// test's control too.
beforeEach(async () => {
  vi.useFakeTimers()
  fixture = await createPhoneFixture()
  ;({ task, extension, run } = fixture)
})
// `dispose` still moves the fake clock, so real timers may come back only after it.
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
})

/**
 * The actions sent to the extension, in order.
 */
const controls = (): unknown[] =>
  extension.callsOf('sendControl').map((control) => (control as { action: string }).action)
/**
 * The pair is microphone first, the phone's own sound second, as in the two constants below.
 */
const sources = (): [boolean, boolean] => {
  const { microphoneEnabled, systemEnabled } = fixture.audio.getAudioState
  return [microphoneEnabled, systemEnabled]
}
/**
 * Counts stops requested over HTTP. A stop sent through the extension shows up in `controls`
 * instead.
 */
const stops = (): string[] => fixture.calls.filter((call) => call.includes('stop_task'))
const MICROPHONE = [true, false]
const INTERNAL = [false, true]

describe('a task on the phone’s own sound', () => {
  // The stop is confirmed through the extension, so no HTTP stop follows and `stops()` stays
  // empty.
  it('lives in the extension from its start to its end', async () => {
    await fixture.startOnInternalAudio()
    expect(task.taskStatus).toBe('running')
    expect(extension.session).toMatchObject({
      initialAction: 'start',
      payload: { launchToken: 'L1' },
      websocketUrl: expect.stringContaining('/api/ws/speech?token='),
    })
    const pausing = task.pauseTransTask()
    await run()
    await pausing
    expect(task.taskStatus).toBe('paused')
    const resuming = task.resumeTransTask()
    await run()
    expect([await resuming, task.taskStatus]).toEqual([true, 'running'])

    const stopping = task.stopTransTask({ shareTranscriptWithParticipants: true })
    await run()
    await stopping
    expect([task.taskStatus, task.currentTaskId, extension.session, stops()]).toEqual([
      'idle',
      null,
      null,
      [],
    ])
    // Resuming opens a new session rather than sending a control, so pause and stop are the first
    // two entries although a resume lies between them.
    expect(extension.callsOf('sendControl').slice(0, 2)).toEqual([
      { action: 'pause' },
      { action: 'stop', payload: { shareTranscriptWithParticipants: true } },
    ])
    // The broadcast is ended after the stop, and the page never opened a socket of its own.
    expect([controls().at(-1), fixture.sockets()]).toEqual(['finish_broadcast', []])
  })

  // The microphone is switched on first, so there is a source to go back to when the start is
  // cancelled.
  it('goes back to the microphone when the user closes the picker', async () => {
    await fixture.audio.toggleMicrophone(true)
    await fixture.audio.toggleSystem(true)
    const outcome = fixture.outcomeOf(task.startTransTask())
    await run()
    const { phoneAudioPort } = await import('@/audio')
    phoneAudioPort.cancelIosBroadcastStart()
    await run()
    expect(await outcome).toBe("Couldn't start internal phone audio: Internal phone audio was cancelled")
    expect([task.taskStatus, sources()]).toEqual(['idle', MICROPHONE])
  })

  // Silence needs 15,500 ms to pass the 15-second limit for the service's answer. The other two
  // answers fail as soon as they arrive, so 500 ms is enough.
  it.each<[string, () => void, number, string]>([
    ['says nothing', () => {}, 15_500, 'Internal phone audio timed out. Please try again'],
    [
      'has no room for it',
      () => extension.say({ action: 'start_response', data: { taskId: 9, status: 'queued' } }),
      500,
      'Failed to start task, please try again',
    ],
    ['refuses it', () => extension.say({ action: 'error', msg: 'No minutes left' }), 500, 'No minutes left'],
  ])(
    'does not start when the service %s, and leaves no session behind',
    async (_what, answer, ms, reason) => {
      extension.service = answer
      await fixture.audio.toggleMicrophone(true)
      await fixture.audio.toggleSystem(true)
      const outcome = fixture.outcomeOf(task.startTransTask())
      await run()
      // The session can only be opened on a running broadcast, so it starts before the clock moves
      // on to the answer or the limit.
      extension.startBroadcast()
      await run(ms)
      expect(await outcome).toBe(`Couldn't start internal phone audio: ${reason}`)
      expect([task.taskStatus, task.currentTaskId, extension.session]).toEqual(['idle', null, null])
      expect([sources(), extension.status.broadcasting]).toEqual([MICROPHONE, false])
    },
  )

  it('has no session on the service when the user ends a start that is under way', async () => {
    // A silent service keeps the start pending, which leaves time to stop it halfway.
    extension.service = () => {}
    await fixture.audio.toggleSystem(true)
    const outcome = fixture.outcomeOf(task.startTransTask())
    await run()
    extension.startBroadcast()
    await run()
    // Shows that a session did exist, so the null at the end means it was cleared and not that it
    // was never made.
    expect(extension.session).not.toBeNull()
    await task.stopTransTask()
    await run()
    expect([await outcome, task.taskStatus, extension.session]).toEqual([undefined, 'idle', null])
  })

  // A plain refusal leaves the task paused and can be tried again. With the reason code
  // `task_deleted` the task becomes idle and loses its id.
  it('tells why the service refuses a resume, and ends a task that is no more', async () => {
    await fixture.startOnInternalAudio()
    const pausing = task.pauseTransTask()
    await run()
    await pausing
    extension.service = () => extension.say({ action: 'error', msg: 'No minutes left' })
    const refused = fixture.outcomeOf(task.resumeTransTask())
    await run()
    expect([await refused, task.taskStatus, extension.session]).toEqual(['No minutes left', 'paused', null])

    extension.service = () => extension.say({ action: 'error', msg: 'Gone', reasonCode: 'task_deleted' })
    // The user chooses the phone's sound again and confirms a new broadcast, so that the second
    // resume reaches the service.
    await fixture.audio.toggleSystem(true)
    const late = fixture.outcomeOf(task.resumeTransTask())
    await run()
    extension.startBroadcast()
    await run(500)
    expect([await late, task.taskStatus, task.currentTaskId]).toEqual(['Gone', 'idle', null])
  })

  // The pause shows at once, before the clock moves. Within 3 seconds the task runs again in a
  // session that begins with `resume`, not `start`.
  it('reconnects by itself when the service drops the extension', async () => {
    await fixture.startOnInternalAudio()
    extension.say({ action: 'session_connection_closed', code: 1011 })
    expect(task.taskStatus).toBe('paused')
    await run(3000)
    expect([task.taskStatus, extension.session]).toMatchObject(['running', { initialAction: 'resume' }])
  })
})

describe('a reconnection on the phone’s own sound', () => {
  const loseLine = (): void => extension.say({ action: 'session_connection_closed', code: 1006 })

  it.each([
    ['closes', loseLine],
    ['refuses', () => extension.say({ action: 'error', msg: 'busy' })],
  ])(
    'keeps that sound between its tries, and ends the broadcast when the service %s all',
    async (_how, fail) => {
      await fixture.startOnInternalAudio()
      // Replaced before the line is lost, so that each new try meets the same failure.
      extension.service = fail
      loseLine()
      await run(5000)
      // Five seconds in, the tries are still going on and the source hasn't fallen back to the
      // microphone. After another 30 seconds they have been given up and the broadcast is over.
      expect([task.isAutoReconnecting, sources()]).toEqual([true, INTERNAL])
      await run(30_000)
      expect([task.taskStatus, task.isAutoReconnecting, extension.status.broadcasting]).toEqual([
        'paused',
        false,
        false,
      ])
    },
  )

  it.each([
    ['gives up', () => task.abortAutoReconnect()],
    ['pauses', () => void task.pauseTransTask()],
  ])('lets nothing be heard when the user %s during a try', async (_name, press) => {
    await fixture.startOnInternalAudio()
    const { service } = extension
    // The normal answer is kept but comes 3 seconds late. At 2.5 seconds the task is still
    // resuming, the user presses, and the next 6 seconds let the late answer arrive; it must not
    // set the task running again.
    extension.service = (action, data) => void setTimeout(() => service(action, data), 3000)
    loseLine()
    await run(2500)
    expect(task.taskStatus).toBe('resuming')
    press()
    await run(6000)
    expect([task.taskStatus, extension.session]).toEqual(['paused', null])
  })
})

describe('when the user ends the broadcast', () => {
  it('the running task ends on the service, once', async () => {
    await fixture.startOnInternalAudio()
    const { currentTaskId } = task
    // The broadcast ends twice with a new start between, yet only one stop may reach the service.
    // It goes over HTTP, since no control is sent to the extension.
    extension.endBroadcast()
    extension.startBroadcast()
    extension.endBroadcast()
    await run()
    expect([task.taskStatus, stops()]).toEqual(['idle', [`put /trans_task/stop_task/${currentTaskId}`]])
    expect(controls()).toEqual([])
  })

  it('a task that was just resuming stays paused, and a starting one is gone', async () => {
    await fixture.startOnInternalAudio()
    const pausing = task.pauseTransTask()
    await run()
    await pausing
    const { service } = extension
    // With no answer the resume is still pending when the broadcast ends, so the test hits the
    // moment between paused and running.
    extension.service = () => {}
    const resuming = fixture.outcomeOf(task.resumeTransTask())
    await run()
    extension.endBroadcast()
    await run()
    expect(await resuming).toContain("isn't running")
    expect([task.taskStatus, stops()]).toEqual(['paused', []])
    // The normal service is put back so that the first task can end properly before the next one
    // starts.
    extension.service = service
    const stopping = task.stopTransTask()
    await run()
    await stopping

    extension.service = () => {}
    await fixture.audio.toggleSystem(true)
    const starting = fixture.outcomeOf(task.startTransTask())
    await run()
    extension.startBroadcast()
    await run()
    extension.endBroadcast()
    await run()
    expect(await starting).toContain("isn't running")
    expect([task.taskStatus, task.currentTaskId]).toEqual(['idle', null])
  })
})

// The broadcast ends while a reconnection hangs. A full minute later there has been no page socket
// and no second picker, so the task neither moved to the microphone's connection nor asked the
// user again.
it('does not reconnect by itself once the user has ended the broadcast', async () => {
  await fixture.audio.toggleMicrophone(true)
  await fixture.startOnInternalAudio()
  extension.service = () => {}
  extension.say({ action: 'session_connection_closed', code: 1011 })
  await run(3000)
  expect(task.taskStatus).toBe('resuming')
  extension.endBroadcast()
  await run(60_000)
  expect([task.taskStatus, task.isAutoReconnecting, sources()]).toEqual(['paused', false, MICROPHONE])
  expect([fixture.sockets(), extension.callsOf('presentBroadcastPicker').length]).toEqual([[], 1])
})

describe('switching the source of a live task', () => {
  // The device is requested as `mobile-native:7`, and the capture later shows it as the device
  // with id `7`.
  const switchTo = (target: 'internal' | 'microphone'): Promise<string | undefined> =>
    fixture.outcomeOf(task.switchIosTranslationAudioSource(target, 'mobile-native:7'))

  it('carries the same task from the microphone to the phone’s sound and back', async () => {
    await fixture.startOnMicrophone()
    const { currentTaskId } = task
    const switching = switchTo('internal')
    await run()
    // The task goes on until the user has decided.
    expect([task.taskStatus, await switchTo('internal')]).toEqual([
      'running',
      'Operation too fast, please try again in a moment',
    ])
    extension.startBroadcast()
    await run(1000)
    expect([await switching, task.taskStatus, sources()]).toEqual([undefined, 'running', INTERNAL])
    // The extension resumes the id the microphone's task had, so the switch doesn't begin a second
    // task.
    expect(extension.session).toMatchObject({ initialAction: 'resume', payload: { taskId: currentTaskId } })

    const back = switchTo('microphone')
    await run(1000)
    expect([await back, task.taskStatus, task.currentTaskId]).toEqual([undefined, 'running', currentTaskId])
    expect([sources(), phone.mobileAudio.capture?.selection]).toEqual([
      MICROPHONE,
      { kind: 'device', id: '7' },
    ])
    // Events of the ended session are ignored.
    extension.say({ action: 'session_connection_closed', code: 1006 })
    expect(task.taskStatus).toBe('running')
  })

  // The single socket shows that the microphone's connection was never dropped and reopened.
  it('changes nothing when the user closes the picker', async () => {
    await fixture.startOnMicrophone()
    const switching = switchTo('internal')
    await run()
    const { phoneAudioPort } = await import('@/audio')
    phoneAudioPort.cancelIosBroadcastStart()
    await run()
    expect(await switching).toBe('Internal phone audio was cancelled')
    expect([task.taskStatus, sources(), fixture.sockets().length]).toEqual(['running', MICROPHONE, 1])
  })

  it('goes on with the microphone when the extension can’t take the task over', async () => {
    await fixture.startOnMicrophone()
    extension.service = () => {}
    const switching = switchTo('internal')
    await run()
    extension.startBroadcast()
    // Twenty seconds go past the 15-second limit for the resume and leave time for the way back to
    // the microphone.
    await run(20_000)
    expect(await switching).toBe('Failed to resume task, please try again')
    expect([task.taskStatus, sources(), extension.status.broadcasting]).toEqual([
      'running',
      MICROPHONE,
      false,
    ])
  })

  it('is not left without any sound when the microphone comes back only at the second try', async () => {
    await fixture.startOnMicrophone()
    extension.service = () => {}
    const switching = switchTo('internal')
    await run()
    extension.startBroadcast()
    await run(1000)
    // The service stays silent, so the switch is still resuming when the broadcast ends. The first
    // return to the microphone meets this refusal and leaves both sources off; the next one has to
    // notice that and switch the microphone on all the same.
    phone.mobileAudio.refuse('startCapture', new Error('native_audio_capture_failed'))
    extension.endBroadcast()
    await run(3000)
    expect(await switching).toContain("isn't running")
    expect([task.taskStatus, sources()]).toEqual(['running', MICROPHONE])
  })
})

// A failed attempt gives false and may be repeated. Two calls at the same time then share one
// `finish_broadcast`, and once that has succeeded, a broadcast started later is left running.
it('ends a broadcast of an earlier life, once and never under a task', async () => {
  extension.startBroadcast()
  extension.refuse('sendControl', new Error('busy'))
  expect([await task.reconcileIosAppAudioColdLaunch(), controls().length]).toEqual([false, 1])
  expect(extension.callsOf('clearRealtimeSession')).toHaveLength(1)
  // Emptied in place, so the checks below count only what follows.
  extension.calls.length = 0

  const both = [task.reconcileIosAppAudioColdLaunch(), task.reconcileIosAppAudioColdLaunch()]
  await run(2000)
  expect(await Promise.all(both)).toEqual([true, true])
  expect(controls()).toEqual(['finish_broadcast'])
  extension.startBroadcast()
  expect(await task.reconcileIosAppAudioColdLaunch()).toBe(true)
  expect(extension.status.broadcasting).toBe(true)
})
