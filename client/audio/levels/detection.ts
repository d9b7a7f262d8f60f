/*
 * Samples the level of a cloned system audio stream for a fixed window and announces the outcome
 * as a window event. Starting first stops an earlier run, then clones the stream, taps it and sets
 * two timers: one reads the level, the other ends the window. The end gathers the verdict, reports
 * silence to diagnostics, stops everything and then dispatches the result. Stopping early clears
 * both timers, so no event follows.
 */
import { desktopApi } from '@/core/platform'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { buildSystemAudioSuggestion } from '../desktop/systemAudioSource'
import type { AudioGraph } from '../graph/audioGraph'
import type { CaptureState } from '../state'
import { isLiveStream, stopStream } from '../streams'
import type { DiagnosticProperties, SystemAudioSourceType } from '../types'
import { tapLevel, type LevelTap } from './levelTap'
import { ACTIVE_LEVEL } from './volumeHistory'

const READ_PERIOD_MS = 100
const WINDOW_MS = 10_000

export const SYSTEM_AUDIO_DETECTION_EVENT = 'systemAudioDetectionComplete'

export interface SystemAudioDetectionResult {
  hasAudio: boolean
  sourceType: SystemAudioSourceType
  /** Checklist for the user; empty when there was sound. */
  suggestion: string
  /**
   * True only when the window was silent and the desktop platform is `darwin`.
   */
  showMacSystemAudioPermissionSettingsAction: boolean
}

/** Listens for ten seconds whether system audio carries any sound at all. */
export interface SystemAudioDetection {
  startSystemAudioDetection(): void
  stopSystemAudioDetection(): void
}

export interface SystemAudioDetectionNeeds {
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  describeVolumes(): DiagnosticProperties
  buildAudioDiagnosticSnapshot(requestedId?: string | null): DiagnosticProperties
}

export function createSystemAudioDetection(
  state: CaptureState,
  { graph, describeVolumes, buildAudioDiagnosticSnapshot }: SystemAudioDetectionNeeds,
): SystemAudioDetection {
  let tap: LevelTap | null = null
  let reading: ReturnType<typeof setInterval> | undefined
  let windowEnd: ReturnType<typeof setTimeout> | undefined

  function stopSystemAudioDetection(): void {
    // This also runs before each start and after a failure, when there may be nothing to clear;
    // clearing an unset timer does nothing.
    clearInterval(reading)
    clearTimeout(windowEnd)
    tap?.release()
    tap = null
    state.isSystemDetecting = false
    // Only the clone: the original feeds the capture.
    stopStream(state.detectionSystemStream)
    state.detectionSystemStream = null
  }

  function startSystemAudioDetection(): void {
    stopSystemAudioDetection()
    const source = state.lastValidSystemStream
    // Switched on is not open yet, and opening is the business of the source switch alone.
    if (!isLiveStream(source)) {
      console.debug('[AudioStream] no system audio to listen to yet')
      return
    }
    try {
      // The clone goes into the state before the tap is made, so if tapping throws, the stop in
      // the catch block can still end it.
      state.detectionSystemStream = source.clone()
      tap = tapLevel(graph.getOrCreateAudioContext(source), state.detectionSystemStream)
      console.info('[AudioStream] listening for system audio')
      runSystemAudioDetection(tap)
    } catch (error) {
      console.error('[AudioStream] system audio detection failed:', error)
      stopSystemAudioDetection()
    }
  }

  function runSystemAudioDetection(current: LevelTap): void {
    state.isSystemDetecting = true
    // Reset at the start and not by the stop, so the last finding stays readable after the window.
    state.systemAudioDetected = false
    reading = setInterval(() => {
      // The finding latches: after the first level above the threshold (6 counts, 5 doesn't) the
      // tap is no longer read.
      if (state.systemAudioDetected || current.read() <= ACTIVE_LEVEL) return
      state.systemAudioDetected = true
      console.info('[AudioStream] system audio carries sound')
    }, READ_PERIOD_MS)
    windowEnd = setTimeout(finishWindow, WINDOW_MS)
  }

  function finishWindow(): void {
    const hasAudio = state.systemAudioDetected
    const sourceType = state.currentSystemAudioSourceType
    const silentMac = !hasAudio && desktopApi()?.platform === 'darwin'
    const suggestion = hasAudio
      ? ''
      : buildSystemAudioSuggestion(sourceType, { includeMacSystemAudioPermission: silentMac })
    if (!hasAudio) {
      console.warn('[AudioStream] system audio stayed silent:', sourceType)
      // The report is built before the stop, while the state still shows the detection running
      // with its clone open.
      reportAudioDiagnostic('system_audio_detection_no_input', {
        phase: 'system_audio_detection',
        system_audio_detected: false,
        system_audio_detection_source_type: sourceType,
        mac_system_audio_permission_suggestion_included: silentMac,
        suggestion,
        ...buildAudioDiagnosticSnapshot(state.currentMicrophoneId),
        ...describeVolumes(),
      })
    }
    // Listeners run synchronously inside `dispatchEvent`. Stopping first means they see the
    // detection as finished, and one that starts a new detection doesn't have it torn down by this
    // call.
    stopSystemAudioDetection()
    const detail: SystemAudioDetectionResult = {
      hasAudio,
      sourceType,
      suggestion,
      showMacSystemAudioPermissionSettingsAction: silentMac,
    }
    window.dispatchEvent(new CustomEvent(SYSTEM_AUDIO_DETECTION_EVENT, { detail }))
  }

  return { startSystemAudioDetection, stopSystemAudioDetection }
}
