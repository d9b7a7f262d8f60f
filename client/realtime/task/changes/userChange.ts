/** Another person, another region or nobody is signed in: the task of before is over at once. */
import { watch } from 'vue'
import { tokenIdentity } from '@/core/credentials'
import { useTextWithoutRecordStore } from '@/core/ending'
import { clearSpeechShareOwnerEndpoints } from '../../launch/ownerEndpoints'
import { identityOf } from '../account'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'

function isSamePerson(before: string, now: string | null): boolean {
  const old = tokenIdentity(before)
  const current = now ? tokenIdentity(now) : null
  if (current?.userId == null) return false
  return String(current.userId) === String(old?.userId) && current.region === old?.region
}

export function followUser(
  parts: TaskParts,
  { keepCutOffEnd }: Pick<TaskOperations, 'keepCutOffEnd'>,
  cancelResumableCheck: () => void,
): void {
  const { session, choice, connection, sound, ending } = parts
  const { auth } = session.account
  const texts = useTextWithoutRecordStore()

  function resetSession(): void {
    choice.script.override.value = null
    cancelResumableCheck()
    session.dialogs.closeAll()
    ending.endTask()
    connection.close('auth_session_changed')
    phone.forget()
    choice.selection.resolvedWsUrl.value = ''
    clearSpeechShareOwnerEndpoints()
  }

  watch(
    () => auth.token,
    (now, before) => {
      if (!before || isSamePerson(before, now)) return
      const isCutOff = !now && session.task.taskStatus.value !== 'idle' && !auth.isSigningOut
      const keptBefore = texts.kept
      keepCutOffEnd(identityOf(before))
      resetSession()
      const isOwnerHere = !now && auth.ownerKey !== null
      // A task that is cut off has one reason. Whose session expires later may still want to know what it lost.
      if (isCutOff || !isOwnerHere) sound.loss.forget()
      // The text of this task has the reason and the way to the sign-in beside it. A dialog would cover it.
      const isTold = isOwnerHere && texts.kept !== keptBefore && !texts.hasOnlyCopy
      if (isCutOff && !isTold) session.dialogs.askToSignInAgain()
    },
    { flush: 'sync' },
  )
}
