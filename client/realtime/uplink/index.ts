export { captionLatencyProbe, createCaptionLatencyProbe, createLatencyHistogram } from './captionLatency'
export type { CaptionLatencySnapshot } from './captionLatency'
export { createUplinkEvidence } from './evidence'
export type { UplinkEvidence, UplinkEvidenceKind } from './evidence'
export { UPLINK_GATES } from './gauge'
export type { UplinkEvidenceSample, UplinkGate } from './gauge'
export { createUplinkHealth } from './health'
export type { UplinkHealthState } from './health'
export {
  AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES,
  LIVE_SOUND_PACE,
  PCM_BYTES_PER_MS,
  UPLINK_PACING,
  audioMs,
  sendRate,
} from './pacing'
export { createRuntimeAudioUplinkQueue } from './pageQueue'
export type { UplinkQueue } from './pageQueue'
export type { UplinkDrop, UplinkQueueOptions, UplinkQueueSnapshot, UplinkTransport } from './queue'
export { uplinkHealth } from './uplinkHealth'
