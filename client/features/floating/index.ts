/** Subtitles above other applications: the desktop's floating window, and the phone's picture-in-picture. */
import { loadDialog } from '@/kit/loadLater'

export { enterNativePip, subscribeToPipLifecycle, syncNativePipState } from './phone/nativePip'
export {
  type PlaybackEnvironmentChange,
  useNativeTranscriptStateSync,
} from './phone/useNativeTranscriptStateSync'
export { useTaskPip } from './phone/useTaskPip'
export { default as MacPipWindow } from './view/MacPipWindow.vue'
export { activeMacPipController, useMacPipController } from './window/useMacPipController'
export { usePlayPauseRequests } from './window/usePlayPauseRequests'
export { registerViewerPipSource } from './window/viewerSource'

/**
 * The dialog goes through a dynamic import, so importing this index does not load its component,
 * as it does that of `MacPipWindow`. A plain re-export would pull it in at once.
 */
export const PipSettingsDialog = loadDialog(() => import('./settings/PipSettingsDialog.vue'))
