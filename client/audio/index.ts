export * from './phone'
export type * from './members'
export type * from './types'
export { nativeChunkTrace, runningTask, workletPortOwner } from './ports'
export type { NativeChunkTrace, RunningTask, WorkletPortOwner } from './ports'
export { useAudioStreamStore } from './store'
export { usePermissionStore } from './permission/store'
export { queryMacMicrophoneAccess, type MacMicrophoneAccess } from './permission/macAccess'
export {
  createLegacyPcmCaptureNode,
  createRealtimePcmCaptureNode,
  type PcmCaptureNode,
  type RealtimePcmCaptureOptions,
} from './graph/captureNode'
