/**
 * The virtual microphone: an input device that carries the spoken translations into meeting applications.
 * Whoever only keeps it connected may load this on demand.
 */
export {
  ensureMacSystemVirtualMicConnected,
  isMacVirtualMicAvailable,
  readMacVirtualMicStatus,
} from './macConnection'
export {
  reportVirtualMicTutorialOpened,
  reportWindowsVirtualMicFallback,
  reportWindowsVirtualMicInstallResult,
  reportWindowsVirtualMicRelayFailure,
  type TutorialSource,
} from './reports'
export { VIRTUAL_CABLE_URL } from './section/systemPages'
export { useVirtualMicSection, type VirtualMicSection } from './section/useVirtualMicSection'
export {
  classifyWindowsVirtualMicFallback,
  createDefaultWindowsVirtualMicStatus,
  defaultMacVirtualMicStatus,
  isWindowsVirtualMicReady,
  type WindowsVirtualMicFallback,
} from './status'
export {
  enableWindowsSystemVirtualMicRelay,
  ensureWindowsSystemVirtualMicRelay,
  isWindowsVirtualMicRemotelyDisabled,
  isWindowsVirtualMicRemotelyEnabled,
  refreshWindowsVirtualMicStatus,
  stopWindowsSystemVirtualMicRelayForRemoteDisable,
  supportsWindowsSystemVirtualMic,
} from './windowsRelay'
