/** The trial borrows the client's audio capture, and gives it back as it found it. */
import { computed, ref, shallowRef } from 'vue'
import { fieldsOf } from '@shared/util/record'
import { desktopApi, isDesktopBrowser } from '@/core/platform'
import { type FirstFrameWatch, hasLabelledAudioInputs, openNativeTrace, useAudioStreamStore } from '@/audio'
import { OnboardingTrialError } from '../service/errors'
import type { TrialSources } from './types'

/**
 * Stands for no particular device: `switchMicrophone` doesn't guard it, and falls back to it.
 */
const DEFAULT_DEVICE = 'default'

const isRefusal = (error: unknown): boolean =>
  error instanceof Error && ['NotAllowedError', 'SecurityError'].includes(error.name)

/** The capture has a text of its own for where a refused microphone is allowed, and for a computer without one. */
function explainMicrophone(error: unknown): never {
  // Other errors are reduced to one of two codes: a `NotAllowedError` without a `userMessageKey`
  // becomes `microphone_denied`. As this always throws, `open` ends here too.
  const { userMessageKey } = fieldsOf(error)
  if (userMessageKey && (isRefusal(error) || userMessageKey === 'uiText.audioNoMicrophone')) throw error
  throw new OnboardingTrialError(isRefusal(error) ? 'microphone_denied' : 'microphone_unavailable')
}

/**
 * Exists from `open` to `stop`. Its signal ends whatever was started under it.
 */
interface Loan {
  controller: AbortController
  giveBack(): void
  trace(event: object): void
}

/**
 * The calls go `open`, `record`, `stop`, and `stop` may come at any point between them.
 */
export function createTrialCapture(allowSystemAudio: boolean) {
  const audio = useAudioStreamStore()
  const sources = ref<Required<TrialSources>>({ microphone: true, system: false, deviceId: '' })
  const loan = shallowRef<Loan | null>(null)
  let isConfigured = false
  let pickedDevice = ''

  function setSources({ microphone, system, deviceId = '' }: TrialSources): void {
    sources.value = allowSystemAudio
      ? { microphone, system, deviceId }
      : { microphone: true, system: false, deviceId }
  }

  /** Until the flow says otherwise, the sources are those of the audio settings. */
  function wantedSources(): TrialSources {
    if (isConfigured) return sources.value
    const { microphoneEnabled, systemEnabled } = audio.getAudioState
    // At least one source is on: with both off in the settings the microphone is taken, with only
    // system audio on it stays off.
    return {
      microphone: microphoneEnabled || !systemEnabled,
      system: systemEnabled,
      deviceId: pickedDevice || (audio.currentMicrophoneId ?? ''),
    }
  }

  function selectMicrophoneDevice(deviceId: string): void {
    // Kept apart from `sources`, because until `configure` is called each `open` works the sources
    // out from the settings again and would lose the choice.
    pickedDevice = deviceId
    setSources({ ...wantedSources(), deviceId })
  }

  /** A browser's chosen microphone gives way to the default one only when it has really gone. */
  async function switchMicrophone(signal: AbortSignal): Promise<void> {
    const { microphone, deviceId } = sources.value
    const device = deviceId || audio.currentMicrophoneId || undefined
    // Guarded means that a particular microphone was asked for in a desktop browser, so its
    // failure is looked into before another one is used.
    const isGuarded = microphone && device !== undefined && device !== DEFAULT_DEVICE && isDesktopBrowser()
    const options = { skipSaveConfig: true, signal }
    try {
      await audio.toggleMicrophone(microphone, device, options, !isGuarded)
    } catch (error) {
      // A refusal would meet the default microphone as well, and after an abort nothing more may
      // be switched on.
      if (isRefusal(error) || !isGuarded || signal.aborted) throw error
      const devices = await navigator.mediaDevices.enumerateDevices()
      if (signal.aborted || !hasLabelledAudioInputs(devices, device)) throw error
      await audio.toggleMicrophone(true, undefined, options)
      // Remembers the default, so that the next `open` doesn't try the missing device first.
      if (!signal.aborted) selectMicrophoneDevice(DEFAULT_DEVICE)
    }
  }

  async function open(): Promise<void> {
    // Thrown before there is a loan, so a following `stop` does nothing and leaves the other
    // recording alone.
    if (audio.getIsRecording) throw new OnboardingTrialError('trial_busy')
    const controller = new AbortController()
    const { signal } = controller
    const listener = audio.getAudioDataListener()
    const mode = audio.getRealtimePcmCaptureMode()
    // Set before the first wait, so that a `stop` during the opening can already abort it and give
    // back the listener and mode read above.
    loan.value = {
      controller,
      giveBack() {
        audio.setAudioDataListener(listener)
        audio.setRealtimePcmCaptureMode(mode)
      },
      trace: openNativeTrace(signal),
    }
    // After a meeting the frames would still go to its worker.
    audio.setRealtimePcmCaptureMode('legacy')
    // Settles the sources for this run, with system audio dropped where it isn't allowed.
    setSources(wantedSources())
    const { microphone, system } = sources.value
    if (audio.getAudioState.systemEnabled !== system) {
      await audio.toggleSystem(system, { restoreMicrophone: false, signal })
    }
    if (!signal.aborted) await switchMicrophone(signal).catch(explainMicrophone)
    // Happens only after `configure` has turned both off, since the settings alone always yield
    // one.
    if (!microphone && !system) throw new OnboardingTrialError('trial_no_audio_source')
  }

  /** Hands every chunk of 16 kHz samples to `hear` until the capture is stopped. */
  async function record(hear: (samples: Int16Array) => void, isStarting: () => boolean): Promise<void> {
    // A `stop` may have come before the service was ready.
    if (!loan.value) return
    const { controller, trace } = loan.value
    const { signal } = controller
    let watchdog: FirstFrameWatch | undefined
    audio.setAudioDataListener((samples) => {
      if (samples.length === 0 || signal.aborted) return
      // The first chunk that isn't empty proves that sound arrives, so the watchdog has done its
      // work.
      watchdog?.stop()
      watchdog = undefined
      hear(samples)
    })
    // Must be in place before `startRecording`, or the first chunk could come before there is a
    // watchdog to stop.
    if (!sources.value.microphone && desktopApi()?.platform === 'darwin') {
      watchdog = audio.watchOnboardingFirstFrame(signal, isStarting, trace)
    }
    await audio.startRecording(signal)
    // Skipped when samples have already come, as the listener has then cleared `watchdog`.
    watchdog?.connected()
  }

  function stop(): void {
    const ended = loan.value
    if (!ended) return
    // Cleared first, so a second `stop` does nothing and `volume` falls to 0. The abort then makes
    // the listener drop late chunks, and the old listener returns only after the recording was
    // told to stop.
    loan.value = null
    ended.controller.abort()
    audio.stopRecording()
    ended.giveBack()
    audio.cleanup()
  }

  return {
    sources,
    volume: computed(() => (loan.value ? audio.getCurrentVolume : 0)),
    // From here on the audio settings no longer count. The new sources are applied to the audio at
    // the next `open`.
    configure(next: TrialSources): void {
      isConfigured = true
      setSources(next)
    },
    selectMicrophoneDevice,
    open,
    record,
    stop,
  }
}
