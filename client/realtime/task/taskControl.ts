/**
 * The operations of the task and its answers to the service, put together. Each part knows only what it
 * is given here. Some of them need each other, so they are called through the finished whole.
 */
import { fieldsOf } from '@shared/util/record'
import { isApp, isIosApp } from '@/core/platform'
import { normalizeParagraphSegmentationPolicy } from '../launch/paragraphPolicy'
import { reportWebsocketDiagnostic } from '../socket/diagnostics/reports'
import type { MessageHandler } from '../socket/dispatcher'
import { WsAction } from '../socket/protocol'
import { watchListening } from './effects/listening'
import { createSpeechLoss } from './effects/speechLoss'
import { TransError, TransErrorType } from './feedback/errors'
import { createTaskConnection } from './lifecycle/connection'
import { createPause, createPauseTimeout } from './lifecycle/pause'
import { createPreflight } from './lifecycle/preflight'
import { createResume } from './lifecycle/resume'
import { createResumeResponse } from './lifecycle/resumeResponse'
import { createServerErrors } from './lifecycle/serverErrors'
import { createSocketClose } from './lifecycle/socketClose'
import { createStart } from './lifecycle/start'
import { createStartResponse } from './lifecycle/startResponse'
import { createStop } from './lifecycle/stop'
import { createWsStopController } from './lifecycle/stopConfirmation'
import { createTaskEnd } from './lifecycle/taskEnd'
import { createTaskReset } from './lifecycle/taskReset'
import { createUnaskedHalt } from './lifecycle/unaskedHalt'
import { createServiceLink } from './lifecycle/serviceLink'
import { createTaskRun } from './lifecycle/taskRun'
import { createReconnectController } from './reconnect/reconnect'
import { createSystemNotificationHandler } from './reconnect/systemNotifications'
import { createAudioValidation } from './sound/audioValidation'
import type { TaskControlOptions } from './taskParts'
import type { TaskId } from './types'

/**
 * Wires the lifecycle of a task together: start, pause, resume, stop, reconnection and the
 * handlers for the service's answers. An operation checks the sound, sends its request through the
 * shared link or socket, and the matching response handler carries on from there; start and resume
 * responses share one runTask. The parts share the task state, the connection and the capture.
 * Construction order matters, since constants made further down can be reached from earlier parts
 * just through arrow functions that run later. Handlers are attached to the socket when the
 * service link calls setupWsEventHandlers, not during construction.
 */
