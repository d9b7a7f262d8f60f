/*
 * Watches the host's store and turns its changes into toasts and one navigation. A record to open
 * leads to its page; after that the reason for the end is told, and the store is brought back to
 * setup. The other watchers only announce that a call is open for a guest or that the guest's
 * cloned voice has come or gone.
 */
import { watch } from 'vue'
import { useRouter } from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import { RouteName } from '@/core/routes'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { logFailure } from '../../api/failures'
import type { CallLinkHostStore } from '../store'

const READY_NOTICE_MS = 2000

/** Null when the host has ended the call. */
function explainEnd({ connectionState, endReason }: CallLinkHostStore['runtime']): string | null {
  if (connectionState !== 'ended') return null
  if (endReason === 'idle_timeout') return t('callLink.endedIdle')
  // A missing reason gets the general text too.
  return t(endReason?.startsWith('guest_') ? 'callLink.peerEndedCall' : 'callLink.callHasEnded')
}

/** What the host is told on the way, and the way from an ended call to its record. */
export function useCallNotices(host: CallLinkHostStore): void {
  const router = useRouter()

  async function openRecord(taskId: number): Promise<void> {
    // Read before the navigation, during which the runtime may change.
    const reason = explainEnd(host.runtime)
    const failure = await router.push({
      name: RouteName.TRANS_TASK,
      params: { region: getCurrentRegion() },
      query: { id: String(taskId), tab: 'summary', from: 'translation-end' },
    })
    // A navigation that was blocked or superseded leaves the ended call on screen.
    if (failure) return
    // The screen that would say it is gone.
    if (reason) toast.info(reason)
    // Another call may have begun meanwhile, and must not be reset.
    if (host.stage === 'ended') host.backToSetup()
  }

  watch(
    () => host.stage,
    (stage, before) => {
      if (stage === 'waiting' && before === 'setup' && host.session?.status === 'waiting') {
        toast.success({ message: t('callLink.connectionOpenedToast'), duration: READY_NOTICE_MS })
      }
    },
  )
  watch(
    () => host.recordToOpen,
    (taskId) => {
      if (taskId === null) return
      openRecord(taskId).catch((error: unknown) => logFailure('The record did not open', error))
    },
  )
  watch(
    () => host.runtime.peerCloneState,
    (state) => {
      if (state === 'ready') toast.info(t('callLink.peerCloneReadyToast'))
      if (state === 'off') toast.info(t('callLink.peerCloneOffToast'))
    },
  )
}
