import { computed, ref } from 'vue'
import { t } from '@/locales'
import { callModePort, presentationPort } from '../ports'

/** One control joins a call or a presentation, or shares the one that runs. */
export function useShareControl() {
  const isJoinDialogOpen = ref(false)

  const joinsCall = computed(() => callModePort.isOn() && !callModePort.isBusy())
  const isVisible = computed(() => presentationPort.isOn() || joinsCall.value)
  const isLive = computed(() => presentationPort.isOn() && presentationPort.session() !== null)
  const joins = computed(
    () => joinsCall.value || (presentationPort.isOn() && !isLive.value && presentationPort.canEdit()),
  )

  const label = computed(() => {
    if (!joins.value) return t('speechShare.shareLink')
    return t(callModePort.isOn() ? 'callLink.joinTitle' : 'speechShare.joinRoomTitle')
  })

  function press(): void {
    if (joins.value) isJoinDialogOpen.value = true
    else if (isLive.value) presentationPort.openShareDialog()
  }

  return { isJoinDialogOpen, isVisible, isLive, joins, label, press }
}
