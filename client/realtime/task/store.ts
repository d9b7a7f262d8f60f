/** The one live interpretation task of this client. Screens read its state and call its operations. */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { formatTextWithLineBreaks } from '../results/lineBreaks'
import { buildAiContextData, hasAiAssistant } from './connection/taskMessages'
import { createLiveTask } from './liveTask'
import { phoneTaskAudioPort as phone } from './phonePort'
import { aiSettingsPort } from './ports'
import { isSignInDoubted, lostLine } from './recovery/recovery'
import { isActioning } from './status'

/**
 * Sets up the live task once per Pinia instance and lays out its refs, computed values and
 * operations as one flat object for the screens. The state is kept and changed by the parts that
 * createLiveTask returns; apart from vocabularyId the store adds no state of its own, just
 * computed values that combine theirs. Screens therefore read through the refs and make changes
 * through the operations and setters. Several computed values join the task's status with its
 * recovery, because a task can be paused and still be on its way back to running.
 */
export const useTransRecordStore = defineStore('transRecord', () => {
  // Created during setup, so computed values and watchers that it makes synchronously join the
  // store's effect scope and end with it. Calling createLiveTask again elsewhere would give
  // another set of parts, which this store doesn't show.
  const live = createLiveTask()
  const { operations, ending, speech } = live
  // These hold refs and functions, not plain values. account.isInOrganisation() has to be called
  // inside the computed values below; called once here, its answer would stay as it was at setup,
  // even after a change of workspace.
  const { task, account, clock } = live.session
  // normalizedSpeechShareTargetLangs and normalizedSpeechShareAudienceTargetLangs below are one
  // value of selection under two names, so a change shows in both.
  const { selection, script } = live.choice
  const { mainTarget, speakers, transcript } = live.results
  // Takes out the ref objects themselves, which stay reactive. Reading .value here instead would
  // leave the computed values below with the status and recovery of the moment of setup.
  const { taskStatus, currentTaskId, recovery } = task
  // Reading and setting are split between the parts: the two voice clone switches are read from
  // speech but set through voiceClone, and speechShareServerTtsEnabled is read from speech but set
  // through sync.
  const { players, sync, voiceClone } = speech

  // Pinia makes state of the refs, getters of the computed values and actions of the functions.
  // While a reconnection runs with the status at paused, canPause is true and staysPaused is
  // false. With an unsent end for task 7, isEndUnsent is true when the status is idle or 7 is the
  // current task, and false while task 9 runs. isActioningStatus also covers a pending start,
  // whatever the status says at that moment.
  return {
    currentTaskId,
    chineseScriptOverride: script.override,
    savingChineseScript: script.saving,
    setChineseScript: script.setScript,
    taskStatus,
    vocabularyId: ref(null),
    context: computed(() => aiSettingsPort.context()),
    aiAssistantEnabled: computed(() => aiSettingsPort.aiAssistantEnabled()),
    aiKeywords: computed(() => aiSettingsPort.aiKeywords()),
    remainingTime: clock.remainingTime,
    totalElapsedTime: clock.totalElapsedTime,
    channelInfoList: selection.channelInfoList,
    channelMode: selection.channelMode,
    localTranslationMode: selection.localTranslationMode,
    transcriptSegmentationMode: selection.transcriptSegmentationMode,
    textMap: transcript.textMap,
    sentenceList: transcript.sentenceList,
    speakers: speakers.speakers,
    activeDiarizationEnabled: live.results.activeDiarizationEnabled,
    paragraphSegmentationPolicy: live.results.paragraphSegmentationPolicy,
    realtimeSpeakerProfiles: speakers.realtimeSpeakerProfiles,
    realtimeSentenceSpeakerOverrides: speakers.realtimeSentenceSpeakerOverrides,
    deletedRealtimeSpeakerIds: speakers.deletedRealtimeSpeakerIds,
    selectedModel: selection.selectedModel,
    translationMode: selection.translationMode,
    effectiveModelCode: selection.effectiveModelCode,
    currentModelId: selection.currentModelId,
    getTaskStatus: computed(() => taskStatus.value),
    getRemainingTime: computed(() => clock.remainingTime.value),
    getTransResults: computed(() => transcript.textMap.value),
    isActioningStatus: computed(() => isActioning(taskStatus.value) || operations.isStartPending.value),
    actualTransLangList: selection.actualTransLangList,
    speechShareModeEnabled: selection.speechShareModeEnabled,
    speechShareSourceLang: selection.speechShareSourceLang,
    normalizedSpeechShareSourceLang: selection.normalizedSpeechShareSourceLang,
    speechShareMainTargetLang: selection.speechShareMainTargetLang,
    normalizedSpeechShareMainTargetLang: selection.normalizedSpeechShareMainTargetLang,
    speechShareTargetLangs: selection.speechShareTargetLangs,
    speechShareModelCode: selection.speechShareModelCode,
    normalizedSpeechShareTargetLangs: selection.normalizedSpeechShareAudienceTargetLangs,
    normalizedSpeechShareAudienceTargetLangs: selection.normalizedSpeechShareAudienceTargetLangs,
    speechShareVoiceCloneEnabled: speech.speechShareVoiceCloneEnabled,
    localMultiTargetVoiceCloneEnabled: speech.localMultiTargetVoiceCloneEnabled,
    speechShareVoiceCloneReady: voiceClone.speechShareVoiceCloneReady,
    speechShareServerTtsEnabled: speech.speechShareServerTtsEnabled,
    speechShareMainLangPair: selection.speechShareMainLangPair,
    speechShareMainTargetUpdating: mainTarget.speechShareMainTargetUpdating,
    speechShareTransLangList: selection.speechShareTransLangList,
    localMultiTargetMainLangPair: selection.localMultiTargetMainLangPair,
    normalizedLocalMultiTargetBroadcastTargetLang: speech.normalizedLocalMultiTargetBroadcastTargetLang,
    localMultiTargetBroadcastActive: speech.localMultiTargetBroadcastActive,
    activeTransLangList: selection.activeTransLangList,
    isLocalMultiTargetMode: selection.isLocalMultiTargetMode,
    localMultiTargetBillingMultiplier: selection.localMultiTargetBillingMultiplier,
    serverTtsOwnerActive: speech.serverTtsOwnerActive,
    isSingleChannel: selection.isSingleChannel,
    canSwitchToSingleChannel: selection.canSwitchToSingleChannel,
    aiContextDataForServer: computed(() => buildAiContextData(aiSettingsPort, account.isInOrganisation())),
    isAiReallyActivated: computed(
      () => taskStatus.value === 'running' && hasAiAssistant(aiSettingsPort, account.isInOrganisation()),
    ),
    isAnyTtsBroadcasting: players.isAnyTtsBroadcasting,
    isVoiceCloneActionAwaitingResponse: voiceClone.isVoiceCloneActionAwaitingResponse,
    isVoiceCloneEnablePending: voiceClone.isVoiceCloneEnablePending,
    requiresVoiceCloneReEnrollment: voiceClone.requiresVoiceCloneReEnrollment,
    pendingVoiceClonePanelIndex: voiceClone.pendingVoiceClonePanelIndex,
    isAutoReconnecting: computed(() => lostLine(recovery.value) !== null),
    /** What is said is meant to be heard, also while a lost line is being replaced. */
    canPause: computed(() => taskStatus.value === 'running' || task.isReconnecting()),
    /** Paused, and it stays so. Between the tries of a reconnection the microphone is still heard. */
    staysPaused: computed(() => taskStatus.value === 'paused' && !task.isReconnecting()),
    autoReconnectInfo: computed(() => {
      // One reading serves the check and both numbers. lostLine gives null while no line is being
      // replaced, which is the test isAutoReconnecting makes too, so the two values change
      // together.
      const line = lostLine(recovery.value)
      // Null passes straight through, so a screen has to check for it before reading the numbers.
      // Two tries out of five allowed give current 2 and total 5.
      return line && { current: line.tries, total: line.allowed }
    }),
    isSignInInDoubt: computed(() => isSignInDoubted(recovery.value)),
    /** The task has ended here, and the service doesn't know of it yet. */
    isEndUnsent: computed(() =>
      [...task.delayedEnds].some(({ id }) => taskStatus.value === 'idle' || id === currentTaskId.value),
    ),
    isDrainingReconnecting: computed(() => task.isReconnecting() && lostLine(recovery.value) === null),

    abortAutoReconnect: operations.reconnection.abortAutoReconnect,
    startTransTask: operations.startTransTask,
    pauseTransTask: operations.pauseTransTask,
    resumeTransTask: operations.resumeTransTask,
    stopTransTask: operations.stopTransTask,
    sendEndsOf: operations.unsentEnds.sendEndsOf,
    // Called through phone at the time of use, so the port stays the receiver of its own method; a
    // bare reference would be called as an action on the store. Parameters keeps the signature in
    // step with the port without repeating it.
    switchIosTranslationAudioSource: (...given: Parameters<typeof phone.switchSource>) =>
      phone.switchSource(...given),
    // Wrapped for the same reason. The check before a start is given a reconcileColdLaunch call
    // too, so a screen may not be the first to ask for it.
    reconcileIosAppAudioColdLaunch: () => phone.reconcileColdLaunch(),
    checkSpeechShareResumableOnOpen: live.leftOpen.checkOnOpen,
    cleanupTransTask: ending.cleanupTransTask,
    applySpeechShareSuspendTimeoutEnd: ending.applySpeechShareSuspendTimeoutEnd,
    upsertSpeaker: speakers.upsertSpeaker,
    updateSpeakers: speakers.updateSpeakers,
    setRealtimeSpeakerState: speakers.setRealtimeSpeakerState,
    upsertRealtimeSpeakerProfile: speakers.upsertRealtimeSpeakerProfile,
    setRealtimeSentenceSpeakerOverrides: speakers.setRealtimeSentenceSpeakerOverrides,
    markRealtimeSpeakerDeleted: speakers.markRealtimeSpeakerDeleted,
    resolveRealtimeSentenceSpeaker: speakers.resolveRealtimeSentenceSpeaker,
    trackRealtimeSpeakerOperation: speakers.trackRealtimeSpeakerOperation,
    waitForRealtimeSpeakerOperations: speakers.waitForRealtimeSpeakerOperations,
    resetSpeakers: speakers.resetSpeakers,
    setTransLang: selection.setTransLang,
    setSelectedModel: selection.setSelectedModel,
    getPreferredAsrModel: selection.getPreferredAsrModel,
    setSpeechShareModeEnabled: selection.setSpeechShareModeEnabled,
    setLocalTranslationMode: selection.setLocalTranslationMode,
    setOneWayModeSelection: selection.setOneWayModeSelection,
    setSpeechShareSourceLang: selection.setSpeechShareSourceLang,
    setSpeechShareMainTargetLang: selection.setSpeechShareMainTargetLang,
    requestSpeechShareMainTargetLang: mainTarget.requestSpeechShareMainTargetLang,
    setSpeechShareTargetLangs: selection.setSpeechShareTargetLangs,
    setSpeechShareModelCode: selection.setSpeechShareModelCode,
    getSpeechShareTargetVoiceConfig: sync.getSpeechShareTargetVoiceConfig,
    setSpeechShareTargetVoice: sync.setSpeechShareTargetVoice,
    setLocalMultiTargetBroadcastTargetLang: speech.setLocalMultiTargetBroadcastTargetLang,
    setSpeechShareVoiceCloneEnabled: voiceClone.setSpeechShareVoiceCloneEnabled,
    setLocalMultiTargetVoiceCloneEnabled: voiceClone.setLocalMultiTargetVoiceCloneEnabled,
    setServerTtsOwnerActive: sync.setServerTtsOwnerActive,
    setSpeechShareServerTtsEnabled: sync.setSpeechShareServerTtsEnabled,
    syncAllTtsConfigToServer: sync.syncAllTtsConfigToServer,
    setTranslationMode: selection.setTranslationMode,
    setChannelMode: selection.setChannelMode,
    formatTextWithLineBreaks,
    setOnTaskStopped: ending.events.setOnTaskStopped,
    checkAutoPauseOnWebsocketClose: live.connection.treatAsClosed,
    startPauseTimeout: operations.startPauseTimeout,
    clearPauseTimeout: operations.clearPauseTimeout,
    interruptAllTts: players.interruptAllTts,
    recoverAllTtsPlayback: players.recoverAllTtsPlayback,
    setVoiceCloneEnabled: voiceClone.setVoiceCloneEnabled,
    handlePanelTtsEnabledChange: voiceClone.handlePanelTtsEnabledChange,
    resetVoiceClone: voiceClone.resetVoiceClone,
    resetVoiceCloneLocally: voiceClone.resetVoiceCloneLocally,
    refreshVoiceCloneStatus: voiceClone.refreshVoiceCloneStatus,
    markVoiceCloneReadyLocally: voiceClone.markVoiceCloneReadyLocally,
    getTtsSound: players.getTtsSound,
  }
})
