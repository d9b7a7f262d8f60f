import { onMounted, watch } from 'vue'
import { useRouter } from 'vue-router'
import {
  useAccountContextStore,
  useAuthStore,
  useEnterpriseInvitationStore,
  useUiStore,
} from '@/core/account'
import {
  ensurePostHogInitialized,
  identifyAnalyticsUser,
  requestIosTrackingAuthorization,
  resetPostHogUser,
} from '@/core/analytics'
import { useUserConfigStore } from '@/core/config'
import { credentialIdentityKey } from '@/core/credentials'
import { hasPrivacyConsent, isHarnessMode, isIosApp } from '@/core/platform'
import { getCurrentRegion } from '@/core/region'
import { useVersionStore } from '@/core/versions'
import { useTransRecordStore } from '@/realtime/task'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { presentationPort } from '../ports'

const RECORD_ROUTE = 'transTask'

const logFailure =
  (what: string) =>
  (error: unknown): void =>
    console.warn(`[HomePage] ${what} failed:`, error)

/** What the screen does once it stands, after every sign-in, and when a task has ended. */
export function useHomeStart(): void {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  const invitations = useEnterpriseInvitationStore()
  const task = useTransRecordStore()
  const ui = useUiStore()
  const usage = useUserTimeCreditStore()
  const userConfig = useUserConfigStore()
  const version = useVersionStore()
  const router = useRouter()

  async function welcomeUser(): Promise<void> {
    const user = await auth.getUserInfo()
    const isSameUser = (): boolean => auth.user?.id === user.id
    await identifyAnalyticsUser(user.id, user.role, user.createTime).catch(logFailure('analytics'))
    if (!isSameUser()) return
    if (isIosApp() && hasPrivacyConsent()) await requestIosTrackingAuthorization()
    await account.fetchAccountContexts().catch(logFailure('loading the workspaces'))
    if (!isSameUser()) return
    await invitations.checkPendingInvitations(true)
    if (isSameUser() && presentationPort.isOn()) await task.checkSpeechShareResumableOnOpen()
  }
  const welcome = (): void => void welcomeUser().catch(logFailure('the work after the sign-in'))

  async function checkUpdate(): Promise<void> {
    await version.initVersionInfo()
    if (!isHarnessMode()) await version.checkUpdate()
  }

  /** Back to the workspace that the task ran in, and on to its record. */
  function followTask(taskId: string | number, accountId: string | number | null): void {
    if (accountId === null) account.switchToPersonal()
    else account.switchToEnterprise(accountId)
    if (!userConfig.config.global.autoOpenRecordsAfterTask || !router.hasRoute(RECORD_ROUTE)) return
    void router.push({
      name: RECORD_ROUTE,
      params: { region: getCurrentRegion() },
      query: { id: taskId, tab: 'summary', from: 'translation-end' },
    })
  }

  onMounted(() => {
    const { user } = auth
    ensurePostHogInitialized(user?.id, user?.role, user?.createTime).catch(logFailure('analytics'))
    checkUpdate().catch(logFailure('the update check'))
    task.setOnTaskStopped(followTask)
    if (!auth.isAuthenticated) return
    welcome()
    if (!usage.isInitialized) void usage.getUserCreditStatistics()
  })
  watch(
    () => auth.isAuthenticated,
    (isSignedIn) => (isSignedIn ? welcome() : resetPostHogUser()),
  )
  // The guide was opened for one account; it says nothing to the next.
  watch(
    () => credentialIdentityKey(auth.token),
    () => (ui.showSpeechShareFeatureGuide = false),
    { flush: 'sync' },
  )
}
