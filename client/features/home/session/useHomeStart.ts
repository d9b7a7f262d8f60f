/*
 * Ties the home screen's background work to three moments: mounting, a change of account and the
 * end of a task. Mounting starts the reports, the update check and the handler for ended tasks,
 * and welcomes an account that is already signed in. Later changes arrive through watchers on the
 * account key, which pass a new account to the same welcome. Most work is started without waiting
 * for it, so a slow request doesn't hold up the screen.
 */
import { onMounted, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { endsWithSignOut } from '@/core/ending'
import { useUiStore } from '@/core/ui'
import { ensurePostHogInitialized, resetPostHogUser } from '@/core/analytics'
import { bindExperiment, flushExperiment, recordExperiment } from '@/core/flags'
import { isHarnessMode, isIosApp } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { useOnboardingStore } from '@/features/onboarding'
import { useTransRecordStore } from '@/realtime/task'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { useNotificationStore } from '../notifications/store'
import { logFailure } from './logFailure'
import { useAfterSignIn } from './useAfterSignIn'
import { useRecordAfterTask } from './openRecord'

/** What the screen does once it stands, after every sign-in, and when a task has ended. */
export function useHomeStart(): void {
  const auth = useAuthStore()
  const notifications = useNotificationStore()
  const onboarding = useOnboardingStore()
  const task = useTransRecordStore()
  const ui = useUiStore()
  const usage = useUserTimeCreditStore()
  const version = useVersionStore()
  const followTask = useRecordAfterTask()
  const accountKey = (): string | null => auth.identityKey
  const { welcomeUser, reportClient } = useAfterSignIn()
  const welcome = (isFromLogin: boolean): void =>
    void welcomeUser(isFromLogin).catch(logFailure('the work after the sign-in'))

  async function startReports(): Promise<void> {
    const { user } = auth
    // A failure of analytics is caught here, so that the report of the installation still follows.
    // The user may not be loaded yet, in which case analytics starts without one.
    await ensurePostHogInitialized(user?.id, user?.role, user?.createTime).catch(logFailure('analytics'))
    await reportClient()
  }

  async function askForAnnouncements(): Promise<void> {
    await version.initVersionInfo()
    if (!isHarnessMode()) await Promise.all([version.checkUpdate(), notifications.loadNotifications(true)])
  }

  onMounted(() => {
    void flushExperiment()
    startReports().catch(logFailure('the report of the installation'))
    if (isIosApp()) task.reconcileIosAppAudioColdLaunch().catch(logFailure('ending an old broadcast'))
    askForAnnouncements().catch(logFailure('the update check'))
    // When a sign-out ended the task, no record is opened.
    task.setOnTaskStopped((...ended) => {
      if (!endsWithSignOut()) void followTask(...ended).catch(logFailure('opening the record'))
    })
    // The watcher below reacts to changes alone, so an account that was there before the screen is
    // welcomed here, and not as a fresh login.
    if (accountKey() === null) return
    welcome(false)
    if (!usage.isInitialized) void usage.getUserCreditStatistics()
  })
  watch(accountKey, (current, previous) => {
    // From account 1 to account 2 both lines run, and the order matters: a reset after the welcome
    // could wipe out the new identity. A sign-out runs just the first, a sign-in from nobody just
    // the second.
    if (previous !== null) resetPostHogUser()
    if (current !== null) welcome(true)
  })
  // The header asks after a sign-in. During the onboarding there is none.
  watch(
    () => onboarding.shown,
    (flow) => {
      if (flow === null && accountKey() !== null && !usage.isInitialized) void usage.getUserCreditStatistics()
    },
  )
  // The guide was opened for one account; it says nothing to the next.
  watch(accountKey, () => (ui.showSpeechShareFeatureGuide = false), { flush: 'sync' })

  // Milestones of the onboarding experiment
  watch(
    () => auth.token,
    (token) => void bindExperiment(token),
    { immediate: true },
  )
  watch(
    () => ui.showLoginModal,
    (isOpen) => isOpen && recordExperiment('signup_viewed'),
  )
}
