/** Puts the live task together: each part gets what it needs of the others, and nothing more. */
import { onScopeDispose, ref, toRef } from 'vue'
import { toast } from '@/kit/toast'
import { useAudioStreamStore, type AudioOperationRecord } from '@/audio'
import { useUserConfigStore } from '@/core/config'
import { tokenIdentity } from '@/core/credentials'
import { useEventBus } from '@/core/events'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { isUiForeground } from '@/core/platform'
import { watchPort } from '@/core/port'
import { t } from '@/locales'
import { normalizeModelCode } from '../catalogue/modelCodes'
import { isSpeechShareReleaseEnabled } from '../catalogue/releaseSwitch'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { useTaskChineseScriptOverride } from '../launch/chineseScript'
import { clearSpeechShareOwnerEndpoints } from '../launch/ownerEndpoints'
import { DEFAULT_PARAGRAPH_SEGMENTATION_POLICY } from '../launch/paragraphPolicy'
import { taskNotifications } from '../notices/noticeToast'
import { createTranscriptHandlers } from '../results/transcriptHandlers'
import { createTranscriptState } from '../results/transcriptState'
import { createPanelSelection } from '../selection/panelSelection'
import { reportWebsocketDiagnostic } from '../socket/diagnostics/reports'
import { WsAction } from '../socket/protocol'
import { useWebsocket } from '../socket/useWebsocket'
import { createLiveSpeakers } from '../speakers/liveSpeakers'
import { captionLatencyProbe } from '../uplink/captionLatency'
import { steadyTimers as timers } from '@/core/timers'
import { watchAudioConflicts } from './effects/audioConflict'
import { createCaptureFailure } from './effects/captureFailure'
import { createTaskClock } from './clock'
import { loadFirstCatalogues } from './effects/firstCatalogues'
import { createKeepAwake } from './effects/keepAwake'
import { watchNetworkRecovery } from './reconnect/networkRecovery'
import { createTaskNotices } from './feedback/notices'
import { createTaskObserver, observeOperations } from './diagnostics/observedOperations'
import { phoneTaskAudioPort as phone } from './phone'
import {
  keywordAssistantPort as keywords,
  localRecordingsPort as recordings,
  personalizationPort as personalization,
  recordsPort as records,
  speechPort,
} from './ports'
import { createResolvedModel } from './reconnect/resolvedModel'
import { createResumables } from './resumable/resumables'
import { createSessionReset } from './effects/sessionReset'
import { createAudioSource } from './sound/audioSource'
import { createRecordingSync } from './sound/recordingSync'
import { createTaskSound } from './sound/taskSound'
import { createMainTarget } from './speech/mainTarget'
import { createTaskSpeech } from './speech/taskSpeech'
import { createTaskState } from './state'
import { watchStatusEffects } from './effects/statusEffects'
import { createTaskAccount } from './account/taskAccount'
import { createTaskControl, type TaskControl } from './taskControl'
import { createTaskDiagnostics } from './diagnostics/taskDiagnostics'
import { createTaskDialogs } from './feedback/taskDialogs'
import { createTaskEvents } from './effects/taskEvents'
import { taskApi } from './requests/taskApi'
import { createTaskRequests } from './requests/taskRequests'

