/*
 * Lets a helper of the macOS shell stand in for the page's microphone: it judges whether a request
 * may use it, starts and stops it, and turns its chunks into levels and delivered samples. A start
 * subscribes first and launches the helper second; each chunk is then decoded, shown as volume and
 * handed on while the pipeline delivers. When the helper ends unexpectedly in use, the page side
 * is cleared and the callback given to onLost opens a replacement. The reason for falling back
 * lives in the capture state and outlasts a stop, until a successful start or a request without a
 * microphone clears it.
 */
import type {
  MacVoiceMicStartResult,
  NativeCaptureStoppedEvent,
  NativePcmChunk,
} from '@shared/desktop/nativeSound'
import type { Unsubscribe } from '@shared/desktopApi'
import { useUserConfigStore } from '@/core/deviceSettings'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { isDesktopMac } from '@/core/platform'
import type { BuildAudioDiagnosticSnapshot } from '../devices/diagnosticSnapshot'
import type { CapturePipeline } from '../graph/pipeline'
import type { VolumeHistory } from '../levels/volumeHistory'
import { describeCaptureError } from '../pcm/captureError'
import {
  isMacNativeVoiceMicAvailable,
  startNativeMacVoiceMic as startHelper,
  stopNativeMacVoiceMic as stopHelper,
  subscribeNativeMacVoiceMicPcm,
  subscribeNativeMacVoiceMicStopped,
} from '../pcm/desktopCapture'
import { isDesktopHarnessAudioConfigured } from '../pcm/harnessAudio'
import { queryMacMicrophoneAccess } from '../permission/macAccess'
import type { CaptureState } from '../state'
import type { MacVoiceMicFallbackReason } from '../types'
import { createChunkLog, decodeNativeChunk } from './nativeChunks'
import { traceOnboardingNativeChunk } from './onboardingTrace'

const FIRST_PCM_MS = 1500

export type FirstPcmTrigger = 'native_start' | 'recording_start' | 'recording_resume'

export interface MacVoiceMicRequest {
  useMicrophone: boolean
  useSystem: boolean
  deviceId?: string | null
  /**
   * Only an explicit false forbids the helper; leaving it out permits it.
   */
  allowNativeMacVoiceMic?: boolean
}

/** The voice-processing microphone of macOS, as a helper of the shell delivers it. */
export interface MacVoiceMic {
  /** Decides, and remembers why not. */
  shouldUseNativeMacVoiceMic(request: MacVoiceMicRequest): Promise<boolean>
  /** True when the helper is the microphone now. Never fails: the page has a microphone too. */
  startNativeMacVoiceMic(): Promise<boolean>
  /**
   * Passing false clears the page side only and sends the helper no stop, for when it has already
   * ended or is stopped separately.
   */
  stopNativeMacVoiceMic(stopHelper?: boolean): void
  armMacVoiceMicFirstPcmTimer(trigger: FirstPcmTrigger): void
  /** Who opens the page's own microphone when the helper has died. */
  onLost(replace: () => Promise<void>): void
}

export interface MacVoiceMicNeeds {
  pipeline: Pick<CapturePipeline, 'isDelivering' | 'buildNativeFrameMeta' | 'deliverNative'>
  history: Pick<VolumeHistory, 'recordVolumeSample'>
  buildAudioDiagnosticSnapshot: BuildAudioDiagnosticSnapshot
}

