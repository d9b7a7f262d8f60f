/** The home screen: controls of the live task, app modes, and the dialogs that open over it. */
import { loadLater } from '@/kit/loadLater'
export {
  getParticipantMultiplier,
  getScaleFill,
  getViewerPeak,
  resolveBillingMultiplier,
  resolveLanguageMultiplier,
  resolveParticipantMultiplier,
} from './multipliers'
export { presentationPort, settingsPort } from './ports'

/** The choice of a mode for phones and narrow windows; with `rail` it stands in the rail beside the page. */
export const MobileModeSwitcher = loadLater(() => import('./modes/MobileModeSwitcher.vue'))
/** The ways to get help, as a popover around the button in its slot. */
export const SupportOptionsModal = loadLater(() => import('./support/SupportOptionsModal.vue'))
