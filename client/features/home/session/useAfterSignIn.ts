import { createLatest } from '@shared/util/latest'
import { sleep } from '@shared/util/time'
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
import { meetingPort } from '@/core/meeting'
import { hasPrivacyConsent, isHarnessMode, isIosApp } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { useOnboardingStore } from '@/features/onboarding'
import { useTransRecordStore } from '@/realtime/task'
import { useNotificationStore } from '../notifications/store'
import { reportDistributionChannel } from './distributionChannel'
import { logFailure } from './logFailure'

const ASK_AGAIN_MS = { first: 2000, longest: 60_000 }
/** Each visit of the home screen asks for the user anew, and the one before stops asking. */
const visits = createLatest()

export interface AfterSignIn {
  /** Everything that waits for a signed-in user. What is left is dropped when another account takes over. */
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
      userName: auth.userId,
    })
  }

  const loadUser = (options?: { showError: boolean }): Promise<unknown> =>
    auth.getUserInfo(options).catch(logFailure('loading the user'))

  /** The credential says who is signed in; what the screens tell of them may come later. */
  async function askForUserAgain(isCurrent: () => boolean): Promise<void> {
    const { first, longest } = ASK_AGAIN_MS
    const isLastVisit = visits.begin()
    const isWanted = (): boolean => !auth.user && isCurrent() && isLastVisit()
    for (let pauseMs = first; isWanted(); pauseMs = Math.min(2 * pauseMs, longest)) {
      await sleep(pauseMs)
      if (isWanted()) await loadUser({ showError: false })
    }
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

  /** Covers nothing that runs: a later return to the home screen asks again. */
  async function lookForInvitations(): Promise<void> {
    if (!meetingPort.isInMeeting()) await invitations.checkPendingInvitations(true)
  }

  async function welcomeUser(isFromLogin: boolean): Promise<void> {
    const owner = auth.identityKey
    const isCurrent = (): boolean => owner !== null && auth.identityKey === owner
    /** A step that fails or is never answered holds up only those that need it. */
    const after = (before: Promise<unknown>, what: string, step: () => unknown): Promise<unknown> =>
      before.then(() => (isCurrent() ? step() : undefined)).catch(logFailure(what))

    const signIn = Promise.resolve()
    const userAsked = after(signIn, 'loading the user', () => loadUser())
    const userKnown = after(userAsked, 'loading the user', () => askForUserAgain(isCurrent))
    const workspaces = after(signIn, 'loading the workspaces', account.fetchAccountContexts)
    await Promise.all([
      after(userKnown, 'analytics', () => auth.user && introduce(auth.user, isCurrent)),
      after(userAsked, 'the import', () => onboarding.followSignIn(isFromLogin)),
      after(userAsked, 'the request for tracking', askForTracking),
      after(userAsked, 'the report of the installation', reportClient),
      after(signIn, 'loading the notices', () => isHarnessMode() || notifications.loadNotifications(true)),
      after(signIn, 'looking for invitations', lookForInvitations),
      after(workspaces, 'offering the unfinished task', offerUnfinishedTask),
    ])
  }

  return { welcomeUser, reportClient }
}
