/** The flags that open the shared dialogs and overlays. */
export type { AppUpdateInfo, LiveUpdateBundle, PendingConfirmation } from './dialogs'
export { markSpeechShareGuideAutoDismissed } from './speechShareGuide'
export { useUiStore } from './uiStore'