export function createTaskControl<Operation>(options: TaskControlOptions<Operation>) {
  const { task, timers, socket, audio, speech, clock, notices, phone, workspace, observer, events } = options
  const { capture, evidence, pipeline, uplink } = options.sound
  const connection = createTaskConnection(socket)
  const report = reportWebsocketDiagnostic

  // Binds the observer to the start operation, so the preflight, the start and its response all
  // report under the same name.
  const startObserver = {
    stage: (name: string) => observer.stage('start', name),
    recordError: (error: unknown) => observer.recordError('start', error),
  }

  // The extra properties are spread last, so a caller can replace a standard field, such as
  // task_status when the status has already moved on.
  function reportPauseReason(reason: string, properties: Record<string, unknown> = {}): void {
    report('task_pause_reason', {
      pause_reason: reason,
      task_id: task.currentTaskId.value,
      task_status: task.taskStatus.value,
      ws_connected: socket.isConnected.value,
      ...properties,
    })
  }

  // Pauses the capture and the speech but leaves the capture open, so a resume can go on with it.
  // Stopping is left to the stop operation and its confirmation.
  function quiet(): void {
    capture.pause()
    speech.pauseAll()
  }

  /** Anything but a valid policy is the default one. */
  function applyParagraphPolicy(policy: unknown): void {
    options.paragraphSegmentationPolicy.value = normalizeParagraphSegmentationPolicy(policy)
  }

  // speechLoss is made further down, because it needs the reconnection. The arrow looks it up when
  // called; reading its method here would throw, as the constant isn't initialised yet.
  const noteUnconfirmedSound = (): void => speechLoss.noteUnconfirmed()
  const pauseTimeout = createPauseTimeout({ timers, task, quiet, noteUnconfirmedSound, reportPauseReason })
  const validateAudio = createAudioValidation(audio, timers)
  const confirmation = createWsStopController({
    timers,
    // This request carries the payload the controller passes in, while the sendStop given to
    // createStop sends the action alone.
    sendStop: (stop) => socket.send(WsAction.STOP, stop),
    quiet: () => {
      // Stops the capture instead of pausing it, so the shared quiet() can't take the place of
      // this function.
      capture.stop()
      speech.pauseAll()
    },
  })
  const { handleError, cleanupTransTask, endTask } = createTaskReset({
    task,
    activeDiarizationEnabled: options.activeDiarizationEnabled,
    // Undefined is no valid policy, so a reset brings back the default one.
    resetParagraphPolicy: () => applyParagraphPolicy(undefined),
    phone,
    evidence,
    clock,
    capture,
    notices,
    clearTranscript: options.transcript.clearTranscript,
    resetSpeakers: options.speakers.resetSpeakers,
    clearUplink: uplink.clearAll,
    resetPipeline: pipeline.reset,
    forgetModel: options.model.reset,
    resetSpeech: speech.reset,
    clearPendingStop: confirmation.clearPendingWsStopRequest,
    reportFailed: events.failed,
  })

  function chooseTransport(): void {
    // A microphone that stays open goes on feeding the worker, also after a change of model.
    const isFed = socket.isWorkerTransportEnabled() && capture.isOpen()
    // With the phone's audio active the worker is off, whatever else holds. Otherwise a worker
    // that is on stays on while the microphone is open, even if the stable uplink is inactive;
    // with the worker off or the microphone closed, the pipeline alone decides. isFed must be read
    // before this call, since it depends on the setting being replaced.
    socket.setWorkerTransportEnabled(!phone.isActive() && (isFed || pipeline.isStableUplinkActive()))
  }

  const { messages } = options.requests
  // One link serves start, resume and reconnection, and its isAsking tells the close handler
  // whether a request is under way.
  const link = createServiceLink({
    ...options.requests,
    task,
    timers,
    connection,
    phone,
    phoneRecording: options.recording.describeForPhone,
    freezeCapturePipeline: pipeline.freezeCapturePipelineForTask,
    chooseTransport,
    setupWsEventHandlers,
    // Anything but 'start' goes out as a resume.
    send: (action, data) => socket.send(action === 'start' ? WsAction.START : WsAction.RESUME, data),
    syncSpeech: speech.syncToOwner,
    // The close handler is a constant made near the end, hence the arrow; the link doesn't wait
    // for its result.
    treatAsClosed: (close) => void checkAutoPauseOnWebsocketClose(close),
  })
  // Used by resume and reconnection, which ensure the lock for a task that exists already. A start
  // takes the lock itself with lockTaskAccountContext.
  const lockWorkspace = (): void => void workspace.ensureCurrentTaskAccountContextLocked()
  // Drops the second parameter, so the start response can't pass stop options; createStop gets the
  // full function.
  const stopOnService = (taskId: TaskId) => options.stopOnService(taskId)

  const { startTransTask } = createStart<Operation>({
    task,
    audio,
    validateAudio,
    phone,
    connection,
    messages,
    link,
    lockWorkspace: workspace.lockTaskAccountContext,
    checkStart: createPreflight({
      ...options.preflight,
      taskStatus: task.taskStatus,
      stage: startObserver.stage,
      reconcileColdLaunch: () => phone.reconcileColdLaunch(),
    }),
    recordings: {
      waitForRecordingHandoff: () => options.recordings.waitForRecordingHandoff(),
      // Outside the app this is false even when a recording is open.
      isOpenInPhonePlayer: () => isApp() && options.recordings.currentId() !== null,
    },
    cleanup: () => cleanupTransTask({ preserveActiveModelCode: true }),
    pauseSpeech: speech.pauseAll,
    observer: startObserver,
  })

  const { resumeTransTask, invalidateResumeAttempt } = createResume<Operation>({
    task,
    beginTrace: observer.beginResume,
    copyCause: observer.copyCause,
    validateAudio,
    recoverInterruptedCapture: (operation) => audio.recoverInterruptedMobileCapture(operation),
    phone,
    connection,
    messages,
    link,
    recording: {
      ...options.recording,
      // Comes after the spread, so it adds to the recording options. On iOS it is true at once;
      // elsewhere it is true when the bridge has newCaptureOperation, and without a bridge the
      // comparison is undefined with undefined, which gives false.
      isDetachedWhileResuming: () =>
        isIosApp() || options.recordings.bridge()?.newCaptureOperation !== undefined,
    },
    waitForRecordingHandoff: () => options.recordings.waitForRecordingHandoff(),
    lockWorkspace,
    clearUplink: uplink.clearAll,
    // Resume and reconnection need each other, so this one is looked up at call time. The written
    // return type keeps TypeScript from having to infer the two from one another.
    isReconnecting: (): boolean => reconnect.isReconnecting(),
  })

  const reconnect = createReconnectController({
    task,
    timers,
    connection,
    messages,
    link,
    validateAudio,
    lockWorkspace,
    capture,
    pauseSpeech: speech.pauseAll,
    quiet,
    resumeTransTask: () => resumeTransTask('preserve', 'automatic_resume', 'auto_reconnect'),
    invalidateResumeAttempt,
    // With the phone's internal audio a reconnection isn't made to wait for the response.
    waitsForResponse: () => !phone.usesInternalAudio(),
    androidAudio: {
      isRetained: () => audio.isAndroidReconnectAudioRetained(),
      end: (release) => audio.endAndroidReconnectAudioRetention(release),
    },
    report,
    reportPauseReason,
    showSuccess(): void {
      // The plain success notice appears just when tell() returns false, so a user isn't given
      // both messages for one reconnection.
      if (!speechLoss.tell()) notices.success('transRecord.autoReconnectSuccess')
    },
    showFailure(cause): void {
      // The line may be back, and only the microphone gone.
      const isDeviceGone = cause instanceof TransError && cause.type === TransErrorType.DEVICE_ERROR
      // A TransError of type DEVICE_ERROR shows its own message. Another TransError, or a cause of
      // a different kind, gets the general text about the failed reconnection.
      options.showAutoPause(isDeviceGone ? cause.message : notices.text('transRecord.reconnectFailedReason'))
    },
  })
  const { cancelAutoReconnect, isReconnecting } = reconnect
  const speechLoss = createSpeechLoss({
    task,
    notices,
    isReconnecting,
    // While the phone's audio is active the socket's pings aren't consulted and the wait counts as
    // 0 ms.
    unansweredMs: () => (phone.isActive() ? 0 : socket.getUnansweredPingMs()),
  })
  watchListening({ task, isReconnecting, shutUplink: uplink.shut, pauseCapture: capture.pause })

  // Gives both halves of a pause: the operation that sends the request and the handler for its
  // answer, which is attached in setupWsEventHandlers.
  const { pauseTransTask, handlePauseResponse } = createPause({
    task,
    connection,
    sendPause: () => socket.send(WsAction.PAUSE),
    startPauseTimeout: pauseTimeout.startPauseTimeout,
    quiet,
    evidence,
    phone,
    keywords: options.keywords,
    cancelAutoReconnect,
    clearUplink: uplink.clearAll,
    reportPauseReason,
    handleError,
  })

  const { stopTransTask } = createStop({
    task,
    connection,
    confirmation,
    sendStop: () => void socket.send(WsAction.STOP),
    noteUnconfirmedSound,
    capture,
    pauseSpeech: speech.pauseAll,
    phone,
    keywords: options.keywords,
    workspace,
    cancelAutoReconnect,
    waitForSpeakerEdits: options.speakers.waitForRealtimeSpeakerOperations,
    stopOnService: options.stopOnService,
    stage: (name) => observer.stage('stop', name),
    describeTask: events.describe,
    endTask,
    // Reports the completed task first and then ends the page's sound observation under the reason
    // 'stop'.
    reportCompleted(ended) {
      events.completed(ended)
      evidence.endPageObservation('stop')
    },
    announceEnd: events.ended,
  })

  const taskEnd = createTaskEnd({
    task,
    connection,
    reconnect,
    pauseSpeech: speech.pauseAll,
    endTask,
    notices,
    keepResults: events.endedByService,
    refreshLists: events.refresh,
  })

  const runTask = createTaskRun({
    applyParagraphPolicy,
    applyResolvedModel: options.model.applyResolvedModelState,
    demotePipeline: pipeline.demoteWhenIneligible,
    clearQueues: uplink.clearQueues,
    evidence,
    clock,
    receiveFrames: options.sound.receiveFrames,
    capture,
  })
  // What the start and resume responses have in common. Sharing runTask means a change to how a
  // task gets going applies to both.
  const answers = {
    task,
    activeDiarizationEnabled: options.activeDiarizationEnabled,
    runTask,
    connection,
    keywords: options.keywords,
    notices,
    handleError,
    startVoiceClone: speech.startVoiceClone,
  }
  const handleStartResponse = createStartResponse({
    ...answers,
    observer: startObserver,
    isSoundInWorker: socket.isWorkerTransportEnabled,
    stopOnService,
    reportStarted: events.started,
  })
  const handleResumeResponse = createResumeResponse({
    ...answers,
    reconnect,
    releaseUplink: uplink.release,
    report,
  })

  const handleServerError = createServerErrors({
    task,
    connection,
    confirmation,
    reconnect,
    taskEnd,
    quiet,
    notices,
    failPendingVoiceClone: speech.failPendingVoiceClone,
    handleError,
    reportPauseReason,
    showAutoPause: options.showAutoPause,
  })

  const handleSystemNotification = createSystemNotificationHandler({
    task,
    timers,
    connection,
    quiet,
    reconnect,
    model: options.model,
    startAgain: () => startTransTask({ skipMultiTargetConfirm: true }),
    // Differs from the reconnection's resume in the last argument alone, which names what set it
    // off.
    resumeAgain: () => resumeTransTask('preserve', 'automatic_resume', 'system_notification'),
    endTask: () => endTask({ preserveActiveModelCode: true }),
    endAndTell: () =>
      taskEnd.endByService('oversized_credit_delta_restart', notices.text('transRecord.taskAlreadyEnded')),
    refreshLists: events.refresh,
    handleError,
    showNotice: (message, look) => notices.show(message, 'warning', look),
  })

  // The one handler for a lost connection. The link, unlessUnasked and users of the returned
  // object all come through here, so it has to cope with closes reported from different sides.
  const checkAutoPauseOnWebsocketClose = createSocketClose({
    task,
    reconnect,
    quiet,
    noteUnconfirmedSound,
    isAsking: link.isAsking,
    isSignedIn: options.preflight.isSignedIn,
    askToSignInAgain: options.askToSignInAgain,
    retainAudioForReconnect: () => void audio.retainAndroidTaskAudioForReconnect(),
    endTask,
    suspendKeywords: () => options.keywords.suspend(),
    failPendingVoiceClone: speech.failPendingVoiceClone,
    describeVoiceClone: speech.describeVoiceClone,
    notices,
    report,
    reportPauseReason,
  })

  const unlessUnasked = createUnaskedHalt({ task, connection, treatAsClosed: checkAutoPauseOnWebsocketClose })

  function handleStopResponse(data: unknown): void {
    // The stage is noted for an idle status alone, and before the confirmation handles the answer;
    // the confirmation gets the answer whatever its status.
    if (fieldsOf(data).status === 'idle') observer.stage('stop', 'ws_close')
    confirmation.handleStopResponse(data)
  }

  function setupWsEventHandlers(): void {
    // The results' and voices' handlers are fetched anew at each setup and spread first, so for
    // the same action the task's own handler wins.
    const handlers: Partial<Record<WsAction, MessageHandler>> = {
      ...options.messageHandlers(),
      [WsAction.START_RESPONSE]: (data) => void handleStartResponse(data),
      [WsAction.RESUME_RESPONSE]: (data) => void handleResumeResponse(data),
      [WsAction.PAUSE_RESPONSE]: unlessUnasked(handlePauseResponse),
      [WsAction.STOP_RESPONSE]: unlessUnasked(handleStopResponse),
      [WsAction.ERROR]: handleServerError,
      [WsAction.SYSTEM_NOTIFICATION]: handleSystemNotification,
    }
    for (const [action, handler] of Object.entries(handlers)) {
      // Taking the old handler off first keeps a repeated setup from handling the same message
      // twice.
      socket.off(action as WsAction)
      socket.on(action as WsAction, handler)
    }
  }

  // The spread brings in startPauseTimeout and clearPauseTimeout, which screens reach through the
  // store.
  return {
    ...pauseTimeout,
    connection,
    reconnect,
    speechLoss,
    startTransTask,
    pauseTransTask,
    resumeTransTask,
    stopTransTask,
    cleanupTransTask,
    endTask,
    quiet,
    checkAutoPauseOnWebsocketClose,
    applySpeechShareSuspendTimeoutEnd: taskEnd.applySpeechShareSuspendTimeoutEnd,
  }
}

/**
 * Naming the type argument keeps Operation in the result; a bare typeof would turn it into
 * unknown.
 */
export type TaskControl<Operation> = ReturnType<typeof createTaskControl<Operation>>
