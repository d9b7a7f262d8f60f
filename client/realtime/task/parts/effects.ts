/** What follows by itself: from a change of status, of person, of network, or of the sound. */
import { onScopeDispose } from 'vue'
import { tokenIdentity } from '@/core/credentials'
import { clearSpeechShareOwnerEndpoints } from '../../launch/ownerEndpoints'
import { taskNotifications } from '../../notices/noticeToast'
import { watchAudioConflicts } from '../effects/audioConflict'
import { createCaptureFailure } from '../effects/captureFailure'
import { loadFirstCatalogues } from '../effects/firstCatalogues'
import { createKeepAwake } from '../effects/keepAwake'
import { watchListening } from '../effects/listening'
import { createSessionReset } from '../effects/sessionReset'
import { watchStatusEffects } from '../effects/statusEffects'
import { phoneTaskAudioPort as phone } from '../phone'
import { keywordAssistantPort as keywords } from '../ports'
import { watchNetworkRecovery } from '../reconnect/networkRecovery'
import type { createResumables } from '../resumable/resumables'
import type { ReactionParts } from './reactions'

export interface EffectParts extends ReactionParts {
  resumables: ReturnType<typeof createResumables>
}

/**
 * Call it inside an active Vue effect scope, such as a component's setup or a store: the clean-up
 * at the end hangs on that scope, and without one it would never run.
 */
export function watchTaskEffects(parts: EffectParts): void {
  const { session, choice, line, sound, speech, results, ending, operations, resumables } = parts
  const { task, account, audio, notices, dialogs } = session
  const { connection, socket } = line

  watchListening({ task, pauseCapture: sound.capture.pause, pauseSpeech: speech.pauseAll })
  watchStatusEffects({
    task,
    notices,
    keywords,
    notifications: taskNotifications,
    noticeScope: account.noticeScope,
    observeStatus: operations.observeStatus,
    setKeptAwake: createKeepAwake(),
    dialogs,
    // Clears the task first and closes the connection after it, so the close comes when no task is
    // left to be treated as interrupted.
    dropOrphan() {
      ending.endTask()
      connection.close('task_lost')
    },
    // Clears what belongs to the task that was just left: its unsent end, a reconnect still
    // planned, the account context held for it and the main target. The current id is read at this
    // moment and may be null.
    onIdle() {
      operations.unsentEnd.withdraw(task.currentTaskId.value)
      operations.reconnect.cancelAutoReconnect()
      session.workspace.releaseTaskAccountContext()
      results.mainTarget.reset()
    },
  })
  createSessionReset({
    // Read through a function, so that the token in force at the time is seen, not the one from
    // when the effects were set up.
    token: () => account.auth.token,
    identityOf: tokenIdentity,
    connection,
    phone,
    cancelResumableCheck: resumables.cancel,
    forgetChineseScript() {
      choice.script.override.value = null
    },
    closeDialogs: dialogs.closeAll,
    // Every status but idle counts as having a task, so also one that is starting, paused or
    // stopping.
    hasTask: () => task.taskStatus.value !== 'idle',
    isSigningOut: () => account.auth.isSigningOut,
    askToSignInAgain: dialogs.askToSignInAgain,
    endTask: ending.endTask,
    forgetSpeechLoss: sound.loss.forget,
    // The address is kept in two places, the selection and the launch endpoints. Both are cleared
    // together, so that neither outlives the person it was resolved for.
    forgetOwnerEndpoints() {
      choice.selection.resolvedWsUrl.value = ''
      clearSpeechShareOwnerEndpoints()
    },
  })
  watchNetworkRecovery({
    task,
    socket,
    connection,
    phone,
    noteSpeechLoss: sound.loss.note,
    treatAsClosed: line.treatAsClosed,
  })
  watchAudioConflicts({
    task,
    // This and the lost input are handed over as functions, because both change while the watcher
    // lives.
    isPreparingVoice: () => speech.voiceClone.isVoiceCloneActionAwaitingResponse.value,
    isInputLost: () => audio.isInputLost,
    pauseTransTask: operations.pauseTransTask,
    explain: dialogs.showAudioConflict,
  })
  // Pauses through `operations.unobserved`, whereas the audio conflict above goes through
  // `operations.pauseTransTask`. Keep the two apart when changing either.
  const handleCaptureFailure = createCaptureFailure({
    task,
    connection,
    notices,
    pipeline: sound.pipelineName,
    pauseTransTask: operations.unobserved.pauseTransTask,
    pauseCapture: sound.capture.pause,
  })
  // The handler's promise is dropped on purpose, as the listener has nobody to wait for it.
  audio.setRealtimePcmCaptureErrorListener((error) => void handleCaptureFailure(error))
  // The selection is matched with the catalogue first, so that the language check after it sees
  // the languages that are really selected.
  void loadFirstCatalogues(() => {
    choice.selection.reconcileSelectionWithCatalog()
    speech.players.checkLanguageSupport()
  })
  // Takes the listener off again, so that a capture error arriving later can't act on a task whose
  // scope is gone.
  onScopeDispose(() => {
    audio.setRealtimePcmCaptureErrorListener(null)
    socket.cleanup()
  })
}
