/** How a task ends: by a failure, by the service, or by a stop, which is told to the rest of the client. */
import { WsAction } from '../../socket/protocol'
import { createTaskEvents } from '../effects/taskEvents'
import { createWsStopController } from '../lifecycle/stopConfirmation'
import { createTaskEnd } from '../lifecycle/taskEnd'
import { createTaskReset } from '../lifecycle/taskReset'
import { phoneTaskAudioPort as phone } from '../phone'
import { localRecordingsPort, personalizationPort, recordsPort } from '../ports'
import type { TaskSpeech } from '../speech/taskSpeech'
import type { TaskChoice } from './choice'
import type { TaskLine } from './line'
import type { TaskResults } from './results'
import type { TaskSession } from './session'
import type { Sound } from './sound'

/**
 * The order of creation matters: the reset is given functions of both the events and the
 * confirmation, and the end by the service is given the reset's `endTask`. Moving one above what
 * it needs would read a constant before it is set.
 */
export function createTaskEnding(
  { task, account, clock, notices, timers }: TaskSession,
  { selection, activeModel, model }: TaskChoice,
  { socket, connection }: TaskLine,
  { capture, evidence, pipeline }: Sound,
  speech: TaskSpeech,
  { transcript, speakers, activeDiarizationEnabled, applyParagraphPolicy }: TaskResults,
) {
  const events = createTaskEvents({
    task,
    account,
    clock,
    selection,
    activeModel,
    records: recordsPort,
    recordings: localRecordingsPort,
    personalization: personalizationPort,
  })
  const confirmation = createWsStopController({
    timers,
    // The controller gets only this function, not the socket, so the choice of action stays here.
    sendStop: (stop) => socket.send(WsAction.STOP, stop),
    // Silences both directions: the microphone is stopped, while speech is merely paused.
    quiet() {
      capture.stop()
      speech.pauseAll()
    },
  })
  const reset = createTaskReset({
    task,
    activeDiarizationEnabled,
    // Called without a policy, so nothing chosen for the finished task is carried into the next.
    resetParagraphPolicy: () => applyParagraphPolicy(undefined),
    phone,
    evidence,
    clock,
    capture,
    notices,
    clearTranscript: transcript.clearTranscript,
    resetSpeakers: speakers.resetSpeakers,
    resetPipeline: pipeline.reset,
    forgetModel: model.reset,
    resetSpeech: speech.reset,
    clearPendingStop: confirmation.clearPendingWsStopRequest,
    reportFailed: events.failed,
  })
  const byService = createTaskEnd({
    task,
    connection,
    pauseSpeech: speech.pauseAll,
    endTask: reset.endTask,
    notices,
    keepResults: events.endedByService,
    refreshLists: events.refresh,
  })
  // The events and the confirmation keep their own names, while the functions of the other two lie
  // directly on the result, which is why callers write `ending.endTask`. Should both bring the
  // same name, the one from `byService` wins.
  return { events, confirmation, ...reset, ...byService }
}

export type TaskEnding = ReturnType<typeof createTaskEnding>
