import { refDebounced } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import type { IconName } from '@/kit'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { type CallState, isBeingRestored } from '../runtime/state'

const JOINED_NOTICE_MS = 3000
/** Another microphone usually takes over at once. */
const MICROPHONE_CHANGE_MS = 500

/** Without an icon something is being waited for. */
interface Notice {
  icon?: IconName
  text: string
}

/** What the panels say of the other side and of the connection. */
export function usePeerPresence(call: CallState, peerName: () => string) {
  const wasSeen = ref(false)
  let joinedNotice: { close(): void } | undefined

  const isPresent = computed(() => !call.terminalState && call.peerState === 'connected')

  watch(
    () => call.peerState,
    (state) => (wasSeen.value = state === 'waiting' ? wasSeen.value : state !== 'unknown'),
    { immediate: true },
  )
  watch(
    () => call.peerState === 'connected' && peerName().trim() !== '',
    (hasJoined) => {
      if (!hasJoined || call.isPeerAnnounced) return
      call.isPeerAnnounced = true
      const message = t('callLink.peerJoinedCall', { name: peerName() })
      joinedNotice = toast.success({ message, duration: JOINED_NOTICE_MS, showClose: false })
    },
    { immediate: true },
  )
  onScopeDispose(() => joinedNotice?.close())

  return {
    isPresent,
    status: computed(() => {
      if (isPresent.value) return peerName()
      return t(wasSeen.value ? 'callLink.peerDisconnected' : 'callLink.peerNotJoined')
    }),
    /** The other side was there when the line was lost. */
    isUnsure: computed(() => isPresent.value && isBeingRestored(call)),
    /** There is no microphone, for longer than a change takes. */
    isUnheard: refDebounced(
      computed(() => !call.terminalState && call.inputUnavailable),
      MICROPHONE_CHANGE_MS,
    ),
    /** One at a time: a line that is lost was often too slow just before. A muted microphone loses nothing. */
    notice: computed((): Notice | null => {
      if (call.terminalState) return null
      if (isBeingRestored(call)) return { text: t('callLink.networkReconnecting') }
      // The clock runs on, and so does what the call costs.
      if (call.connectionState === 'peer_left') return { icon: 'warning', text: t('callLink.peerGone') }
      if (call.connectionState === 'waiting_peer') return { text: t('callLink.stateWaitingPeer') }
      const isLosingSpeech = call.isLosingSpeech && !call.micMuted
      return isLosingSpeech ? { icon: 'warning', text: t('transRecord.uplinkDropped') } : null
    }),
  }
}
