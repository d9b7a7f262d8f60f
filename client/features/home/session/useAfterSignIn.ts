import {
  useAccountContextStore,
  useAuthStore,
  useEnterpriseInvitationStore,
  type UserInfo,
} from '@/core/account'
import {
  attachOnboardingFunnelUser,
  identifyAnalyticsUser,
  requestIosTrackingAuthorization,
  trackUserSignedUp,
} from '@/core/analytics'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { hasPrivacyConsent, isHarnessMode, isIosApp } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { useOnboardingStore } from '@/features/onboarding'
import { useTransRecordStore } from '@/realtime/task'
import { useNotificationStore } from '../notifications/store'
import { reportDistributionChannel } from './distributionChannel'
import { logFailure } from './logFailure'

export interface AfterSignIn {
  /** Everything that waits for a signed-in user. Ends early when another account takes over. */
  welcomeUser(isFromLogin: boolean): Promise<void>
  /** Names version, way of installation and user to monitoring and analytics. */
  reportClient(): Promise<void>
}

export function useAfterSignIn(): AfterSignIn {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const invitations = useEnterpriseInvitationStore()
  const notifications = useNotificationStore()
  const onboarding = useOnboardingStore()
  const task = useTransRecordStore()
  const version = useVersionStore()

  async function reportClient(): Promise<void> {
    await version.initVersionInfo()
    reportDistributionChannel({
      platform: version.platform,
      distributionChannel: version.distributionChannel,
      installChannelRaw: version.installChannelRaw,
      nativeAppVersion: version.appVersionName,
      nativeAppVersionCode: version.appVersionCode,
      versionDisplay: version.versionStrFull,
      userName: auth.user ? String(auth.user.id) : null,
    })
  }

  async function introduce({ id, role, createTime }: UserInfo, isCurrent: () => boolean): Promise<void> {
    await identifyAnalyticsUser(id, role, createTime).catch(logFailure('analytics'))
    if (!isCurrent()) return
    attachOnboardingFunnelUser(id)
    if (auth.lastLoginWasNewUser) void trackUserSignedUp({ id }, auth.lastLoginMethod)
  }

  async function askForTracking(): Promise<void> {
    if (isIosApp() && hasPrivacyConsent()) await requestIosTrackingAuthorization()
  }

  async function offerUnfinishedTask(): Promise<void> {
    if (isIosApp()) await task.reconcileIosAppAudioColdLaunch()
    // A tab that was presenting returns to that mode by then.
    await awaitDeferredSetup()
    if (task.speechShareModeEnabled) await task.checkSpeechShareResumableOnOpen()
  }

  async function welcomeUser(isFromLogin: boolean): Promise<void> {
    const owner = auth.identityKey
    const isCurrent = (): boolean => owner !== null && auth.identityKey === owner
    const steps = [
      () => auth.getUserInfo().catch(logFailure('loading the user')),
      () => auth.user && introduce(auth.user, isCurrent),
      () => auth.user && onboarding.followSignIn(auth.user.id, isFromLogin),
      askForTracking,
      () => account.fetchAccountContexts().catch(logFailure('loading the workspaces')),
      () => reportClient().catch(logFailure('the report of the installation')),
      () => isHarnessMode() || notifications.loadNotifications(true),
      // Once for a sign-in: these steps run again at every return to the home screen.
      () => invitations.wasChecked() || invitations.checkPendingInvitations(true),
      offerUnfinishedTask,
    ]
    for (const step of steps) {
      if (!isCurrent()) return
      await step()
    }
  }

  return { welcomeUser, reportClient }
}
