/** Another person, another region or nobody is signed in: the task of before is over at once. */
import { watch } from 'vue'
import { tokenIdentity } from '@/core/credentials'
import { clearSpeechShareOwnerEndpoints } from '../../launch/ownerEndpoints'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'

function isSamePerson(before: string, now: string | null): boolean {
  const old = tokenIdentity(before)
  const current = now ? tokenIdentity(now) : null
  if (current?.userId == null) return false
  return String(current.userId) === String(old?.userId) && current.region === old?.region
}

export function followUser(
  { session, choice, connection, sound, results, ending }: TaskParts,
  cancelResumableCheck: () => void,
): void {
  const { auth } = session.account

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
      resetSession()
      if (auth.isSigningOut) sound.loss.forget()
      if (!isCutOff) return
      // What was said may be kept in sight, with a way to the sign-in beside it. A dialog would cover it.
      if (results.transcript.sentenceList.value.length > 0) session.dialogs.sayLoginExpired()
      else session.dialogs.askToSignInAgain()
    },
    { flush: 'sync' },
  )
}
