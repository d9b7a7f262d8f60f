/*
 * Drives the clone switch, status reports and resets through the task store, with a fixture in
 * place of the service, the HTTP answers and the notices. Each test starts with a signed-in user
 * who holds a clone and has speech enabled on panel 0. The tests then look at three things: the
 * messages the service received, the stored settings, and how often a notice was given. Several
 * hold back an HTTP answer to let a second start or a change of user come first.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTaskFixture, type TaskFixture } from '@/realtime/task/testing/taskFixture'
import { shown } from '@/realtime/task/testing/fakeToasts'
import { useUserConfigStore } from '@/core/deviceSettings'
import { loadLocale, t } from '@/locales'
import { taskNotifications } from '@/realtime/notices'
import { refreshProductTtsCatalog } from '@/realtime/speech'
import { ensureSpeechLoaded } from '../load'
import { fakeCatalog } from '../player/testing/fakeVoices'

/**
 * The status of a user with a usable clone; tests spread it and override single fields.
 */
const HELD = { provider: 'qwen_audio', hasClone: true }

let fixture: TaskFixture
const config = () => useUserConfigStore().config
const isSwitchedOn = (): boolean => config().panels[0].tts.voiceCloneEnabled
/**
 * Matches by the end of the name, so requests to enable and to disable are both counted.
 */
const cloneMessages = () =>
  fixture.service.last.received.filter(({ action }) => action.endsWith('VoiceClone'))

/** Notices show one at a time, so each is closed to see the next. */
function timesSaid(key: Parameters<typeof t>[0]): number {
  for (const notice of shown) notice.close()
  return fixture.said().filter((text) => text === t(key)).length
}

/**
 * The new user's info has to be in place before the sign-in, which is followed by enough time for
 * the work it sets off.
 */
async function changeUser(): Promise<void> {
  fixture.http['/user/info'] = () => ({ id: 8 })
  fixture.signInAs(8)
  await fixture.run(5000)
}

/**
 * Replaces the answer for later requests as well, so a refresh that a test does not trigger itself
 * gets the same status.
 */
async function reportStatus(status: object): Promise<void> {
  fixture.http['/voice-clone/status'] = () => status
  await fixture.store.refreshVoiceCloneStatus()
  await fixture.run(5000)
}