export function createMacVoiceMic(state: CaptureState, needs: MacVoiceMicNeeds): MacVoiceMic {
  const { pipeline, history, buildAudioDiagnosticSnapshot } = needs
  const log = createChunkLog('macOS voice microphone')
  // Also the sign of a live start: an empty list after the wait for the helper means that it was
  // stopped meanwhile.
  let subscriptions: Unsubscribe[] = []
  // The helper's answer to the start, kept for the first-chunk report; null until the start has
  // succeeded.
  let started: MacVoiceMicStartResult | null = null
  let replaceMicrophone = async (): Promise<void> => {}
  let firstPcmTimer: ReturnType<typeof setTimeout> | undefined

  // A message is kept only together with a reason, and an empty one is stored as null.
  function setFallback(reason: MacVoiceMicFallbackReason | null, message?: string): void {
    state.nativeMacVoiceMicFallbackReason = reason
    state.nativeMacVoiceMicFallbackMessage = (reason && message) || null
  }

  /** Why the page's own microphone serves this request; null when the native one may. */
  async function findReasonAgainst({
    useSystem,
    deviceId,
  }: MacVoiceMicRequest): Promise<{ reason: MacVoiceMicFallbackReason; message?: string } | null> {
    // The first match is the reason that is remembered: computer sound together with a chosen
    // device gives system_audio_enabled. Microphone access comes last, so macOS is asked only when
    // nothing else speaks against the helper.
    if (useSystem) return { reason: 'system_audio_enabled' }
    if (await isDesktopHarnessAudioConfigured()) return { reason: 'harness_audio_file' }
    if (deviceId && deviceId !== 'default') return { reason: 'explicit_device_selected' }
    if (!isMacNativeVoiceMicAvailable()) return { reason: 'unsupported' }
    if (!useUserConfigStore().getNativeMacVoiceMicEnabled()) return { reason: 'user_disabled' }
    if (!(await isDesktopMac())) return { reason: 'unsupported' }
    const { granted, access, errorMessage } = await queryMacMicrophoneAccess()
    if (granted) return null
    return { reason: 'start_failed', message: errorMessage ?? `microphone access ${access}` }
  }

  async function shouldUseNativeMacVoiceMic(request: MacVoiceMicRequest): Promise<boolean> {
    if (!request.useMicrophone) {
      setFallback(null)
      return false
    }
    if (request.allowNativeMacVoiceMic === false) {
      // After a failure the reason that is there tells more than this one.
      if (!state.nativeMacVoiceMicFallbackReason) setFallback('recovery_fallback')
      return false
    }
    const against = await findReasonAgainst(request)
    // An earlier reason stays in the state here; it is cleared only once the start has succeeded.
    if (!against) return true
    setFallback(against.reason, against.message)
    if (against.message) console.warn('[AudioStream] no macOS voice microphone:', against.message)
    return false
  }

  async function startNativeMacVoiceMic(): Promise<boolean> {
    try {
      // Clears the previous start without sending a stop, because the next line sends one and
      // waits for it. An unawaited stop could otherwise reach the helper after the new start.
      stopNativeMacVoiceMic(false)
      await stopHelper()
      // Subscribed before the launch, so that early chunks and an early end are not missed.
      subscriptions = [
        subscribeNativeMacVoiceMicPcm(handleMacVoiceMicPcm),
        subscribeNativeMacVoiceMicStopped((event) => {
          handleMacVoiceMicStopped(event).catch((error: unknown) =>
            console.error('[AudioStream] the page microphone did not take over:', error),
          )
        }),
      ]
      started = await startHelper()
      // An end during the wait has emptied the list through handleMacVoiceMicStopped. The active
      // flag was still false then, so that handler opened no replacement; the false returned from
      // here tells the caller instead.
      if (subscriptions.length === 0) throw new Error('Helper ended while it started')
      armMacVoiceMicFirstPcmTimer('native_start')
      state.nativeMacVoiceMicActive = true
      setFallback(null)
      state.currentActualDeviceName = 'macOS Voice Processing Microphone'
      return true
    } catch (error) {
      setFallback('start_failed', describeCaptureError(error))
      console.warn('[AudioStream] macOS voice microphone did not start:', error)
      // Removes the subscriptions and also tells the helper to stop, since it may be running
      // although the start counts as failed.
      stopNativeMacVoiceMic()
      return false
    }
  }

  function stopNativeMacVoiceMic(stopHelperToo = true): void {
    clearTimeout(firstPcmTimer)
    for (const unsubscribe of subscriptions) unsubscribe()
    subscriptions = []
    // Read before the flag is cleared: the levels drop to zero only if the helper was the
    // microphone, and a stop without an active one leaves them alone.
    const wasActive = state.nativeMacVoiceMicActive
    state.nativeMacVoiceMicActive = false
    started = null
    log.reset()
    if (wasActive) {
      state.volume = 0
      state.microphoneVolume = 0
    }
    if (!stopHelperToo || !isMacNativeVoiceMicAvailable()) return
    // Not awaited, so the caller goes on at once and a failure ends as a warning.
    stopHelper().catch((error: unknown) =>
      console.warn('[AudioStream] macOS voice microphone did not stop:', error),
    )
  }

  function handleMacVoiceMicPcm(chunk: NativePcmChunk): void {
    const capture = String(chunk.capture ?? '')
    traceOnboardingNativeChunk(capture, chunk.sequence, chunk.frames, chunk.sampleRate)
    const { samples, level } = decodeNativeChunk(chunk)
    // One level serves both meters, because requests that include computer sound are turned away
    // in findReasonAgainst.
    state.volume = level
    state.microphoneVolume = level
    history.recordVolumeSample('combined', level)
    history.recordVolumeSample('microphone', level)
    // The first chunk disarms the timer, and log.first makes hasSeenAny true, so later arming does
    // nothing until a stop resets the log.
    clearTimeout(firstPcmTimer)
    log.first({ sampleRate: chunk.sampleRate, channels: chunk.channels, frames: chunk.frames, level })
    // Levels and history are updated by now, so the meter moves before a recording; the samples
    // themselves are dropped.
    if (!pipeline.isDelivering()) return log.beforeRecording()
    pipeline.deliverNative(samples, {
      ...pipeline.buildNativeFrameMeta('native_mac_mic'),
      nativeCapture: capture,
      nativeSequence: chunk.sequence,
    })
  }

  /** Silence at the start is reported, not repaired: native capture usually comes late, not never. */
  function armMacVoiceMicFirstPcmTimer(trigger: FirstPcmTrigger): void {
    // At most one timer runs, and arming again moves the deadline: a start at 0 ms and a recording
    // at 1000 ms give one check at 2500 ms, under the later trigger.
    clearTimeout(firstPcmTimer)
    if (log.hasSeenAny) return
    firstPcmTimer = setTimeout(() => {
      // Checked when the timer fires, not when it is armed, so a recording that began in between
      // is reported too.
      if (state.recordingState !== 'RECORDING') {
        console.debug('[AudioStream] no voice microphone chunk yet, nobody records')
        return
      }
      console.warn('[AudioStream] no voice microphone chunk yet, capture goes on')
      reportAudioDiagnostic('mac_voice_mic_first_pcm_timeout', {
        phase: 'start_native_mac_voice_mic',
        trigger,
        start_sample_rate: started?.sampleRate ?? null,
        start_channels: started?.channels ?? null,
        start_voice_processing_enabled: started?.voiceProcessingEnabled ?? null,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
      })
    }, FIRST_PCM_MS)
  }

  async function handleMacVoiceMicStopped(event: NativeCaptureStoppedEvent): Promise<void> {
    // Has to be worked out before the stop below, which clears the active flag and would make this
    // false every time.
    const isUnexpected =
      state.nativeMacVoiceMicActive &&
      event.reason !== 'stopped' &&
      state.microphoneEnabled &&
      !state.systemEnabled
    // The helper has reported its own end, so no stop is sent to it.
    stopNativeMacVoiceMic(false)
    if (!isUnexpected) return
    // Set before the replacement opens: a request that forbids the native microphone keeps a
    // reason already there, so "stopped" is not overwritten by recovery_fallback.
    setFallback('stopped', event.message)
    console.warn('[AudioStream] macOS voice microphone ended:', event)
    await replaceMicrophone()
  }

  return {
    shouldUseNativeMacVoiceMic,
    startNativeMacVoiceMic,
    stopNativeMacVoiceMic,
    armMacVoiceMicFirstPcmTimer,
    // A later registration replaces the earlier one; before the first, a lost helper is recorded
    // but nothing is opened.
    onLost(replace) {
      replaceMicrophone = replace
    },
  }
}
