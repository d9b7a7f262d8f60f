/** Speech that is under way, as one panel shows and rules it: interrupting, and catching up. */
import { computed, onScopeDispose, ref, watch } from 'vue'
import { usePersistentToast } from '@/kit'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import type { ViewerPlaybackController } from './panelProps'
import type { PanelState } from './usePanelState'

/**
 * The part of a viewer's controller that a host can offer too, so that the code below reads both
 * alike.
 */
type Playback = Pick<
  ViewerPlaybackController,
  'isPlaybackInterruptible' | 'ttsBehindLatest' | 'ttsBacklogCount' | 'interrupt' | 'jumpToLatest'
>

/**
 * Getters, not values copied once: each read goes back to the task and the panel, so computed
 * values built on them stay current.
 */
function hostPlayback(panel: PanelState, isLocked: () => boolean): Playback {
  const task = useTransRecordStore()
  const own = () => task.getTtsSound(panel.props.index)
  const canInterrupt = (player: 0 | 1): boolean => task.getTtsSound(player).isPlaybackInterruptible.value
  return {
    // The order decides. A lock beats everything; a presenter asks for any broadcast; a
    // multi-target task has its speech in player 0; a single panel answers for both players, and
    // one of two panels only for its own.
    get isPlaybackInterruptible() {
      if (isLocked()) return false
      if (panel.isPresenter.value) return task.isAnyTtsBroadcasting
      if (panel.isMultiTarget.value) return canInterrupt(0)
      return panel.isSingle.value ? canInterrupt(0) || canInterrupt(1) : canInterrupt(panel.props.index)
    },
    get ttsBehindLatest() {
      return own().ttsBehindLatest.value
    },
    get ttsBacklogCount() {
      return own().ttsBacklogCount.value
    },
    interrupt: () => (panel.isSingle.value ? task.interruptAllTts() : own().pauseTtsAudio()),
    jumpToLatest: () => own().jumpToLatest(),
  }
}

export function usePanelPlayback(panel: PanelState, isLocked: () => boolean) {
  const { props } = panel
  const task = useTransRecordStore()
  const toasts = usePersistentToast()
  const host = hostPlayback(panel, isLocked)
  // A viewer may come without a controller. Then nothing can be interrupted and there is no
  // backlog prompt.
  const playback = computed(() => (props.viewerReadonly ? props.viewerTtsPlaybackController : host))
  const isLive = computed(() =>
    props.viewerReadonly ? props.viewerPlaybackActive === true : task.taskStatus === 'running',
  )

  const isInterruptible = computed(() => playback.value?.isPlaybackInterruptible === true)
  const wasInterrupted = ref(false)
  // Speech that becomes interruptible again brings the control back. It has to be sync: if the
  // value went false and true within one tick, a batched watcher would see no change and the
  // control would stay away.
  watch(isInterruptible, (is) => is && (wasInterrupted.value = false), { flush: 'sync' })

  const toastId = `tts-backlog-${props.viewerReadonly ? 'viewer' : props.index}`
  // An empty string means no prompt. The count is part of the text, so a growing backlog runs
  // `showPrompt` again under the same toast id.
  const prompt = computed(() =>
    isLive.value && playback.value?.ttsBehindLatest
      ? t('tts.backlogJumpPrompt', { count: playback.value.ttsBacklogCount })
      : '',
  )
  // Whether this panel itself has put up the toast, which the shared id can't tell.
  let isShown = false
  function showPrompt(message: string): void {
    if (message)
      toasts.show(toastId, message, t('tts.backlogJumpAction'), () => playback.value?.jumpToLatest())
    // A viewer's second panel has the same id, and must not close what the first one shows.
    else if (isShown) toasts.close(toastId)
    isShown = message !== ''
  }
  // Immediate, for a backlog that is already there when the panel appears. The empty message on
  // disposal takes down this panel's own toast.
  watch(prompt, showPrompt, { immediate: true })
  onScopeDispose(() => showPrompt(''))

  return {
    canInterrupt: computed(() => isLive.value && isInterruptible.value && !wasInterrupted.value),
    interrupt(): void {
      // Set before the player is told, so that the control goes at once and doesn't wait for the
      // speech to stop.
      wasInterrupted.value = true
      playback.value?.interrupt()
    },
  }
}
