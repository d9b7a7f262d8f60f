/** What the task does when the service speaks, or when its connection is gone. */
import { fieldsOf } from '@shared/util/record'
import { WsAction } from '../../socket/protocol'
import { createResumeResponse } from '../lifecycle/resumeResponse'
import { createServerErrors } from '../lifecycle/serverErrors'
import { createSocketClose } from '../lifecycle/socketClose'
import { createStartResponse } from '../lifecycle/startResponse'
import { createTaskRun } from '../lifecycle/taskRun'
import { createUnaskedHalt } from '../lifecycle/unaskedHalt'
import { keywordAssistantPort as keywords } from '../ports'
import { createSystemNotificationHandler } from '../reconnect/systemNotifications'
import { taskApi } from '../requests/taskApi'
import type { LineListener } from './line'
import type { OperationParts, TaskOperations } from './operations'

export interface ReactionParts extends OperationParts {
  operations: TaskOperations
}

/**
 * Turns the finished parts into what `line.listen` expects. Until the result is handed over there,
 * a close answers false and no handler is registered.
 */
export function createTaskReactions(parts: ReactionParts): LineListener {
  const { session, choice, line, sound, speech, results, ending, operations } = parts
  const { task, account, notices, dialogs } = session
  /** What each reaction works with. */
  const common = {
    task,
    notices,
    keywords,
    connection: line.connection,
    reconnect: operations.reconnect,
    report: line.report,
    reportPauseReason: line.reportPauseReason,
    pauseSpeech: speech.pauseAll,
    startVoiceClone: speech.startVoiceClone,
    failPendingVoiceClone: speech.failPendingVoiceClone,
    handleError: ending.handleError,
    showAutoPause: dialogs.showAutoPause,
    activeDiarizationEnabled: results.activeDiarizationEnabled,
    runTask: createTaskRun({
      ...sound,
      clock: session.clock,
      applyParagraphPolicy: results.applyParagraphPolicy,
      applyResolvedModel: choice.model.applyResolvedModelState,
      demotePipeline: sound.pipeline.demoteWhenIneligible,
    }),
  }

  const handleStartResponse = createStartResponse({
    ...common,
    observer: operations.startObserver,
    isSoundInWorker: line.socket.isWorkerTransportEnabled,
    // Only the id is passed on, so further arguments are dropped and the stop goes out without
    // options.
    stopOnService: (taskId) => taskApi.stopTask(taskId),
    reportStarted: ending.events.started,
  })
  const handleResumeResponse = createResumeResponse(common)
  const handleSystemNotification = createSystemNotificationHandler({
    ...common,
    model: choice.model,
    // A restart that the service brings about must not wait for an answer from the person, so the
    // multi-target question is skipped.
    startAgain: () => operations.unobserved.startTransTask({ skipMultiTargetConfirm: true }),
    endTask: () => ending.endTask({ preserveActiveModelCode: true }),
    endAndTell: () =>
      ending.endByService('oversized_credit_delta_restart', notices.text('transRecord.taskAlreadyEnded')),
    refreshLists: ending.events.refresh,
    showNotice: (message, look) => notices.show(message, 'warning', look),
  })

  const onClosed = createSocketClose({
    ...common,
    noteUnconfirmedSound: sound.loss.noteUnconfirmed,
    isAsking: parts.launch.link.isAsking,
    // Read at the moment of the close, as the sign-in can have lapsed while the connection stood.
    isSignedIn: () => account.auth.isAuthenticated,
    askToSignInAgain: dialogs.askToSignInAgain,
    // With `void` the handling of the close goes on at once and doesn't wait for the audio to be
    // retained.
    retainAudioForReconnect: () => void sound.source.retainAndroidTaskAudioForReconnect(),
    endTask: ending.endTask,
    suspendKeywords: () => keywords.suspend(),
    describeVoiceClone: speech.describeVoiceClone,
  })
  // Gets `onClosed` itself and not `line.treatAsClosed`, so it works without the line having a
  // listener yet. For that it has to be made after `onClosed`.
  const unlessUnasked = createUnaskedHalt({ ...common, treatAsClosed: onClosed })

  // The handlers of the results are spread first, so an entry below them with the same action
  // takes their place.
  return {
    onClosed,
    handlers: {
      ...results.handlers,
      // `void` makes the handler return nothing, so the dispatcher has no promise to wait for.
      [WsAction.START_RESPONSE]: (data) => void handleStartResponse(data),
      [WsAction.RESUME_RESPONSE]: (data) => void handleResumeResponse(data),
      [WsAction.PAUSE_RESPONSE]: unlessUnasked(operations.handlePauseResponse),
      [WsAction.STOP_RESPONSE]: unlessUnasked((data) => {
        // The stage is noted before the confirmation sees the data, so whatever the confirmation
        // sets off comes later in the trace. A response with another status, `running` for
        // example, reaches the confirmation without a stage.
        if (fieldsOf(data).status === 'idle') operations.noteStopAnswered()
        ending.confirmation.handleStopResponse(data)
      }),
      [WsAction.ERROR]: createServerErrors({ ...common, confirmation: ending.confirmation, taskEnd: ending }),
      [WsAction.SYSTEM_NOTIFICATION]: handleSystemNotification,
    },
  }
}
