/*
 * Builds one mono stream from a microphone and the system audio. It takes or opens the microphone
 * first and then reads the Windows capture plan. If process loopback starts, the microphone stream
 * is returned as it is; otherwise both streams are summed in an audio context. The raw streams are
 * kept in `state`, because the summed output gives a later release no way to stop them. When a
 * step fails, the microphone is stopped and an explained error is thrown.
 */
import type { MicrophoneOpener } from '../devices/microphone'
import type { WindowsLoopback } from '../desktop/windowsLoopback'
import type { EvidenceRecorder } from '../evidence/recorder'
import { abortReason, isExplained, keyedError } from '../failures'
import type { AudioGraph } from '../graph/audioGraph'
import type { LevelMeters } from '../levels/meters'
import type { CaptureState } from '../state'
import { isLiveStream, stopStream } from '../streams'
import type { SystemAudioSource } from './systemStream'

export interface MixedStreamRequest {
  /** Taken in place of a new one. */
  openMicrophone?: MediaStream | null
  deviceId?: string | null
  allowDefaultMicrophoneFallback?: boolean
  evidenceOperation?: number
  signal?: AbortSignal
}

export interface MixedStreamNeeds {
  graph: Pick<AudioGraph, 'getOrCreateAudioContext'>
  microphone: MicrophoneOpener
  system: Pick<SystemAudioSource, 'acquireSystemAudioStream' | 'readWindowsCapturePlan'>
  windows: Pick<WindowsLoopback, 'shouldTryWindowsProcessLoopback' | 'startWindowsSystemAudioExcludingSelf'>
  meters: Pick<LevelMeters, 'setupSplitLevelAnalysers'>
  evidence: Pick<EvidenceRecorder, 'rememberError' | 'copyError'>
}

export type BuildMixedAudioStream = (request: MixedStreamRequest) => Promise<MediaStream>

/** Microphone and system audio summed into one channel. */
export function createMixedStream(state: CaptureState, needs: MixedStreamNeeds): BuildMixedAudioStream {
  const { graph, microphone, system, windows, meters, evidence } = needs

  async function takeSystemStream(
    plan: ReturnType<SystemAudioSource['readWindowsCapturePlan']>,
    evidenceOperation: number,
  ): Promise<MediaStream> {
    // Matches the case in which the switch released only the meters: the system stream is then
    // still `activeStream` and is used again.
    const running = state.currentSourceType === 'system' ? state.activeStream : null
    return isLiveStream(running)
      ? running
      : await system.acquireSystemAudioStream({ plan, evidenceOperation })
  }

  function mix(voice: MediaStream, sound: MediaStream): MediaStream {
    const context = graph.getOrCreateAudioContext(voice)
    const merger = context.createChannelMerger(1)
    // Both sources go to input 0 of a one-input merger. Web Audio adds up connections to the same
    // input, so samples of 0.25 and 0.5 come out as 0.75.
    for (const stream of [voice, sound]) context.createMediaStreamSource(stream).connect(merger, 0, 0)
    const output = context.createMediaStreamDestination()
    output.channelCount = 1
    merger.connect(output)
    // The caller makes the mix its `activeStream`, so the raw system stream has to be found here,
    // to be stopped or used again.
    state.lastValidSystemStream = sound
    meters.setupSplitLevelAnalysers(context)
    return output.stream
  }

  return async function buildMixedAudioStream({
    openMicrophone = null,
    deviceId,
    allowDefaultMicrophoneFallback = true,
    evidenceOperation = 0,
    signal,
  }) {
    let voice = openMicrophone
    try {
      voice ??= await microphone.acquireMicrophoneStream({
        deviceId,
        allowDefaultFallback: allowDefaultMicrophoneFallback,
        evidenceOperation,
        signal,
      })
      state.cachedMicrophoneStream = voice
      const plan = system.readWindowsCapturePlan()
      // The signal may have aborted while the microphone opened. Throwing here leads to the catch
      // below, which stops it before any system audio is asked for.
      if (signal?.aborted) throw abortReason(signal)
      if (
        windows.shouldTryWindowsProcessLoopback(plan) &&
        (await windows.startWindowsSystemAudioExcludingSelf(plan))
      ) {
        // The helper's samples are added into the microphone's frames later.
        meters.setupSplitLevelAnalysers(graph.getOrCreateAudioContext(voice))
        return voice
      }
      return mix(voice, await takeSystemStream(plan, evidenceOperation))
    } catch (error) {
      // This also stops a microphone that the caller handed in: with the call, its ownership
      // passes to this function.
      stopStream(voice)
      // The comparison leaves a different stream, cached in the meantime, where it is.
      if (state.cachedMicrophoneStream === voice) state.cachedMicrophoneStream = null
      evidence.rememberError(error, 'mixed_graph')
      console.error('[AudioStream] sources were not mixed:', error)
      if (isExplained(error)) throw error
      const failure = keyedError('transRecord.audioInitFailed', 'mixed source failed')
      failure.cause = error
      throw evidence.copyError(error, failure)
    }
  }
}
