/** How a task ends on this side, whoever ended it: everything that belonged to it goes. `stop.ts` tells the service. */
import { t } from '@/locales'
import type { TaskChoice } from '../choice'
import type { TaskConnection } from '../connection/taskConnection'
import { phoneTaskAudioPort as phone } from '../phonePort'
import type { TaskResults } from '../results'
import type { TaskSession } from '../session'
import type { TaskSound } from '../sound/taskSound'
import type { TaskSpeech } from '../speech/taskSpeech'
import type { TaskId } from '../types'
import { createTaskEvents } from './taskEvents'

type EndReason =
  | 'task_already_completed'
  | 'task_deleted'
  | 'speech_share_suspend_timeout'
  | 'oversized_credit_delta_restart'

/** What a clean-up leaves as it is. */
interface KeptAfterTask {
  preserveActiveModelCode?: boolean
}

/** Tells the service, as soon as it can be reached. */
type SendEnd = (id: TaskId, accountId: number | string | null) => void

export function createTaskEnding(
  session: TaskSession,
  choice: TaskChoice,
  connection: TaskConnection,
  { capture, evidence, pipeline }: TaskSound,
  speech: TaskSpeech,
  { transcript, speakers, activeDiarizationEnabled, applyParagraphPolicy }: TaskResults,
) {
  const { task, workspace, clock, notices } = session
  const events = createTaskEvents(session, choice)
  let sendEnd: SendEnd = () => {}

  function abortPhoneStart(): void {
    phone
      .abortPendingStart()
      .catch((error: unknown) => console.warn('[TransRecord] giving up the broadcast failed:', error))
  }

  /**
   * Ends a task here that the service would go on with, taking the person's time. Only a presentation that has begun
   * can be taken up again.
   */
  function giveUp(endHere: () => void): void {
    const id = task.currentTaskId.value
    const accountId = workspace.accountId()
    const isLeftOpen = choice.selection.speechShareModeEnabled.value && task.taskStatus.value !== 'starting'
    endHere()
    if (id !== null && !isLeftOpen) sendEnd(id, accountId)
  }

  /** The common exit of a task that failed where nobody waits for the failure. */
  function handleError(message: string): void {
    abortPhoneStart()
    console.error('handleError:', message)
    events.failed()
    evidence.end('task_error')
    giveUp(() => {
      task.moveTo('idle')
      clock.stopTimer()
      task.currentTaskId.value = null
    })
    capture.stop()
    notices.fail(message)
  }

  /** Resets everything that belongs to one task, but neither its status nor its id. */
  function cleanupTransTask({ preserveActiveModelCode }: KeptAfterTask = {}): void {
    abortPhoneStart()
    evidence.end('cleanup')
    transcript.clearTranscript()
    speakers.resetSpeakers()
    activeDiarizationEnabled.value = null
    applyParagraphPolicy(undefined)
    evidence.endPageDiagnostics()
    pipeline.reset()
    if (!preserveActiveModelCode) choice.model.reset()
    clock.reset()
    speech.reset()
  }

  /** The task is over, in whatever way: its clock and its microphone stop, and its id is gone. */
  function endTask(kept?: KeptAfterTask): void {
    task.endPhase()
    task.moveTo('idle')
    clock.stopTimer()
    capture.stop()
    cleanupTransTask(kept)
    task.currentTaskId.value = null
  }

  /** The service has ended the task by itself. What was recorded and learnt of it is kept. */
  function endByService(reason: EndReason, message: string): void {
    console.warn(`[TransRecord] the service ended the task: ${reason}`)
    if (reason !== 'task_deleted') events.endedByService()
    endTask()
    speech.pauseAll()
    connection.close(reason)
    events.refresh()
    notices.end(message)
  }

  return {
    events,
    sendEnd: (...end: Parameters<SendEnd>): void => sendEnd(...end),
    setSendEnd(send: SendEnd): void {
      sendEnd = send
    },
    giveUp,
    handleError,
    cleanupTransTask,
    endTask,
    endByService,
    /** The presentation was paused for too long, and the service has closed it. */
    applySpeechShareSuspendTimeoutEnd(): boolean {
      if (task.taskStatus.value === 'idle' || task.taskStatus.value === 'stopping') return false
      endByService('speech_share_suspend_timeout', t('speechShare.hostSuspendTimeoutEnded'))
      return true
    },
  }
}
