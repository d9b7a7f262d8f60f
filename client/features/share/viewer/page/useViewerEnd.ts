/** The end of a share for its viewer: the wait for the record, and the way to it or back home. */
import { computed, ref, watch } from 'vue'
import { useRouter } from 'vue-router'
import { useAccountContextStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { SpeechShareViewer } from '../useSpeechShareViewer'
import { isViewerFinalizing, resolveViewerDialogKind } from './dialogRules'
import { useViewerFinalizingOverlay } from './useViewerFinalizingOverlay'

export function useViewerEnd(viewer: SpeechShareViewer) {
  const { session, invalidShare, awaitingEndedRecordGrant } = viewer
  const account = useAccountContextStore()
  const router = useRouter()
  // Handed out writable, so the page can set it. It turns 'unavailable' into 'none' but can't hide
  // a record, which resolveViewerDialogKind looks for first.
  const staysOnPage = ref(false)
  const isRefreshing = ref(false)

  const finalizing = computed(() => isViewerFinalizing(session.value?.status, awaitingEndedRecordGrant.value))
  const dialogKind = computed(() =>
    resolveViewerDialogKind({
      session: session.value,
      invalidShare: invalidShare.value,
      awaitingEndedRecordGrant: awaitingEndedRecordGrant.value,
      dismissedUnavailableDialog: staysOnPage.value,
    }),
  )
  // The restart is kept out of the returned overlay, because only a refresh that got an answer may
  // begin a new waiting period.
  const { restartAfterUserRefresh, ...overlay } = useViewerFinalizingOverlay({
    finalizing,
    onTimedOut: () => viewer.setFinalizingTerminalPollingFast(false),
  })

  // A second call during a refresh does nothing. Without an answer the polling pace and the
  // overlay stay as they are; with one, fast polling resumes and the overlay gets its full 30
  // seconds again, if the share is still finalizing.
  async function refresh(): Promise<void> {
    if (isRefreshing.value) return
    isRefreshing.value = true
    const isAnswered = await viewer.refreshPublicSessionNow()
    isRefreshing.value = false
    if (!isAnswered) return void toast.error(t('speechShare.viewerConnectionError'))
    viewer.setFinalizingTerminalPollingFast(true)
    restartAfterUserRefresh()
  }

  function openRecord(): void {
    if (account.isEnterpriseContext) {
      account.switchToPersonal()
      toast.info(t('speechShare.sharedRecordPersonalContextTip'))
    }
    // Replacing the history entry keeps the back button from leading to the ended share.
    void router.replace({
      name: RouteName.TRANS_TASK,
      params: { region: getCurrentRegion() },
      query: { from: 'translation-end', sharedGrantId: String(session.value?.recordGrantId) },
    })
  }

  // Runs only when the kind changes, so closing the dialog, which makes it 'none', doesn't connect
  // again.
  watch(dialogKind, (kind) => kind === 'unavailable' && viewer.disconnect())

  return { finalizing, dialogKind, staysOnPage, isRefreshing, ...overlay, refresh, openRecord }
}
