/*
 * Opens the audio sources at start-up from the saved choices. A run installs the listeners once,
 * lists inputs and outputs, reads the preferences and opens system audio, the microphone or
 * nothing. Concurrent callers share one run, and whenInitialized waits for it without taking part
 * in its failure. Two things can change the plan while a run waits: a microphone choice by the
 * user replaces the saved one, and the end of the lifetime signal prevents the opening. The
 * outcome is left in the shared capture state.
 */
import { useUserConfigStore } from '@/core/deviceSettings'
import { isAndroidApp, isDesktop, isDesktopBrowser, isIosApp } from '@/core/platform'
import type { IdleMicrophone } from '../changes/idleMicrophone'
import { prepareAndroidBluetoothAudio } from '../devices/audioDeviceListener'
import type { DeviceLists } from '../devices/deviceLists'
import type { MicrophoneChoice } from '../devices/microphoneChoice'
import type { EvidenceRecorder } from '../evidence/recorder'
import { keyedError } from '../failures'
import { phoneAudioPort } from '../phone/port'
import { applyIosInternalAudio } from '../sources/phoneSource'
import type { MicrophoneWishes } from '../sources/microphoneWishes'
import type { SourceRelease } from '../sources/release'
import type { SwitchAudioSource } from '../sources/switchAudioSource'
import type { SourceToggles } from '../sources/toggles'
import { isIosInternalAudio, isNativeCaptureActive, type CaptureState } from '../state'
import type { AudioDeviceOption } from '../types'

const LOCK_AFTER_MS = 500

type InitializeStage =
  | 'initialize'
  | 'enumerate_inputs'
  | 'enumerate_outputs'
  | 'no_input_devices'
  | 'initialize_selection'

interface Preferences {
  system: boolean
  microphone: boolean
  microphoneId: string | null
  speakerId: string | null
}

export interface InitializeNeeds {
  evidence: Pick<EvidenceRecorder, 'note' | 'nextOperation'>
  idle: Pick<IdleMicrophone, 'isBlocked' | 'rememberForPhoneMode'>
  lists: Pick<DeviceLists, 'getMicrophoneSources' | 'getSpeakerSources' | 'isSpeakerGone'>
  microphoneChoice: Pick<MicrophoneChoice, 'find'>
  microphoneWishes: MicrophoneWishes
  release: Pick<SourceRelease, 'releaseAllAudioSources'>
  switchAudioSource: SwitchAudioSource
  toggleMicrophone: SourceToggles['toggleMicrophone']
  /** Page and device listeners; they are installed once and outlive every clean-up. */
  installListeners(): Promise<void>
  whenSystemAudioIsKnown(): Promise<void>
  lifetime(): AbortSignal
}

