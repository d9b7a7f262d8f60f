/** Puts the live task together: each part gets what it needs of the others, and nothing more. */
import { onScopeDispose, ref, toRef } from 'vue'
import { toast } from '@/kit'
import { useAudioStreamStore, type AudioOperationRecord } from '@/audio'
import { useUserConfigStore } from '@/core/config'
import { tokenIdentity } from '@/core/credentials'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { isUiForeground } from '@/core/platform'
import { t } from '@/locales'
import { isSpeechShareReleaseEnabled, normalizeModelCode, refreshRealtimeCatalog } from '@/realtime/catalogue'
import {
  clearSpeechShareOwnerEndpoints,
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  useTaskChineseScriptOverride,
} from '@/realtime/launch'
import { taskNotifications } from '@/realtime/notices'
import { createTranscriptHandlers, createTranscriptState } from '@/realtime/results'
import { createPanelSelection } from '@/realtime/selection'
import { reportWebsocketDiagnostic, useWebsocket, WsAction } from '@/realtime/socket'
import { createLiveSpeakers } from '@/realtime/speakers'
import { captionLatencyProbe, steadyTimers as timers } from '@/realtime/uplink'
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
  const recording = createRecordingSync({
    taskStatus,
    currentTaskId,
    recordings,
    scope: account.recordingScope,
    isAppAudio: () => phone.isActive(),
    workspaceId: workspace.accountId,
    taskName: (taskId) => records.taskName(taskId),
  })
  const sound = createTaskSound({
    task,
    socket,
    audio,
    activeModel,
    languagePairs: () => selection.activeTransLangList.value,
    refreshFeatureFlags: () => useClientFeatureFlagsStore().refreshClientFeatureFlagsForTask(),
    isDrainingReconnecting: () => control.reconnect.isDrainingReconnecting.value,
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
  const news = createTaskEvents({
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
    records,
    news,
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
      [WsAction.KEYWORD_ADDED]: keywords.receiveAdded,
      [WsAction.KEYWORD_APPLIED]: keywords.receiveApplied,
      [WsAction.KEYWORD_ASSISTANT_READY]: (data) =>
        keywords.receiveReady(data, socket.clientConnectionId.value),
    }),
    showAutoPause: dialogs.showAutoPause,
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
    endTask: control.endTask,
    forgetOwnerEndpoints() {
      selection.resolvedWsUrl.value = ''
      clearSpeechShareOwnerEndpoints()
    },
  })
  watchNetworkRecovery({
    task,
    socket,
    connection,
    phone,
    reconnect,
    treatAsClosed: (close) => void control.checkAutoPauseOnWebsocketClose(close),
  })
  const handleCaptureFailure = createCaptureFailure({
    task,
    connection,
    notices,
    pipeline: audioPipeline,
    pauseTransTask: control.pauseTransTask,
    quiet: control.quiet,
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
    news,
    activeDiarizationEnabled,
    paragraphSegmentationPolicy,
  }
}
