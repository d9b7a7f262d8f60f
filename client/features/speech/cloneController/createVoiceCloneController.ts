/** Keeps the client's view of the user's cloned voice in step with the service and the running task. */
import { computed } from 'vue'
import { createLatest } from '@shared/util/latest'
import { voiceCloneApi } from '@/realtime/speech'
import type { VoiceCloneContext, VoiceCloneController } from '@/realtime/task'
import { createCloneEnabling } from './cloneEnabling'
import { createCloneStatus, identityOf } from './cloneStatus'
import { createCloneSwitches } from './cloneSwitches'
import { createCloneWait } from './cloneWait'

export function createVoiceCloneController(context: VoiceCloneContext): VoiceCloneController {
  const switches = createCloneSwitches(context)
  const wait = createCloneWait(context.ttsSoundList)
  const status = createCloneStatus(context, switches, wait)
  const enabling = createCloneEnabling(context, switches, wait)
  /** Counts tasks and users: a reset ends only the wait that it began. */
  let runtime = 0
  /** Each connection of a task starts the clone once, however late the service tells that there is one. */
  const latestStart = createLatest()

  /** Nothing is changed before the service has agreed, so a failure has nothing to put back. */
  async function resetVoiceClone({ showError = true } = {}): Promise<'action_success' | 'action_failed'> {
    const { provider, hasClone } = switches.clone()
    if (wait.exposed.isVoiceCloneActionAwaitingResponse.value || !hasClone) return 'action_failed'
    const [identity, began] = [identityOf(context), runtime]
    wait.beginReset()
    try {
      await voiceCloneApi.reset(provider, undefined, showError)
      if (identity !== identityOf(context)) return 'action_failed'
      status.dropAnswers()
      switches.forgetClone()
      if (context.serverTtsOwnerActive.value) context.syncAllTtsConfigToServer(false)
      return 'action_success'
    } catch (error) {
      console.warn('[TransRecord] the cloned voice was not reset:', error)
      return 'action_failed'
    } finally {
      if (began === runtime) wait.end()
    }
  }

  async function findCloneAndStart(failureLog: string): Promise<void> {
    const began = runtime
    const isLatest = latestStart.begin()
    try {
      await status.exposed.refreshVoiceCloneStatus()
    } catch (error) {
      return console.warn('[TransRecord] voice clone status not loaded:', error)
    }
    if (isLatest() && began === runtime && context.taskStatus.value === 'running') {
      enabling.startVoiceCloneForCurrentMode(failureLog)
    }
  }

  return {
    ...wait.exposed,
    ...status.exposed,
    ...enabling,
    startVoiceCloneForCurrentMode(failureLog) {
      latestStart.cancel()
      // On without a clone: the service was out of reach when the client asked whether there is one.
      if (!switches.clone().hasClone && switches.isAnyOn()) void findCloneAndStart(failureLog)
      return enabling.startVoiceCloneForCurrentMode(failureLog)
    },
    speechShareVoiceCloneReady: computed(
      () => switches.currentScope() !== 'panel' && switches.eligibility().isReady,
    ),
    // The service keeps the clone for the task, whichever language is broadcast.
    maybeStartLocalMultiTargetVoiceClone: () => {},
    resetVoiceClone,
    resetVoiceCloneLocally(): void {
      switches.forgetClone()
      wait.end()
    },
    resetVoiceCloneRuntimeState(): void {
      runtime += 1
      status.reset()
      // Also when the user changes outside a task, where nobody else would wake the players.
      wait.end()
    },
  }
}
