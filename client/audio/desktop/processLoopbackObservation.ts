/** Tells monitoring when the Windows helper runs and yet delivers nothing, or only silence. */
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { ACTIVE_LEVEL } from '../levels/volumeHistory'
import type { AudioRecordingState, DiagnosticProperties } from '../types'

/**
 * Both times run from the start of the observation, not one after the other.
 */
const FIRST_PCM_TIMEOUT_MS = 3000
const SILENT_WINDOW_MS = 10_000
const EVENT = 'windows_system_audio_process_loopback'

export interface ProcessLoopbackChunkFacts {
  sampleRate: number
  channels: number
  frames: number
  resampledLength: number
  volume: number
  recordingState: AudioRecordingState
  hasAudioDataListener: boolean
}

interface Observation {
  startedAt: number
  firstPcmTimer: ReturnType<typeof setTimeout>
  silenceTimer: ReturnType<typeof setTimeout>
  /**
   * Turns true with the first chunk, silent or not; heard needs a level above the threshold and so
   * implies it.
   */
  received: boolean
  heard: boolean
  diagnostics: DiagnosticProperties
}

/**
 * At most one start is observed at a time. While this is null, chunks are ignored.
 */
let current: Observation | null = null

/**
 * The captured diagnostics are spread last, so on an equal key they win over the phase and the
 * event's own properties.
 */
function report(observation: Observation, name: string, properties: DiagnosticProperties): void {
  reportAudioDiagnostic(`${EVENT}_${name}`, {
    phase: `${EVENT}_observation`,
    ...properties,
    ...observation.diagnostics,
  })
}

/** The diagnostics are captured now and travel with every report of this start. */
export function beginProcessLoopbackObservation(diagnostics: DiagnosticProperties): void {
  // Clears the timers of an earlier start, which would otherwise still report after the new one
  // has begun.
  endProcessLoopbackObservation()
  // The timer callbacks hold this object itself, so they report the start they belong to, whatever
  // current points to by then.
  const observation: Observation = {
    startedAt: performance.now(),
    received: false,
    heard: false,
    diagnostics,
    firstPcmTimer: setTimeout(
      () => report(observation, 'first_pcm_timeout', { timeout_ms: FIRST_PCM_TIMEOUT_MS }),
      FIRST_PCM_TIMEOUT_MS,
    ),
    silenceTimer: setTimeout(
      () =>
        report(observation, 'silent_window', {
          window_ms: SILENT_WINDOW_MS,
          native_pcm_received: observation.received,
        }),
      SILENT_WINDOW_MS,
    ),
  }
  current = observation
}

export function observeProcessLoopbackPcm(facts: ProcessLoopbackChunkFacts): void {
  // After the first sound there is nothing left to report, and further chunks return here.
  if (!current || current.heard) return
  const latency = Math.round(performance.now() - current.startedAt)
  if (!current.received) {
    current.received = true
    // For a late chunk the timer has already fired and this does nothing, so one start can report
    // both the timeout and the arrival.
    clearTimeout(current.firstPcmTimer)
    report(current, 'first_pcm_received', {
      first_pcm_latency_ms: latency,
      first_pcm_sample_rate: facts.sampleRate,
      first_pcm_channels: facts.channels,
      first_pcm_frames: facts.frames,
      first_pcm_resampled_length: facts.resampledLength,
      first_pcm_volume: facts.volume,
      recording_state: facts.recordingState,
      has_audio_data_listener: facts.hasAudioDataListener,
    })
  }
  // A level equal to the threshold still counts as silence, and the silence timer keeps running.
  if (facts.volume <= ACTIVE_LEVEL) return
  current.heard = true
  clearTimeout(current.silenceTimer)
  // If the very first chunk is audible, it sends both reports with the same latency.
  report(current, 'first_non_silent_pcm_received', {
    first_non_silent_latency_ms: latency,
    first_non_silent_volume: facts.volume,
    non_silent_volume_threshold: ACTIVE_LEVEL,
  })
}

/**
 * Works without a running observation too, since clearing an undefined timer has no effect; it may
 * be called twice.
 */
export function endProcessLoopbackObservation(): void {
  clearTimeout(current?.firstPcmTimer)
  clearTimeout(current?.silenceTimer)
  current = null
}
