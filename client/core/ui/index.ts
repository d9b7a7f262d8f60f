/** The flags that open the shared dialogs and overlays. */
export type { AppUpdateInfo, LiveUpdateBundle, PendingConfirmation, SwitchEnterpriseInfo } from './dialogs'
export { isSpeechShareGuideAutoDismissed, markSpeechShareGuideAutoDismissed } from './speechShareGuide'
export { useUiStore } from './uiStore'
