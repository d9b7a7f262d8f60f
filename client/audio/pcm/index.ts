export {
  PCM_SAMPLE_RATE,
  computePcmVolumeLevel,
  decodeBase64Int16Pcm,
  floatToInt16Pcm,
  resampleInt16PcmLinear,
} from './samples'
export { ensureRealtimePcmCaptureWorklet } from './worklet'
export {
  PROCESSOR_NAME,
  REALTIME_PCM_FRAME_SAMPLES,
  isRealtimePcmWorkletMessage,
  type RealtimePcmStopMessage,
  type RealtimePcmWorkletMessage,
} from './workletMessages'
export { describeCaptureError } from './captureError'
export * from './desktopCapture'
export * from './harnessAudio'
