/** What the person can do with a task, and how a lost connection is replaced by itself. */
import type { AudioOperationRecord } from '@/audio'
import { isApp, isIosApp } from '@/core/platform'
import { isSpeechShareReleaseEnabled } from '../../catalogue/releaseSwitch'
import { WsAction } from '../../socket/protocol'
import { createTaskObserver, observeOperations } from '../diagnostics/observedOperations'
import { createTaskDiagnostics } from '../diagnostics/taskDiagnostics'
import { ServiceRefusal, TransError, TransErrorType, userMessage } from '../feedback/errors'
import { createPause, createPauseTimeout } from '../lifecycle/pause'
import { createPreflight } from '../lifecycle/preflight'
import { createResume } from '../lifecycle/resume'
import { createStart } from '../lifecycle/start'
import { createStop } from '../lifecycle/stop'
import { createUnsentEnd, type UnsentTaskEnd } from '../lifecycle/unsentEnd'
import { phoneTaskAudioPort as phone } from '../phone'
import { keywordAssistantPort as keywords, localRecordingsPort as recordings } from '../ports'
import { createReconnectController } from '../reconnect/reconnectController'
import { createServerMove } from '../reconnect/serverMove'
import { taskApi } from '../requests/taskApi'
import type { TaskSpeech } from '../speech/taskSpeech'
import type { StopTaskOptions, TaskId } from '../types'
import type { TaskChoice } from './choice'
import type { TaskEnding } from './ending'
import type { TaskLaunching } from './launch'
import type { TaskLine } from './line'
import type { TaskResults } from './results'
import type { TaskSession } from './session'
import type { Sound } from './sound'

export interface OperationParts {
  session: TaskSession
  choice: TaskChoice
  line: TaskLine
  sound: Sound
  speech: TaskSpeech
  results: TaskResults
  launch: TaskLaunching
  ending: TaskEnding
}

/**
 * The blocks stand in the order in which they lean on each other: the reconnect controller calls
 * `resume`, and pause and stop both take its `cancelAutoReconnect`. A block moved above one whose
 * constants it reads at once throws as soon as this function runs.
 */