/** Has to be called where watchers may live: in a store's set-up. */
export function createLiveTask() {
  const task = createTaskState()
  const { taskStatus, currentTaskId } = task
  const account = createTaskAccount()
  const { workspace } = account
  const userConfig = useUserConfigStore()
  const audio = useAudioStreamStore()
  const dialogs = createTaskDialogs()
  const notices = createTaskNotices(taskNotifications)
  const clock = createTaskClock({
    taskStatus,
    timers,
    sampler: phone.createClockSampler(),
    isForeground: isUiForeground,
  })
  const transcript = createTranscriptState()
  const speakers = createLiveSpeakers()
  const activeDiarizationEnabled = ref<boolean | null>(null)
  const paragraphSegmentationPolicy = ref(DEFAULT_PARAGRAPH_SEGMENTATION_POLICY)

  const selection = createPanelSelection({
    userConfig,
    taskStatus,
    showWarning: (key, values) => void toast.warning(t(key, values)),
    showInfo: (key) => void toast.info(t(key)),
    clearPendingModelFallbackSwitchNotice: () => model.clearPendingModelFallbackSwitchNotice(),
  })
  const activeModel = () => normalizeModelCode(selection.effectiveModelCode.value)
  const script = useTaskChineseScriptOverride(currentTaskId, toRef(workspace.accountId))
  const model = createResolvedModel({
    ...selection.state,
    saveTranslationMode: (mode) => {
      userConfig.config.global.translationMode = mode
    },
    hasUserChosenModel: () => userConfig.config.meta.userSelectedModel,
    refreshRealtimeCatalog,
    showWarning: (message) => notices.show(message, 'warning'),
  })

  const socket = useWebsocket({ connectionRole: 'core-trans' })
  phone.attach(socket)
  watchPort(phone, () => phone.attach(socket))
  const recording = createRecordingSync({
    taskStatus,
    currentTaskId,
    recordings,
    scope: account.recordingScope,
    isAppAudio: () => phone.isActive(),
    workspaceId: workspace.accountId,
    taskName: (taskId) => records.taskName(taskId),
    isReconnecting: () => control.reconnect.isReconnecting(),
  })
  const sound = createTaskSound({
    task,
    socket,
    audio,
    activeModel,
    languagePairs: () => selection.activeTransLangList.value,
    refreshFeatureFlags: () => useClientFeatureFlagsStore().refreshClientFeatureFlagsForTask(),
    isReconnecting: () => control.reconnect.isReconnecting(),
    onSoundLost: (audioMs) => control.speechLoss.noteDiscarded(audioMs),
    pushToRecording: (frame) => recordings.push(frame),
  })
  const audioPipeline = () => sound.pipeline.capturePipeline.value
  const speech = createTaskSpeech({
    port: speechPort,
    userConfig,
    wsStore: socket,
    selection,
    taskStatus,
    notices,
    getCurrentUserId: account.userId,
    identity: account.identity,
    isLocalPlaybackSuppressed: () => phone.isBroadcasting(),
  })
  const lifecycle = createTaskDiagnostics({
    task,
    account,
    selection,
    socket,
    audio,
    phone,
    pipeline: audioPipeline,
  })
  const events = createTaskEvents({
    task,
    account,
    clock,
    selection,
    activeModel,
    records,
    recordings,
    personalization,
  })
  const requests = createTaskRequests({
    task,
    account,
    selection,
    chineseScript: script.override,
    audioPipeline,
  })

  const control: TaskControl<AudioOperationRecord> = createTaskControl({
    task,
    timers,
    socket,
    audio: createAudioSource(audio),
    sound,
    speech,
    clock,
    notices,
    phone,
    workspace,
    model,
    requests,
    recording,
    keywords,
    recordings,
    stopOnService: taskApi.stopTask,
    events,
    transcript,
    speakers,
    activeDiarizationEnabled,
    paragraphSegmentationPolicy,
    messageHandlers: () => ({
      [WsAction.TRANSCRIPT]: results.handleTranscript,
      [WsAction.ASR]: results.handleAsr,
      [WsAction.TRANSLATION]: results.handleTranslation,
      [WsAction.TTS_AUDIO]: results.handleTtsAudioData,
      [WsAction.VOICE_CLONE_RESULT]: speech.voiceClone.handleVoiceCloneResult,
      [WsAction.VOICE_CLONE_STATE_CHANGED]: speech.voiceClone.handleVoiceCloneStateChanged,
      [WsAction.SPEECH_SHARE_MAIN_TARGET_RESPONSE]: mainTarget.handleSpeechShareMainTargetResponse,
      [WsAction.KEYWORD_ADDED]: (data) => keywords.receiveAdded(data),
      [WsAction.KEYWORD_APPLIED]: (data) => keywords.receiveApplied(data),
      [WsAction.KEYWORD_ASSISTANT_READY]: (data) =>
        keywords.receiveReady(data, socket.clientConnectionId.value),
    }),
    showAutoPause: dialogs.showAutoPause,
    askToSignInAgain: dialogs.askToSignInAgain,
    observer: createTaskObserver(task, audio, socket, lifecycle),
    preflight: {
      isSignedIn: () => account.auth.isAuthenticated,
      speechShare: {
        isOn: () => selection.speechShareModeEnabled.value,
        isReleased: isSpeechShareReleaseEnabled,
        switchOff: () => selection.setSpeechShareModeEnabled(false),
      },
      isLocalMultiTargetMode: () => selection.isLocalMultiTargetMode.value,
      askMultiTargetConfirmation: dialogs.askMultiTargetConfirmation,
    },
  })

  const { reconnect, connection } = control
  const operations = observeOperations(task, audio, lifecycle, control)

  const results = createTranscriptHandlers({
    ...selection,
    ...transcript,
    taskStatus,
    ttsSoundList: speech.ttsSoundList,
    normalizedLocalMultiTargetBroadcastTargetLang: speech.normalizedLocalMultiTargetBroadcastTargetLang,
    isSoftDrainPending: reconnect.isSoftDrainPending,
    triggerDrainingReconnect: reconnect.triggerDrainingReconnect,
    upsertSpeaker: speakers.upsertSpeaker,
    syncRemainingTime: clock.syncRemainingTime,
    syncElapsedTimeFromRealtimePayload: clock.syncElapsedTimeFromRealtimePayload,
    captionLatencyProbe,
    reportLateFinalLanguageRevision: (revision) =>
      reportWebsocketDiagnostic('transcript_late_final_language_revision', {
        ...revision,
        task_id: currentTaskId.value,
      }),
  })
  const mainTarget = createMainTarget({
    task,
    timers,
    selection,
    isConnected: () => phone.isActive() || connection.isConnected(),
    send: (data) =>
      phone.isActive()
        ? phone.send(WsAction.SPEECH_SHARE_MAIN_TARGET, data)
        : socket.send(WsAction.SPEECH_SHARE_MAIN_TARGET, data),
    pauseSpeech: speech.pauseAll,
    projectTranscript: results.projectSpeechShareDisplayTarget,
    syncSpeech: () => speech.sync.syncAllTtsConfigToServer(false),
    savedSelection: () => userConfig.config.modeSelections.speechShare,
    showError: (message) => void toast.error(message),
  })
  const resumables = createResumables({
    task,
    timers,
    clock,
    selection,
    transcript,
    endTask: control.endTask,
    workspace,
    dialogs,
    notices,
    chineseScript: script.override,
    resumeTransTask: (mode) => operations.resumeTransTask(mode, 'task_resume', 'speech_recovery'),
  })

  watchStatusEffects({
    task,
    notices,
    keywords,
    notifications: taskNotifications,
    noticeScope: account.noticeScope,
    observeStatus: lifecycle.statusChanged,
    setKeptAwake: createKeepAwake(),
    isReconnecting: reconnect.isReconnecting,
    dialogs,
    dropOrphan() {
      control.endTask()
      connection.close('task_lost')
    },
    onIdle() {
      reconnect.cancelAutoReconnect()
      workspace.releaseTaskAccountContext()
      mainTarget.reset()
    },
  })
  createSessionReset({
    token: () => account.auth.token,
    identityOf: tokenIdentity,
    connection,
    phone,
    cancelResumableCheck: resumables.cancel,
    forgetChineseScript: () => {
      script.override.value = null
    },
    closeDialogs: dialogs.closeAll,
    hasTask: () => taskStatus.value !== 'idle',
    isSigningOut: () => account.auth.isSigningOut,
    askToSignInAgain: dialogs.askToSignInAgain,
    endTask: control.endTask,
    forgetSpeechLoss: control.speechLoss.forget,
    forgetOwnerEndpoints() {
      selection.resolvedWsUrl.value = ''
      clearSpeechShareOwnerEndpoints()
    },
  })
  useEventBus().listen('websocket:close', ({ event, role, authRecovery }) => {
    if (role === 'core-trans') control.checkAutoPauseOnWebsocketClose(event, authRecovery)
  })
  watchNetworkRecovery({
    task,
    socket,
    connection,
    phone,
    reconnect,
    noteSpeechLoss: control.speechLoss.note,
    treatAsClosed: (close) => void control.checkAutoPauseOnWebsocketClose(close),
  })
  watchAudioConflicts({
    task,
    isPreparingVoice: () => speech.voiceClone.isVoiceCloneActionAwaitingResponse.value,
    isInputLost: () => audio.isInputLost,
    pauseTransTask: operations.pauseTransTask,
    explain: dialogs.showAudioConflict,
  })
  const handleCaptureFailure = createCaptureFailure({
    task,
    connection,
    notices,
    pipeline: audioPipeline,
    pauseTransTask: control.pauseTransTask,
    quiet: control.quiet,
    isReconnecting: reconnect.isReconnecting,
    pauseCapture: sound.capture.pause,
  })
  audio.setRealtimePcmCaptureErrorListener((error) => void handleCaptureFailure(error))
  void loadFirstCatalogues(() => {
    selection.reconcileSelectionWithCatalog()
    speech.players.checkLanguageSupport()
  })
  onScopeDispose(() => {
    audio.setRealtimePcmCaptureErrorListener(null)
    recording.dispose()
    sound.dispose()
    socket.cleanup()
  })

  return {
    task,
    account,
    clock,
    transcript,
    speakers,
    script,
    selection,
    speech,
    mainTarget,
    resumables,
    control,
    operations,
    events,
    activeDiarizationEnabled,
    paragraphSegmentationPolicy,
  }
}
