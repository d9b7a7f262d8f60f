/*
 * Puts the controls for the cloned voice through the same tests for a panel, a multilingual task
 * and a presenter. The real clone targets run on top of a fake task store, in which reactive flags
 * stand for speech that is switched on. Tests open the recording or the reset question through the
 * controls, wait for watchers to run, and then check the flags and the toasts.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, nextTick, reactive, shallowRef } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { loadLocale } from '@/locales'
import { showPlainToast } from '../controls/plainToast'
import { hostCloneTarget, multiTargetCloneTarget, panelCloneTarget } from './cloneTargets'
import { type CloneControls, createCloneControls } from './useCloneControls'
import { usePanelPlayer } from './usePanelPlayer'

/** One switch stands for the speech of every mode. */
const state = reactive({ enabled: false })
/**
 * Kept apart from the shared switch, so that a test can let the second panel speak while the first
 * is silent.
 */
const otherPanel = reactive({ enabled: false })
/**
 * Stands in for the clone setters of all three modes, so one return value sets the outcome
 * whichever target is tested.
 */
const setClone = vi.fn<() => string>()
const task = {
  getTaskStatus: 'running',
  channelInfoList: [],
  normalizedSpeechShareMainTargetLang: 'de',
  // These are getters so that each read reflects the switch at that moment, as the targets check
  // it again when they restore speech.
  get speechShareServerTtsEnabled() {
    return state.enabled
  },
  get localMultiTargetBroadcastActive() {
    return state.enabled
  },
  get normalizedLocalMultiTargetBroadcastTargetLang() {
    return state.enabled ? 'ja' : ''
  },
  getTtsSound(index: 0 | 1) {
    const speech = index === 0 ? state : otherPanel
    return {
      getTtsState: { value: speech },
      toggleTtsEnabled: () => (speech.enabled = !speech.enabled),
    }
  },
  handlePanelTtsEnabledChange() {},
  setSpeechShareServerTtsEnabled: (isOn: boolean) => (state.enabled = isOn),
  // Any language switches the broadcast on and null switches it off, matching how the multilingual
  // target silences and restores.
  setLocalMultiTargetBroadcastTargetLang: (language: string | null) => (state.enabled = language !== null),
  setVoiceCloneEnabled: setClone,
  setLocalMultiTargetVoiceCloneEnabled: setClone,
  setSpeechShareVoiceCloneEnabled: setClone,
  // The status can't be fetched in any of these tests, so whatever they prove holds without it.
  refreshVoiceCloneStatus: () => Promise.reject(new Error('offline')),
  resetVoiceClone: async () => 'action_failed',
}
vi.mock('../controls/plainToast')
// The factory is hoisted above the imports, but task is read only when the store is used, after it
// has been defined.
vi.mock('@/realtime/task', () => ({ useTransRecordStore: () => task }))

/**
 * A function rather than a ready target, because the stores it uses need the Pinia instance that
 * each test activates first.
 */
const createPanelTarget = () =>
  panelCloneTarget(
    usePanelPlayer(() => 0),
    usePanelPlayer(() => 1),
  )

// The last column tells whether a new clone also starts speech. For a presenter it doesn't, as
// that target's startSpeaking does nothing.
describe.each([
  ['a panel', createPanelTarget, true],
  ['a multilingual task', multiTargetCloneTarget, true],
  ['a presenter', hostCloneTarget, false],
])('the cloned voice of %s', (_name, createTarget, startsSpeaking) => {
  let scope: EffectScope
  let controls: CloneControls

  beforeEach(async () => {
    setActivePinia(createPinia())
    await loadLocale('en-US')
    // Clears both the recorded calls and the return value of setClone, which the exact call counts
    // below rely on.
    vi.resetAllMocks()
    state.enabled = false
    // The scope owns the watchers of the controls, and stopping it plays the part of a component
    // being unmounted.
    scope = effectScope()
    controls = scope.run(() =>
      createCloneControls({ target: shallowRef(createTarget()), onUnsupported() {} }),
    )!
  })
  afterEach(() => scope.stop())

  // Watchers run after the change, so the flags can be checked only on the next tick.
  async function setRecording(isOpen: boolean): Promise<void> {
    controls.isRecordingOpen.value = isOpen
    await nextTick()
  }

  it('is reported as failed, and changes nothing, when the service could not be told', async () => {
    const saved = JSON.stringify(useUserConfigStore().config)
    setClone.mockReturnValue('action_failed')
    await controls.useNewClone()
    expect(showPlainToast).toHaveBeenCalledExactlyOnceWith('Voice cloning failed to start.')
    expect([state.enabled, JSON.stringify(useUserConfigStore().config)]).toEqual([false, saved])

    // A deferred action is no failure: speech starts just as it would after an immediate success.
    setClone.mockReturnValue('deferred')
    await controls.useNewClone()
    expect(state.enabled).toBe(startsSpeaking)
  })

  it('is recorded in silence, and speech comes back only if it was on', async () => {
    // A first round with speech off shows that closing the recording doesn't switch on what was
    // silent before.
    await setRecording(true)
    await setRecording(false)
    expect(state.enabled).toBe(false)

    state.enabled = true
    // Speech has to return both when the recording is closed and when the controls go away while
    // it is still open.
    for (const leave of [() => setRecording(false), () => scope.stop()]) {
      await setRecording(true)
      expect(state.enabled).toBe(false)
      await leave()
      expect(state.enabled).toBe(true)
    }
  })

  it('keeps the question open when the reset fails', async () => {
    controls.isResetOpen.value = true
    await controls.confirmReset()
    // The fake reset answers 'action_failed'. The question stays open for another try, and the
    // busy flag must be cleared or that try would be blocked.
    expect([controls.isResetOpen.value, controls.isResetting.value]).toEqual([true, false])
    expect(showPlainToast).toHaveBeenCalledOnce()
  })
})

it('is recorded without the voice of the other panel', async () => {
  setActivePinia(createPinia())
  const scope = effectScope()
  const { isRecordingOpen } = scope.run(() =>
    createCloneControls({ target: shallowRef(createPanelTarget()), onUnsupported() {} }),
  )!
  // Both flags are set because they outlive a single test. Only the second panel speaks, so a
  // silence that covered just the first would leave it audible.
  Object.assign(state, { enabled: false })
  Object.assign(otherPanel, { enabled: true })
  isRecordingOpen.value = true
  await nextTick()
  expect([state.enabled, otherPanel.enabled]).toEqual([false, false])
  isRecordingOpen.value = false
  await nextTick()
  // The first panel stays off, as only what was speaking comes back.
  expect([state.enabled, otherPanel.enabled]).toEqual([false, true])
  scope.stop()
})
