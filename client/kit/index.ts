/**
 * The shared interface kit: what every screen is built from. What only some screens need has doors of its
 * own: `kit/floating`, `kit/tooltips`, `kit/forms`, `kit/heads` and `kit/setupHint`.
 */
export { type ActionButtonSize, DIALOG_ACTION_BUTTON_CLASS } from './buttons/ActionButton.vue'
export { default as CircleLoading } from './buttons/CircleLoading.vue'
export { default as CloseIconButton } from './buttons/CloseIconButton.vue'
export { default as CopyIconButton } from './buttons/CopyIconButton.vue'
export { default as LoadingIndicator } from './buttons/LoadingIndicator.vue'
export { default as PrimaryButton } from './buttons/PrimaryButton.vue'
export { default as SecondaryButton } from './buttons/SecondaryButton.vue'
export { copyTextWithFeedback, normalizeNfc, writeClipboardText } from './clipboard'
export { type AppearanceMode, useAppearance } from './dialog/appearance'
export { default as BaseDialog } from './dialog/BaseDialog.vue'
export { default as CustomModal } from './dialog/CustomModal.vue'
export { default as GlobalDialogHost } from './dialog/GlobalDialogHost.vue'
export {
  ONBOARDING_DIALOG_MOTION_KEY,
  prefersReducedMotion,
  resolveMobileDialogTransition,
  waitDialogMotion,
} from './dialog/motion'
export { DIALOG_Z_INDEX_KEY, useDialogPopperZIndex } from './dialog/stacking'
export { useVisualViewportBounds } from './dialog/visualViewport'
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
  type DuoLayoutState,
  duoUnfoldedPortrait,
  duoWebControlsActive,
  horizontalSizeClass,
  keyboardVisibleHeight,
  verticalSizeClass,
} from './duo/layout'
export { default as BrandMark } from './icons/BrandMark.vue'
export { default as RvIcon } from './icons/RvIcon.vue'
export type { IconName } from './icons/sprite'
export { GOOGLE_PLAY_URL, isGooglePlayDistribution } from './distribution'
export { checkEchoRiskWarning, type EchoRiskPort, echoRiskPort } from './echoRisk'
export { loadLater } from './loadLater'
export { onboardingStatusBarMode, useNativeAppearanceSync } from './nativeAppearance'
export {
  type EnterpriseSetupTask,
  pendingSetupDestinationHint,
  type SetupDestinationHintRequest,
  showSetupDestinationHint,
} from './setupHint/pendingHint'
export { default as GlobalLoading } from './toasts/GlobalLoading.vue'
export { default as PersistentToastHost } from './toasts/PersistentToastHost.vue'
export { type PersistentToast, TOAST_TOP_OFFSET, usePersistentToast } from './toasts/persistentToasts'
export { toast, type ToastContent, type ToastType } from './toasts/toast'
export { hasOpenOverlay, useOverlayCounter } from './window/overlays'
export { useWindowSize } from './window/useWindowSize'
