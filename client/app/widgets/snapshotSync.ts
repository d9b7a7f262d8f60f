/** When the widgets get a new snapshot. */
import { watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { useTransTaskStore } from '@/features/records'
import { getCurrentLocale } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { useUserTimeCreditStore } from '@/realtime/usage'
import { readAccountScope } from './accountScope'
import { widgetPlugin } from './plugin'
import { createScopedSnapshotWriter } from './scopedWriter'
import { loadWidgetSnapshot, type WidgetScope } from './snapshot'

const DEBOUNCE_MS = 500
const REFRESH_INTERVAL_MS = 60_000
/** The service settles the used time and names the record a while after a task's end. */
const AFTER_TASK_MS = [1500, 5000, 15_000, 45_000]

let isStarted = false

const isVisible = (): boolean => document.visibilityState === 'visible'

function readWidgetScope(): WidgetScope | null {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  // A missing user ID counts as signed out, and the null makes the writer clear the widgets. Once
  // the ID arrives, the account scope changes and the snapshot is loaded.
  if (!auth.isAuthenticated || !auth.user?.id) return null
  return { enterpriseId: account.isEnterpriseContext ? account.currentEnterpriseAccountId : null }
}

function watchContent(onChange: () => void): void {
  const task = useTransRecordStore()
  const usage = useUserTimeCreditStore()
  const records = useTransTaskStore()
  // The languages are joined to text, so a new array with the same content starts no refresh.
  watch(
    [
      () => usage.creditStatistics,
      () => records.refreshTrigger,
      () => task.taskStatus,
      () => task.activeTransLangList.join('|'),
      () => task.isSingleChannel,
      () => task.localTranslationMode,
      () => task.speechShareModeEnabled,
      getCurrentLocale,
    ],
    onChange,
  )
}

function refreshAfterTasks(refresh: () => unknown): void {
  const task = useTransRecordStore()
  watch(
    [() => task.taskStatus, readAccountScope],
    ([status, scope], [statusBefore], onCleanup) => {
      // Only the step from `stopping` to `idle` counts as a task's end. The `sync` below matters
      // here: a batched watch could see `running` turn into `idle` and miss it.
      if (!scope || statusBefore !== 'stopping' || status !== 'idle') return
      const timers = AFTER_TASK_MS.map((delayMs) => setTimeout(refresh, delayMs))
      // A new task or account ends the series: a task started after 10 seconds cancels the
      // refreshes at 15 and 45.
      onCleanup(() => timers.forEach(clearTimeout))
    },
    { flush: 'sync' },
  )
}

export function startWidgetSnapshotSync(): void {
  const plugin = widgetPlugin()
  if (isStarted || !isNativeFeatureSupported(NATIVE_FEATURE.IOS_WIDGET_DATA_SYNC)) return
  if (!plugin?.syncWidgetSnapshot) return
  isStarted = true
  const writer = createScopedSnapshotWriter(loadWidgetSnapshot, (snapshot) =>
    plugin.syncWidgetSnapshot?.({ snapshot }),
  )
  let timer: ReturnType<typeof setTimeout> | undefined

  function refreshSoon(): void {
    clearTimeout(timer)
    // Visibility is asked when the timer fires, so a page hidden within the half second loads
    // nothing.
    timer = setTimeout(() => isVisible() && void writer.refresh(), DEBOUNCE_MS)
  }

  function followAccount(): void {
    // A waiting refresh is dropped, since `setScope` loads by itself.
    clearTimeout(timer)
    void writer.setScope(readWidgetScope())
  }

  // With `sync` the old account's snapshot is outdated at once. The immediate run gives the writer
  // its first scope; until then a refresh would only write null.
  watch(readAccountScope, followAccount, { immediate: true, flush: 'sync' })
  watchContent(refreshSoon)
  // Passed without the debounce, so these refreshes run on a hidden page too.
  refreshAfterTasks(writer.refresh)
  const refreshIfVisible = (): void => void (isVisible() && refreshSoon())
  document.addEventListener('visibilitychange', refreshIfVisible)
  window.addEventListener('online', refreshSoon)
  // Goes through the same debounce, so triggers that coincide end in one load.
  setInterval(refreshIfVisible, REFRESH_INTERVAL_MS)
}
