/** Translated calls. The first screen imports this, so all but the switch of the mode is fetched later. */
import { loadDialog, loadLater, loadSection } from '@/kit/loadLater'

export { parseCallLinkInvite } from './api/links'
export { usePhoneModeGuideStore } from './mode/guide'
export { usePhoneModeStore } from './mode/phoneMode'

/** Stands in place of the transcript panels in call mode. */
export const PhoneModePanel = loadSection(() => import('./host/panel/PhoneModePanel.vue'))
/** Mute and end, for the header. */
export const HostCallControls = loadLater(() => import('./host/HostCallControls.vue'))
/** For whoever has a hang-up button of their own. */
export const HostEndConfirmDialog = loadDialog(() => import('./host/HostEndConfirmDialog.vue'))