beforeEach(async () => {
  await loadLocale('en-US')
  await ensureSpeechLoaded()
  // Faked only after the locale and the speech code have been loaded on real timers.
  vi.useFakeTimers()
  // The queue outlives the store, and would take this test's notices for repeats.
  taskNotifications.sync('between tests', null, 'idle')
  fixture = await createTaskFixture()
  await fixture.run(10)
  fixture.http['/tts/catalog'] = () => fakeCatalog('product')
  await refreshProductTtsCatalog(true)
  // The clone has to be known before a test switches it on; the tests that need it missing change
  // that themselves.
  await reportStatus(HELD)
  fixture.store.getTtsSound(0).setTtsOptions({ enabled: true })
})
afterEach(async () => {
  await fixture.dispose()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('switching the clone on', () => {
  it('is kept for the next task, which then asks for it without a second notice', async () => {
    // No task is running yet, so there is nobody to ask. The wish is stored and sent with the next
    // start.
    expect(fixture.store.setVoiceCloneEnabled(0, true)).toBe('deferred')
    expect(fixture.store.getTtsSound(0).ttsOptions.voiceCloneEnabled).toBe(true)
    await fixture.start()
    expect(cloneMessages()).toEqual([{ action: 'enableVoiceClone', data: { provider: 'qwen_audio' } }])
    fixture.service.last.says('voiceCloneResult', { success: true, ...HELD })
    await fixture.run(5000)
    // The total is one notice over both moments, the switching on and the later confirmation, and
    // no request is left pending.
    expect([timesSaid('voiceClone.enabledToast'), fixture.store.isVoiceCloneEnablePending]).toEqual([
      1,
      false,
    ])

    // Switching off in a running task reports success at once, without waiting for an answer from
    // the service.
    expect(fixture.store.setVoiceCloneEnabled(0, false)).toBe('action_success')
    await fixture.run(10)
    expect(cloneMessages().at(-1)).toEqual({ action: 'disableVoiceClone' })
  })

  it('also works when the service could not say at the start that there is one', async () => {
    fixture.store.setVoiceCloneEnabled(0, true)
    // Makes the local status deny the clone while the wish to use it stays stored.
    config().global.voiceClone.hasClone = false
    await fixture.start()
    expect(cloneMessages()).toHaveLength(1)
  })

  it('asks once when the service tells late, after a second start, that there is one', async () => {
    fixture.store.setVoiceCloneEnabled(0, true)
    config().global.voiceClone.hasClone = false
    // Collects the open status requests, so that the test decides when and in which order they are
    // answered.
    const answers: (() => void)[] = []
    fixture.http['/voice-clone/status'] = () => new Promise((resolve) => answers.push(() => resolve(HELD)))
    await fixture.start()
    await fixture.store.pauseTransTask()
    await fixture.run()
    await fixture.resume()
    // The newest request is answered first, so the one from before the pause arrives last. Two
    // answers that both confirm the clone must still lead to a single enable request.
    for (const answer of answers.toReversed()) {
      answer()
      await fixture.run(10)
    }
    expect([answers.length, cloneMessages().length]).toEqual([2, 1])
  })

  // The last column says whether the switch stays on. Success alone is not enough: in the third
  // case the provider after the spread replaces the one in `HELD`, and the switch goes off.
  it.each([
    ['succeeds', 'voiceCloneResult', { success: true, ...HELD }, true],
    ['is refused', 'voiceCloneResult', { success: false, ...HELD }, false],
    ['names a retired provider', 'voiceCloneResult', { success: true, ...HELD, provider: 'qwen3' }, false],
    ['meets an error', 'error', {}, false],
  ] as const)('in a running task %s', async (_name, action, data, isOn) => {
    const { store } = fixture
    await fixture.start()
    store.setVoiceCloneEnabled(0, true)
    expect(store.pendingVoiceClonePanelIndex).toBe(0)
    // A reset is turned down while the service still owes an answer to the enable request.
    expect(await store.resetVoiceClone()).toBe('action_failed')
    fixture.service.last.says(action, data)
    await fixture.run(5000)
    // Even the general error only switches the clone off; the task itself keeps running.
    expect([isSwitchedOn(), store.isVoiceCloneActionAwaitingResponse, store.taskStatus]).toEqual([
      isOn,
      false,
      'running',
    ])
    expect(timesSaid('voiceClone.enabledToast')).toBe(isOn ? 1 : 0)
    expect(timesSaid('voiceClone.enableFailedToast')).toBe(isOn ? 0 : 1)
  })
})

describe('what the service says of the clone', () => {
  // A missing clone switches the setting off, whereas a disabled provider leaves the user's choice
  // as it is. The user is told in both cases.
  it.each([
    [{ hasClone: false }, false],
    [{ hasClone: false, unavailableReason: 'provider_disabled' }, true],
  ])('%j is told once', async (status, staysOn) => {
    fixture.store.setVoiceCloneEnabled(0, true)
    await fixture.run(5000)
    await reportStatus(status)
    // The same report again must not add a second notice.
    await reportStatus(status)
    expect([isSwitchedOn(), timesSaid('voiceClone.playbackFailedFallbackToast')]).toEqual([staysOn, 1])
  })

  it('asks each user once for a new recording', async () => {
    // It still says that there is a clone, but one that needs a new recording is stored as not
    // held.
    const outdated = { ...HELD, requiresReEnrollment: true }
    await reportStatus(outdated)
    await reportStatus(outdated)
    expect([config().global.voiceClone.hasClone, timesSaid('voiceClone.reEnrollmentRequiredToast')]).toEqual([
      false,
      1,
    ])
    await changeUser()
    // One stored key for each user: the second user gets a reminder of their own, although the
    // first was already told.
    expect(Object.keys(localStorage).filter((key) => key.startsWith('voice_clone_re_'))).toHaveLength(2)
  })
})

describe('a reset', () => {
  // The columns are whether the request succeeds, whether the user changes meanwhile, the result,
  // and whether clone and switch are kept. After a change of user even a success is reported as
  // failed, because the settings now belong to somebody else.
  it.each([
    ['succeeds', true, false, 'action_success', false],
    ['fails', false, false, 'action_failed', true],
    ['succeeds for the user before', true, true, 'action_failed', true],
    ['fails for the user before', false, true, 'action_failed', true],
  ])('that %s', async (_name, succeeds, changesUser, result, isKept) => {
    const { store } = fixture
    store.setVoiceCloneEnabled(0, true)
    // Does nothing until the reset request is made, which replaces it with the function that
    // answers that request.
    let settle = (): void => {}
    fixture.http['/voice-clone/reset'] = () =>
      new Promise((resolve, reject) => (settle = () => (succeeds ? resolve(null) : reject(new Error('no')))))
    const resetting = store.resetVoiceClone()
    // The request is still open here, so its answer arrives under the new user.
    if (changesUser) await changeUser()
    await fixture.run(10)
    settle()
    expect(await resetting).toBe(result)
    expect([config().global.voiceClone.hasClone, isSwitchedOn()]).toEqual([isKept, isKept])
    // Must be cleared whatever the outcome, or the store would go on waiting for an answer.
    expect(store.isVoiceCloneActionAwaitingResponse).toBe(false)

    const player = store.getTtsSound(0)
    // A sentence queued after the reset must still reach synthesis, which shows that the player
    // was not left held up.
    player.addSentenceToQueue('Speech goes on afterwards.', player.ttsOptions.langPair, 'key')
    await fixture.run(10)
    expect(fixture.callsTo('/tts/synthesize')).toHaveLength(1)
  })
})
