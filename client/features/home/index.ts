/** The home screen: controls of the live task, app modes, and the dialogs that open over it. */
import { loadLater } from '@/kit/loadLater'

export { APP_MODE_META, APP_MODES, type AppMode } from './modes/appModes'
export { type ModeSelection, useModeSelection } from './modes/useModeSelection'
export {
  getParticipantMultiplier,
  getScaleFill,
  getViewerPeak,
  resolveBillingMultiplier,
  resolveLanguageMultiplier,
  resolveParticipantMultiplier,
  type ShareBilling,
} from './multipliers'
export {
  type PresentationPort,
  presentationPort,
  type SettingsPort,
  settingsPort,
  type ShareSession,
} from './ports'

/** The choice of a mode for phones and narrow windows; with `rail` it stands in the rail beside the page. */
export const MobileModeSwitcher = loadLater(() => import('./modes/MobileModeSwitcher.vue'))
/** The user's name with the dialog that changes it. */
export const ProfileNicknameButton = loadLater(() => import('./profile/ProfileNicknameButton.vue'))
/** The ways to get help, as a popover around the button in its slot. */
export const SupportOptionsModal = loadLater(() => import('./support/SupportOptionsModal.vue'))