/** Opens the sources that the user prefers, with the devices that they chose last. */
export function createInitialization(state: CaptureState, needs: InitializeNeeds) {
  const { evidence, idle, lists, microphoneWishes, release } = needs
  let running: Promise<AudioDeviceOption | undefined> | null = null
  // Set before the installation is awaited and never reset, so later runs, also those after a
  // clean-up, skip it.
  let hasListeners = false

  const isOpen = (): boolean => state.activeStream !== null || isNativeCaptureActive(state)

  async function readPreferences(): Promise<Preferences> {
    // These values stand if reading the saved choices throws; whatever was read before the error
    // is kept.
    const preferences: Preferences = {
      system: isDesktop(),
      microphone: true,
      microphoneId: null,
      speakerId: null,
    }
    try {
      const config = useUserConfigStore()
      if (isDesktop()) preferences.system = config.getPreferredDesktopSystemEnabled()
      // Elsewhere the saved switch is not consulted and the microphone counts as wanted.
      if (isDesktop() || isDesktopBrowser()) preferences.microphone = config.getPreferredMicrophoneEnabled()
      preferences.microphoneId = needs.microphoneChoice.find(state.microphoneSources)
      preferences.speakerId = config.getCachedSpeakerDeviceId()
      // A speaker that is gone is also removed from the saved settings, so the next start doesn't
      // ask for it again.
      if (lists.isSpeakerGone(preferences.speakerId)) {
        preferences.speakerId = null
        config.saveSpeakerDeviceId(null)
      }
    } catch (error) {
      console.error('[AudioStream] saved audio choices could not be read:', error)
    }
    // Availability may be settled later than the settings are read. Without this wait a saved wish
    // for system audio could be dropped too early.
    await needs.whenSystemAudioIsKnown()
    preferences.system &&= state.systemAudioAvailable
    return preferences
  }

  const openMicrophone = (deviceId: string | null): Promise<void> =>
    needs.toggleMicrophone(true, deviceId, { skipSaveConfig: true }, true, 'initialize')

  // When the computer's sound fails, everything is released and the microphone alone is tried, if
  // it was wanted and the user hasn't chosen otherwise meanwhile. The first error is thrown even
  // if the microphone then opens, so the run still counts as failed.
  async function openSystemAudio(microphone: boolean, microphoneId: string | null): Promise<void> {
    const useMicrophone = microphone && !idle.isBlocked
    const deviceId = useMicrophone ? microphoneId : null
    // Registered before the switch begins, so that its isCurrent can tell after a failure whether
    // a newer wish has come in.
    const wish = microphoneWishes.wish(useMicrophone, deviceId)
    state.systemEnabled = true
    try {
      await needs.switchAudioSource({
        useMicrophone,
        useSystem: true,
        deviceId,
        evidenceOrigin: 'initialize',
      })
    } catch (error) {
      release.releaseAllAudioSources()
      // Must be read before the wish is replaced on the next line, which withdraws it.
      const isWanted = useMicrophone && wish.isCurrent()
      wish.replace(false, null)
      state.systemEnabled = false
      state.deviceState = 'ERROR'
      // Whoever refuses the computer's sound can still speak. The first failure is the one to tell.
      if (isWanted) await openMicrophone(deviceId).catch(() => undefined)
      throw error
    }
  }

  async function openPreferred({ system, microphone, microphoneId, speakerId }: Preferences): Promise<void> {
    state.currentSpeakerId = speakerId
    // Remembered even while the microphone is blocked, so this comes before the cases that look at
    // isBlocked.
    if (microphone) idle.rememberForPhoneMode(microphoneId)
    if (system) return await openSystemAudio(microphone, microphoneId)
    if (microphone && !idle.isBlocked) return await openMicrophone(microphoneId)
    // Reached when nothing is to be opened: the microphone is switched off or blocked, and no
    // system audio is wanted. That is no failure, so an obstacle left by an earlier run is
    // cleared.
    microphoneWishes.wish(false, null)
    state.deviceState = 'NO_DEVICE'
    state.microphoneObstacle = null
    evidence.note('preference_off', { word: 'initialize' })
  }

  async function run(): Promise<AudioDeviceOption | undefined> {
    const operation = evidence.nextOperation()
    const lifetime = needs.lifetime()
    // Taken before the first wait, so that a choice the user makes at any later point of this run
    // is noticed.
    const isUndecided = microphoneWishes.hold()
    // Moves along with the steps below; the failure note uses it to say where the run broke off.
    let stage: InitializeStage = 'initialize'
    evidence.note('initialize', { operation, word: 'initialize' })
    try {
      // Both conditions are needed: after a stream has closed, an initialized state alone must not
      // keep the sources from being opened again.
      if (state.initialized && isOpen()) return undefined
      if (isAndroidApp() && !phoneAudioPort.getMobileAudioSession()) await prepareAndroidBluetoothAudio()
      if (!hasListeners) {
        hasListeners = true
        await needs.installListeners()
      }
      // Internal audio of iOS needs no device of the page, so the run ends before anything is
      // listed.
      if (isIosInternalAudio(state)) {
        applyIosInternalAudio(state)
        state.initialized = true
        return undefined
      }
      stage = 'enumerate_inputs'
      const [first] = await lists.getMicrophoneSources()
      stage = 'enumerate_outputs'
      await lists.getSpeakerSources()
      // A desktop goes on without any input, because system audio can be opened alone; the run
      // then returns undefined as its first device.
      if (!first && !isDesktop()) {
        stage = 'no_input_devices'
        state.microphoneObstacle = keyedError('uiText.audioNoMicrophone', 'no microphone found')
        throw state.microphoneObstacle
      }
      // Sources that are open already are left alone; such a run only refreshes the lists and
      // returns the first input.
      if (!isOpen()) {
        stage = 'initialize_selection'
        const preferences = await readPreferences()
        // The user was faster, and has decided already.
        if (!isUndecided()) {
          // Only the microphone follows the user's newer choice; system audio and speaker stay as
          // they were read.
          preferences.microphone = state.microphoneEnabled
          preferences.microphoneId = state.currentMicrophoneId
        }
        // After a clean-up nothing would close what opens now.
        if (!lifetime.aborted) await openPreferred(preferences)
      }
      // True also when the preferences opened nothing. A clean-up during the run leaves it false,
      // so the next call starts over.
      state.initialized = !lifetime.aborted
      return first
    } catch (error) {
      state.initialized = false
      evidence.note('initialize_failed', { operation, word: stage, error })
      throw error
    }
  }

  /** Settles when no opening of the preferred sources is under way. Its failure is the opener's to tell. */
  async function whenInitialized(): Promise<void> {
    await running?.catch(() => undefined)
  }

  async function initialize(): Promise<AudioDeviceOption | undefined> {
    // No wait lies between this check and the assignment below, so two runs can't begin side by
    // side. Later callers get the same result or the same error.
    if (running) return await running
    const isPhone = isAndroidApp() || isIosApp()
    // Set before the run starts, so that it covers the whole opening.
    if (isPhone) state.deviceChangeLock = true
    running = run()
    try {
      return await running
    } finally {
      // Emptied after failures too, which lets a later call try again, for instance once a
      // microphone has been plugged in.
      running = null
      // The lock outlasts the run by 500 ms, whether it succeeded or failed; the caller doesn't
      // wait for that.
      if (isPhone) setTimeout(() => (state.deviceChangeLock = false), LOCK_AFTER_MS)
    }
  }

  return { initialize, whenInitialized }
}
