export * from './phone'
export type * from './members'
export type * from './types'
export { runningTaskPort, workletOwnerPort } from './ports'
export type { RunningTaskPort, WorkletOwnerPort } from './ports'
export { useAudioStreamStore } from './store'
export { usePermissionStore } from './permission/store'
export { queryMacMicrophoneAccess, type MacMicrophoneAccess } from './permission/macAccess'
export { createCaptureContext } from './graph/captureContext'
export {
  createLegacyPcmCaptureNode,
  createRealtimePcmCaptureNode,
  type PcmCaptureNode,
  type RealtimePcmCaptureOptions,
} from './graph/captureNode'
export { hasLabelledAudioInputs, isBluetoothOrHeadsetType, pickDefaultAudioDeviceId } from './devices/labels'
export { refusedMicrophoneKey } from './devices/microphone'
export { getAndroidBluetoothInputName, getAudioDevices } from './devices/audioDeviceListener'
export { AUDIO_DEVICE_SWITCHED_EVENT, type AudioDeviceSwitched } from './changes/changeHandler'
export { AUDIO_CONFLICT_EVENT, type AudioConflict, type AudioConflictReason } from './health/conflict'
export { SYSTEM_AUDIO_DETECTION_EVENT, type SystemAudioDetectionResult } from './levels/detection'
export { openNativeTrace } from './desktop/onboardingTrace'
export { sourceDialogTaskPort, type SourceDialogTaskPort } from './dialog/ports'
export { virtualMicSpeechPort, type VirtualMicSpeechPort } from './virtualMic/ports'
