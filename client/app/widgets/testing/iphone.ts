/** A page in an iPhone with widgets. The test sets account and task, and time stands still until it moves it. */
import { onTestFinished, vi } from 'vitest'
import { reactive } from 'vue'
import type { TaskStatus } from '@/realtime/task'
import { createPhone } from '../../../../local/phone'

/**
 * A test passes a shorter list to play a shell that lacks some features.
 */
const ALL_CAPABILITIES = [
  'ios_widget_language_sync',
  'ios_widget_data_sync',
  'ios_translation_activity',
  'ios_translation_activity_controls',
]

function createStores() {
  // Reactive, so that the services' watches follow what a test assigns.
  const task = reactive({
    currentTaskId: null as number | null,
    taskStatus: 'idle' as TaskStatus,
    isAutoReconnecting: false,
    // A paused task that is reconnecting does not stay paused; the Live Activity shows it as
    // resuming.
    get staysPaused(): boolean {
      return this.taskStatus === 'paused' && !this.isAutoReconnecting
    },
    totalElapsedTime: 12,
    activeTransLangList: ['zh-en'],
    isSingleChannel: true,
    localTranslationMode: 'pair',
    speechShareModeEnabled: false,
    pauseTransTask: vi.fn(async () => Boolean((task.taskStatus = 'pausing'))),
    resumeTransTask: vi.fn(async () => Boolean((task.taskStatus = 'resuming'))),
  })
  return {
    task,
    auth: reactive({ isAuthenticated: true, user: { id: 7 } }),
    account: reactive({
      currentContextType: 'personal',
      currentEnterpriseAccountId: null as number | null,
      get isEnterpriseContext() {
        return this.currentContextType === 'enterprise'
      },
    }),
  }
}

export async function openIphone(capabilities = ALL_CAPABILITIES) {
  const phone = createPhone('ios', capabilities)
  phone.install()
  const { auth, account, task } = createStores()
  // The -1 is no valid amount, so by default a snapshot has the used time but no remaining time.
  const getUserCreditStatistics = vi.fn(async (_options: object) => ({
    totalUsedTime: 60,
    availableTime: -1,
  }))
  const getRecent = vi.fn(async (): Promise<object[]> => [])
  // Gives each phone fresh modules. Otherwise the `isStarted` flags of an earlier test would keep
  // the services from starting again.
  vi.resetModules()
  vi.doMock('@/core/account', () => ({ useAuthStore: () => auth, useAccountContextStore: () => account }))
  vi.doMock('@/realtime/task', () => ({ useTransRecordStore: () => task }))
  vi.doMock('@/realtime/usage', () => ({
    useUserTimeCreditStore: () => ({}),
    userTimeCreditApi: { getUserCreditStatistics },
  }))
  vi.doMock('@/features/records', () => ({ useTransTaskStore: () => ({}), transTaskApi: { getRecent } }))
  // Imported after the reset, so the port connected here belongs to the same fresh modules that
  // the services use.
  const { connectPort } = await import('@/core/port')
  const { versionPort } = await import('@/core/platform')
  const running = {
    ...versionPort.running(),
    platform: 'ios',
    nativeCapabilities: phone.rovaraDir.capabilities,
  }
  connectPort(versionPort, { running: () => running })
  const services = {
    ...(await import('../languageSync')),
    ...(await import('../snapshotSync')),
    ...(await import('../activitySync')),
  }
  // The services are imported but not yet started, so their timers and `Date.now()` run on the
  // fake clock.
  vi.useFakeTimers()
  onTestFinished(() => {
    phone.remove()
    vi.useRealTimers()
  })

  return {
    ...services,
    shell: phone.rovaraDir,
    auth,
    task,
    getUserCreditStatistics,
    getRecent,
    // Even with 0 ms, promises that are already waiting get their turn.
    run: async (ms = 0): Promise<void> => void (await vi.advanceTimersByTimeAsync(ms)),
    // The two keys are set one after the other, so a `sync` watch also sees the enterprise context
    // with its ID still null.
    enterOrganisation: () =>
      Object.assign(account, { currentContextType: 'enterprise', currentEnterpriseAccountId: 30 }),
    // The ID comes first: from idle, a `sync` watch sees the new task as idle before it sees it
    // running.
    startTask: (id: number) => Object.assign(task, { currentTaskId: id, taskStatus: 'running' }),
  }
}
