import { defineStore } from 'pinia'
import type { AppUpdateInfo, PendingConfirmation, SwitchEnterpriseInfo } from './dialogs'
import { currentToken } from '../credentials/currentToken'
import { isSpeechShareGuideAutoDismissed, markSpeechShareGuideAutoDismissed } from './speechShareGuide'

/**
 * The flags that open the shared dialogs and overlays. A dialog shows while its flag is true and
 * clears it when it closes. Whatever blocks the screen is named show…Modal, show…Dialog or
 * show…Mask: the controls outside the dialogs find open overlays by these names.
 */
const createFlags = () => ({
  showLoginModal: false,
  /** The terms were accepted since the page was loaded, which happens anew for the other region. */
  hasAcceptedTerms: false,
  showDeleteAccountModal: false,
  showUserProfileModal: false,
  showPlayTtsMask: false,
  showHelpModal: false,
  helpModalZIndex: undefined as number | undefined,
  showSupportOptionsModal: false,
  showSpeechShareFeatureGuide: false,
  showStartGuidePop: false,
  showInvoiceModal: false,
  showStopTransConfirmModal: false,
  showMultiTargetStartConfirmModal: false,
  showResumableTaskConfirmModal: false,
  resumableTaskConfirmPending: null as PendingConfirmation | null,
  showDeleteTransConfirmModal: false,
  showAudioConflictModal: false,
  showBluetoothRecoveryModal: false,
  showAutoPauseModal: false,
  showAutoPauseModalInfo: null as string | null,
  showAppUpdateModal: false,
  showAppUpdateModalInfo: null as AppUpdateInfo | null,
  showAppUpdateDesktopModal: false,
  showAppUpdateDesktopModalInfo: null as AppUpdateInfo | null,
  showUpdateNotifyInfo: null as AppUpdateInfo | null,
  showShellUpdateButton: false,
  shellUpdateInstallReady: false,
  shellUpdatePendingInfo: null as AppUpdateInfo | null,
  showBootPrivacyModal: false,
  showAudioSourceDialog: false,
  showSystemAudioSuggestionModal: false,
  systemAudioSuggestionContent: '',
  showMacSystemAudioPermissionSettingsAction: false,
  showSwitchRegionConfirm: false,
  /** The page of the other region that was asked for, if any. */
  switchRegionPath: '',
  showEnterpriseInvitationModal: false,
  showCreateOrganizationModal: false,
  /** The logo that was just changed (null when removed) and when; screens follow the time. */
  enterpriseLogoUrl: null as string | null,
  enterpriseLogoUpdateTime: 0,
  shouldExpandAccountSelector: false,
  /** Asks the settings panel for its usage page; the panel clears it. */
  shouldOpenUsagePanel: false,
  showSwitchEnterpriseDialog: false,
  switchEnterpriseInfo: null as SwitchEnterpriseInfo | null,
  showGlobalLoading: false,
  globalLoadingText: 'Loading...',
  displayMode: 'voice',
})

export const useUiStore = defineStore('ui', {
  state: createFlags,
  actions: {
    /** Opens the profile panel, or the sign-in dialog for a guest. */
    openUserProfileModal(): boolean {
      const signedIn = currentToken() !== null
      if (signedIn) this.showUserProfileModal = true
      else this.showLoginModal = true
      return signedIn
    },
    openHelpModal(options: { zIndex?: number } = {}): void {
      this.helpModalZIndex = options.zIndex
      this.showHelpModal = true
    },
    resetHelpModalZIndex(): void {
      this.helpModalZIndex = undefined
    },
    openSpeechShareFeatureGuide(): void {
      this.showSpeechShareFeatureGuide = true
    },
    /** Opens the guide by itself, once for each account. */
    openSpeechShareFeatureGuideAutomatically(): boolean {
      if (this.showSpeechShareFeatureGuide || isSpeechShareGuideAutoDismissed()) return false
      markSpeechShareGuideAutoDismissed()
      this.showSpeechShareFeatureGuide = true
      return true
    },
    dismissSpeechShareFeatureGuide(): void {
      this.showSpeechShareFeatureGuide = false
    },
    setDisplayMode(mode: string): void {
      this.displayMode = mode
    },
  },
})