export function createTaskOperations(parts: OperationParts) {
  const { session, line, speech, ending } = parts
  const { task, account, workspace, notices, timers } = session
  const { capture, evidence, source, validateAudio, loss, uplink } = parts.sound
  const { selection } = parts.choice
  const lifecycle = createTaskDiagnostics({
    ...session,
    selection,
    socket: line.socket,
    phone,
    pipeline: parts.sound.pipelineName,
  })
  const observer = createTaskObserver(task, session.audio, line.socket, lifecycle)
  const startObserver = {
    stage: (name: string) => observer.stage('start', name),
    recordError: (error: unknown) => observer.recordError('start', error),
  }
  /** What each operation works with. */
  const common = {
    ...parts.launch,
    task,
    timers,
    phone,
    keywords,
    connection: line.connection,
    reportPauseReason: line.reportPauseReason,
    validateAudio,
    pauseSpeech: speech.pauseAll,
    lockWorkspace: () => void workspace.ensureCurrentTaskAccountContextLocked(),
    waitForRecordingHandoff: () => recordings.waitForRecordingHandoff(),
    sendWaitingSound: uplink.flushShort,
    noteUnconfirmedSound: loss.noteUnconfirmed,
  }

  // Fields after the spread win over the shared ones, which is how start gets a `lockWorkspace` of
  // its own. They have to stay below `...common`.
  const { startTransTask, isStartPending } = createStart<AudioOperationRecord>({
    ...common,
    audio: source,
    lockWorkspace: workspace.lockTaskAccountContext,
    checkStart: createPreflight({
      taskStatus: task.taskStatus,
      // Sign-in, speech share and target mode are passed as functions, because the preflight is
      // made once and has to read them as they are at each start.
      isSignedIn: () => account.auth.isAuthenticated,
      speechShare: {
        isOn: () => selection.speechShareModeEnabled.value,
        isReleased: isSpeechShareReleaseEnabled,
        switchOff: () => selection.setSpeechShareModeEnabled(false),
      },
      isLocalMultiTargetMode: () => selection.isLocalMultiTargetMode.value,
      askMultiTargetConfirmation: session.dialogs.askMultiTargetConfirmation,
      stage: startObserver.stage,
      reconcileColdLaunch: () => phone.reconcileColdLaunch(),
    }),
    recordings: {
      waitForRecordingHandoff: common.waitForRecordingHandoff,
      // Outside the app this is false even with a recording open in the player, because the id is
      // then not asked for.
      isOpenInPhonePlayer: () => isApp() && recordings.currentId() !== null,
    },
    cleanup: () => ending.cleanupTransTask({ preserveActiveModelCode: true }),
    observer: startObserver,
  })

  const resume = createResume<AudioOperationRecord>({
    ...common,
    beginTrace: observer.beginResume,
    copyCause: observer.copyCause,
    recoverInterruptedCapture: (operation) => source.recoverInterruptedMobileCapture(operation),
    recording: {
      ...parts.sound.recording,
      // In the iOS app this is true in any case, elsewhere only where the shell's bridge can open
      // a new capture operation. Without a bridge the chain yields undefined, so the answer is
      // false.
      isDetachedWhileResuming: () => isIosApp() || recordings.bridge()?.newCaptureOperation !== undefined,
    },
  })

  const reconnect = createReconnectController({
    ...common,
    // This has to be the bare `resume`. `resumeTransTask` below would find the task reconnecting,
    // call `tryNow` and answer true, and the attempt would go round in a circle.
    resumeAutomatically: (reason) => resume('preserve', 'automatic_resume', reason),
    moveToNewServer: createServerMove(common),
    releaseMicrophone: capture.stop,
    androidAudio: {
      isRetained: () => source.isAndroidReconnectAudioRetained(),
      end: (release) => source.endAndroidReconnectAudioRetention(release),
    },
    report: line.report,
    // After an automatic return the general message appears only when `loss.tell()` answers false.
    // A return that the person asked for doesn't consult it.
    showSuccess(isByItself): void {
      if (!isByItself) notices.success('transRecord.resumeRecording')
      else if (!loss.tell()) notices.success('transRecord.autoReconnectSuccess')
    },
    showFailure(cause): void {
      // The line may be back, and only the microphone gone, or the service unwilling.
      const isDeviceGone = cause instanceof TransError && cause.type === TransErrorType.DEVICE_ERROR
      // These two show the cause's own message. Any other error, also a `TransError` of another
      // type, gets the general text about the failed reconnect.
      const isLineGood = isDeviceGone || cause instanceof ServiceRefusal
      session.dialogs.showAutoPause(
        isLineGood ? cause.message : notices.text('transRecord.reconnectFailedReason'),
      )
    },
  })

  // Pause and the caller of this function have to work with the same timeout, so it is made once
  // and spread into both.
  const pauseTimeout = createPauseTimeout(common)
  const { pauseTransTask, handlePauseResponse } = createPause({
    ...common,
    ...pauseTimeout,
    sendPause: () => line.socket.send(WsAction.PAUSE),
    quiet() {
      capture.pause()
      speech.pauseAll()
    },
    evidence,
    cancelAutoReconnect: reconnect.cancelAutoReconnect,
    handleError: ending.handleError,
  })

  const unsentEnd = createUnsentEnd({
    timers,
    identity: account.identity,
    // Uses the account noted when the end was asked for, not the present one, because the person
    // may have switched accounts before the end gets through. `showError: false` leaves it to
    // `onRefused` to tell of a refusal.
    stopOnService: ({ id, stop, accountId }) =>
      taskApi.stopTask(id, stop, { showError: false, accountContextSnapshot: accountId }),
    // `finishStop` is a constant from further down, so this may run only after `createStop` has
    // returned. When it answers false, refreshing the lists is all that is left to do.
    onSent(taskId) {
      if (!finishStop(taskId)) ending.events.refresh()
    },
    onRefused(taskId, error) {
      // Of a task that isn't here any more, nothing is left to try again.
      if (task.currentTaskId.value === taskId) notices.fail(userMessage(error, 'transRecord.stopTaskFailed'))
    },
  })
  // Notes account and identity at the moment of the call. `prepare` and `keep` both go through
  // here, so each hands over a fresh record that a later change of account doesn't touch.
  const endOf = (id: TaskId, stop?: StopTaskOptions): UnsentTaskEnd => ({
    id,
    stop,
    accountId: workspace.accountId(),
    identity: account.identity(),
  })
  const { stopTransTask, finishStop } = createStop({
    ...common,
    workspace,
    capture,
    confirmation: ending.confirmation,
    // The result of the send is dropped. That the service has stopped is learned through
    // `confirmation`, which the reactions feed with the stop response.
    sendStop: () => void line.socket.send(WsAction.STOP),
    cancelAutoReconnect: reconnect.cancelAutoReconnect,
    waitForSpeakerEdits: parts.results.speakers.waitForRealtimeSpeakerOperations,
    stopOnService: taskApi.stopTask,
    stage: (name) => observer.stage('stop', name),
    describeTask: ending.events.describe,
    prepareUnsentEnd: (...asked) => unsentEnd.prepare(endOf(...asked)),
    keepUnsentEnd: (...asked) => unsentEnd.keep(endOf(...asked)),
    withdrawUnsentEnd: unsentEnd.withdraw,
    endTask: ending.endTask,
    reportCompleted(ended) {
      ending.events.completed(ended)
      evidence.endPageObservation('stop')
    },
    announceEnd: ending.events.ended,
  })

  // The operations before `observeOperations` wraps them. They are returned as well, since the
  // restart after a service notification uses the bare start.
  const unobserved = {
    startTransTask,
    pauseTransTask,
    stopTransTask,
    // Asking to resume takes back an end that is still unsent. This comes first, so it also holds
    // during a reconnect, where no second resume is started beside the controller's own.
    resumeTransTask(...how: Parameters<typeof resume>): Promise<boolean> {
      unsentEnd.withdraw(task.currentTaskId.value)
      if (!task.isReconnecting()) return resume(...how)
      // It comes back by itself, and now sooner.
      reconnect.tryNow()
      // True means that the wish was taken up, not that the task runs: the attempt is not awaited.
      return Promise.resolve(true)
    },
  }
  return {
    ...observeOperations(task, session.audio, lifecycle, unobserved),
    ...pauseTimeout,
    unobserved,
    isStartPending,
    reconnect,
    unsentEnd,
    handlePauseResponse,
    startObserver,
    observeStatus: lifecycle.statusChanged,
    noteStopAnswered: (): void => observer.stage('stop', 'ws_close'),
  }
}

export type TaskOperations = ReturnType<typeof createTaskOperations>
