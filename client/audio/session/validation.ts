/*
 * Decides whether a recording may begin and throws a keyed error for the first obstacle it finds.
 * Device readiness comes first, then native capture is let through, and other sources have their
 * stream, tracks and audio context examined. The stage found, or "valid", is noted as evidence
 * before the throw.
 */
import type { MessageKey } from '@/locales'
import type { EvidenceRecorder } from '../evidence/recorder'
import { keyedError } from '../failures'
import { isIosInternalAudio, isNativeCaptureActive, type CaptureState } from '../state'
import { isLiveStream } from '../streams'

interface Obstacle {
  stage: string
  key: MessageKey
  /** The task store recognises these texts, so they stay as they are in every language. */
  message: string
}

const NOT_READY: Obstacle = {
  stage: 'device_not_ready',
  key: 'uiText.audioDeviceNotReady',
  message: '音频设备未就绪，请检查音频源配置',
}
const NO_STREAM: Obstacle = {
  stage: 'no_stream',
  key: 'uiText.audioNoActiveStream',
  message: '无活动音频流，请重新初始化音频设备',
}
const NO_TRACKS: Obstacle = {
  stage: 'no_tracks',
  key: 'uiText.audioNoTrack',
  message: '无可用音频轨道，请检查设备连接',
}
const ENDED: Obstacle = {
  stage: 'ended',
  key: 'uiText.audioTrackEnded',
  message: '音频轨道已结束，请重新初始化音频设备',
}
const NO_CONTEXT: Obstacle = {
  stage: 'no_context',
  key: 'transRecord.audioInitFailed',
  message: '音频上下文未初始化',
}
const CLOSED_CONTEXT: Obstacle = {
  stage: 'closed_context',
  key: 'transRecord.audioInitFailed',
  message: '音频上下文已关闭，请重新初始化',
}

/** What stands in the way of recording now. A suspended graph does not: it is resumed at the start. */
function findObstacle(state: CaptureState): Obstacle | null {
  const { activeStream, audioContext } = state
  const tracks = activeStream?.getAudioTracks() ?? []
  // Must come before the track count: a missing stream also yields an empty list and would be
  // reported as having no tracks.
  if (!activeStream) return NO_STREAM
  if (tracks.length === 0) return NO_TRACKS
  if (tracks.some((track) => track.readyState === 'ended')) return ENDED
  if (state.currentSourceType === 'mixed') {
    const hasSystem = state.nativeWindowsSystemAudioActive || isLiveStream(state.lastValidSystemStream)
    // Both inputs of a mix must be live, whatever the active stream's own tracks say. The user
    // sees the same text as for an ended track; only the stage in the evidence differs.
    if (!hasSystem || !isLiveStream(state.cachedMicrophoneStream)) return { ...ENDED, stage: 'mixed_ended' }
  }
  if (!audioContext) return NO_CONTEXT
  return audioContext.state === 'closed' ? CLOSED_CONTEXT : null
}

export function createValidation(state: CaptureState, evidence: Pick<EvidenceRecorder, 'note'>) {
  return function validateAudioResourceForRecording(evidenceParent = 0): void {
    const isReady = state.deviceState === 'READY'
    // These sources can run without a stream or context here, so they skip the search, and no
    // evidence is noted for them.
    if (isReady && (isIosInternalAudio(state) || isNativeCaptureActive(state))) return
    const obstacle = isReady ? findObstacle(state) : NOT_READY
    evidence.note('validate', { word: obstacle?.stage ?? 'valid', context: evidenceParent })
    if (obstacle) throw keyedError(obstacle.key, obstacle.message)
  }
}
