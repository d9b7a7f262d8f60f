export { ensureRealtimePcmCaptureWorklet } from './worklet'
export { PROCESSOR_NAME, REALTIME_PCM_FRAME_SAMPLES } from './workletMessages'
export * from './desktopCapture'
export * from './harnessAudio'
