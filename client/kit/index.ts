/**
 * The shared interface kit: what every screen is built from. All of this file is in the first script, so
 * what only some screens need has an entry of its own, `@/kit/…`:
 *
 * - `toast`, `loadLater`: short notices, and components and dialogs that are fetched later
 * - `floating`: the one popup (`FloatingBox`, `PopupPanel`); on it `tooltips`, `menu` and `setupHint`
 * - `forms`: switch, pagination, resize handle, legal links; `knobs`: sliding switch, rotary knobs
 * - `widgets`: empty and failed places, search field; `glyphs`: eye, receipt, handshake; `heads`: logos, ruler
 * - `markup`: the one sanitiser, Markdown and their view (heavy); `dateRange`: the calendar (heavy)
 * - `drafts`: a note beside changes that were kept or disputed
 * - `dataDialog`: a dialog that waits for its content; `devices`: signed-in devices
 * - `nickname`: the user's name with the dialog that changes it; `rating`: asking for one in the store
 * - `settingsRoute`: from the settings panel to a page and back; `columns`: resizable table columns
 * - `captcha`, `support` (its address), `fileAccess` (downloads, and what the store build may touch)
 * - `banner`: a lasting warning above the content that it is about
 * - `qr`: the image of a QR code, copying and saving it, and reading one with a camera
 * - `appHandoff`: links from the browser into the phone app, and their banner
 */

export { default as CircleLoading } from './buttons/CircleLoading.vue'
export { default as CloseIconButton } from './buttons/CloseIconButton.vue'
export { default as CopyIconButton } from './buttons/CopyIconButton.vue'
export { default as LoadingIndicator } from './buttons/LoadingIndicator.vue'
export { default as PrimaryButton } from './buttons/PrimaryButton.vue'
export { default as SecondaryButton } from './buttons/SecondaryButton.vue'
export { vDisabled } from './buttons/vDisabled'
export { copyTextWithFeedback, normalizeNfc, writeClipboardText } from './clipboard'
export { type AppearanceMode, useAppearance } from './dialog/appearance'
export { default as BaseDialog } from './dialog/BaseDialog.vue'
export { default as CustomModal } from './dialog/CustomModal.vue'
export { dropRepeat } from './dialog/dropRepeat'
export { default as GlobalDialogHost } from './dialog/GlobalDialogHost.vue'
export { ONBOARDING_DIALOG_MOTION_KEY, prefersReducedMotion, waitDialogMotion } from './dialog/motion'
export { DIALOG_Z_INDEX_KEY } from './dialog/stacking'
export { useFieldFocus } from './dialog/useFieldFocus'
export {
  dispatchDuoAction,
  type DuoAction,
  duoControlActions,
  useDuoControls,
  useDuoPageClose,
} from './duo/controls'
export {
  duoControlsOnLeft,
  duoHingeOpen,
  duoLayoutActive,
  duoUnfoldedPortrait,
  duoWebControlsActive,
  horizontalSizeClass,
  verticalSizeClass,
} from './duo/layout'
export { default as BrandMark } from './icons/BrandMark.vue'
export { default as RvIcon } from './icons/RvIcon.vue'
export type { IconName } from './icons/sprite'
export { GOOGLE_PLAY_URL, isGooglePlayDistribution } from './distribution'
export { checkEchoRiskWarning, echoRiskPort } from './echoRisk'
export { isComposing } from './isComposing'
export { default as ChoiceTick } from './menu/ChoiceTick.vue'
export { onboardingStatusBarMode, useNativeAppearanceSync } from './nativeAppearance'
export {
  type EnterpriseSetupTask,
  pendingSetupDestinationHint,
  showSetupDestinationHint,
} from './setupHint/pendingHint'
export { default as GlobalLoading } from './toasts/GlobalLoading.vue'
export { default as PersistentToastHost } from './toasts/PersistentToastHost.vue'
export { TOAST_TOP_OFFSET, usePersistentToast } from './toasts/persistentToasts'
export { hasOpenOverlay, useOverlayCounter } from './window/overlays'
export { useWindowSize } from './window/useWindowSize'
