/** The way of a task to the service: which model and address, which transport, and the request itself. */
import { WsAction } from '../../socket/protocol'
import { createServiceLink } from '../lifecycle/serviceLink'
import { phoneTaskAudioPort as phone } from '../phone'
import { createTaskRequests } from '../requests/taskRequests'
import type { TaskSpeech } from '../speech/taskSpeech'
import type { TaskChoice } from './choice'
import type { TaskLine } from './line'
import type { TaskSession } from './session'
import type { Sound } from './sound'

export function createTaskLaunch(
  { task, account, timers }: TaskSession,
  { selection, script }: TaskChoice,
  { socket, connection, registerHandlers, treatAsClosed }: TaskLine,
  { capture, pipeline, pipelineName, recording }: Sound,
  speech: TaskSpeech,
) {
  const { messages, ...requests } = createTaskRequests({
    task,
    account,
    selection,
    chineseScript: script.override,
    audioPipeline: pipelineName,
  })

  function chooseTransport(): void {
    // A microphone that stays open goes on feeding the worker, also after a change of model.
    const isFed = socket.isWorkerTransportEnabled() && capture.isOpen()
    socket.setWorkerTransportEnabled(!phone.isActive() && (isFed || pipeline.isStableUplinkActive()))
  }

  const link = createServiceLink({
    ...requests,
    task,
    timers,
    connection,
    phone,
    phoneRecording: recording.describeForPhone,
    freezeCapturePipeline: pipeline.freezeCapturePipelineForTask,
    chooseTransport,
    setupWsEventHandlers: registerHandlers,
    send: (action, data) => socket.send(action === 'start' ? WsAction.START : WsAction.RESUME, data),
    syncSpeech: speech.syncToOwner,
    treatAsClosed,
  })
  return { messages, link }
}

export type TaskLaunching = ReturnType<typeof createTaskLaunch>
