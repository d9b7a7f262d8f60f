/*
 * Decides whether the control is visible, what it is called and what a press does, from phone
 * mode, the task's presentation switch and the presentation port. Joining comes before sharing in
 * the label as in the press, so the words match the action when both are possible.
 */
import { computed, ref } from 'vue'
import { loadDialog } from '@/kit/loadLater'
import { usePhoneModeStore } from '@/features/call'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort } from '../ports'

export const JoinRoomDialog = loadDialog(() =>
  import('@/features/share').then(({ SpeechShareJoinRoomDialog }) => SpeechShareJoinRoomDialog),
)

/** One control joins a call or a presentation, or shares the one that runs. */
export function useShareControl() {
  const isJoinDialogOpen = ref(false)
  const task = useTransRecordStore()
  const phoneMode = usePhoneModeStore()

  const joinsCall = computed(() => phoneMode.enabled && !phoneMode.isBusy)
  const isVisible = computed(() => task.speechShareModeEnabled || joinsCall.value)
  const isLive = computed(() => task.speechShareModeEnabled && presentationPort.session() !== null)
  // A share that is missing counts as well, so the dialog can be reached without a session.
  const shares = computed(
    () => isLive.value || (task.speechShareModeEnabled && presentationPort.isShareMissing()),
  )
  // A live session rules out joining another presentation, and the press then shares the running
  // one.
  const joins = computed(
    () => joinsCall.value || (task.speechShareModeEnabled && !isLive.value && presentationPort.canEdit()),
  )

  const isUsable = computed(() => joins.value || shares.value)

  const label = computed(() => {
    if (!joins.value) return t('speechShare.shareLink')
    return t(phoneMode.enabled ? 'callLink.joinTitle' : 'speechShare.joinRoomTitle')
  })

  function press(): void {
    // Does nothing when there is neither something to join nor something to share, which is when
    // `isUsable` is false.
    if (joins.value) isJoinDialogOpen.value = true
    else if (shares.value) presentationPort.openShareDialog()
  }

  return { isJoinDialogOpen, isVisible, isLive, isUsable, joins, label, press }
}
