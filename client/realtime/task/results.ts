/** What comes back from the service while a task runs: text, speakers, voices, keywords. */
import { computed, ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import {
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  normalizeParagraphSegmentationPolicy,
} from '../results/paragraphPolicy'
import { finishSentences } from '../results/revision'
import { createTranscriptHandlers } from '../results/transcriptHandlers'
import { createTranscriptState } from '../results/transcriptState'
import { WsAction } from '@shared/service/socketActions'
import { captionLatencyProbe } from '../line'
import { createLiveSpeakers } from '../speakers/liveSpeakers'
import { phoneTaskAudioPort as phone } from './phonePort'
import { keywordAssistantPort as keywords } from './ports'
import { createMainTarget } from './presentation/mainTarget'
import type { TaskSound } from './sound/taskSound'
import type { TaskSpeech } from './speech/taskSpeech'
import type { TaskChoice } from './choice'
import type { MessageHandlers, TaskConnection } from './connection/taskConnection'
import type { TaskSession } from './session'

/**
 * The order of the parts matters: the transcript handlers need the transcript and the speakers,
 * the main target needs a method of those handlers, and the table of message handlers needs them
 * both.
 */
export function createTaskResults(
  { task, clock, timers, userConfig }: TaskSession,
  { selection }: TaskChoice,
  connection: TaskConnection,
  { loss }: TaskSound,
  speech: TaskSpeech,
) {
  // The message handlers and the watcher at the end must share this one state. With a second one,
  // the watcher would finish sentences in a list that nobody fills.
  const transcript = createTranscriptState()
  const speakers = createLiveSpeakers()
  const paragraphSegmentationPolicy = ref(DEFAULT_PARAGRAPH_SEGMENTATION_POLICY)

  const results = createTranscriptHandlers({
    ...selection,
    ...transcript,
    taskStatus: task.taskStatus,
    ttsSoundList: speech.ttsSoundList,
    normalizedLocalMultiTargetBroadcastTargetLang: speech.normalizedLocalMultiTargetBroadcastTargetLang,
    isSoftDrainPending: computed(() => task.recovery.value?.phase === 'sentence'),
    // The other half of `isSoftDrainPending`: a soft drain puts the recovery into `sentence`, and
    // this event takes it on to `moving`. The rules in `recovery.ts` accept `move` in every phase,
    // so it needs no check here.
    triggerDrainingReconnect: () => task.recover({ type: 'move' }),
    upsertSpeaker: speakers.upsertSpeaker,
    syncRemainingTime: clock.syncRemainingTime,
    syncElapsedTimeFromRealtimePayload: clock.syncElapsedTimeFromRealtimePayload,
    captionLatencyProbe,
    takeMissedSpeech: loss.takeMissedSpeech,
    // The task ID comes after the spread, so a field of that name in the revision can't replace
    // it. It is read when the report is made.
    reportLateFinalLanguageRevision: (revision) =>
      connection.report('transcript_late_final_language_revision', {
        ...revision,
        task_id: task.currentTaskId.value,
      }),
  })
  const mainTarget = createMainTarget({
    task,
    timers,
    selection,
    // During a phone session the main target counts as connected even when this client's own
    // socket isn't. `send` below asks the same question to pick the way, so the two conditions
    // have to change together; otherwise a message could go to a socket that isn't open.
    isConnected: () => phone.isActive() || connection.isConnected(),
    send: (data) =>
      phone.isActive()
        ? phone.send(WsAction.SPEECH_SHARE_MAIN_TARGET, data)
        : connection.socket.send(WsAction.SPEECH_SHARE_MAIN_TARGET, data),
    pauseSpeech: speech.pauseAll,
    projectTranscript: results.projectSpeechShareDisplayTarget,
    syncSpeech: () => speech.sync.syncAllTtsConfigToServer(false),
    // Read at each call, so a selection that was saved after the setup is seen.
    savedSelection: () => userConfig.config.modeSelections.speechShare,
    showError: (message) => void toast.error(message),
  })
  // Maps each action of the service to the part that deals with it. Transcript, recognition,
  // translation and speech audio go to the transcript handlers, cloned voices to the speech part,
  // and keywords to the assistant. A new action needs an entry here to reach one of them.
  const handlers: MessageHandlers = {
    [WsAction.TRANSCRIPT]: results.handleTranscript,
    [WsAction.ASR]: results.handleAsr,
    [WsAction.TRANSLATION]: results.handleTranslation,
    [WsAction.TTS_AUDIO]: results.handleTtsAudioData,
    [WsAction.VOICE_CLONE_RESULT]: speech.voiceClone.handleVoiceCloneResult,
    [WsAction.VOICE_CLONE_STATE_CHANGED]: speech.voiceClone.handleVoiceCloneStateChanged,
    [WsAction.SPEECH_SHARE_MAIN_TARGET_RESPONSE]: mainTarget.handleSpeechShareMainTargetResponse,
    [WsAction.KEYWORD_ADDED]: (data) => keywords.receiveAdded(data),
    [WsAction.KEYWORD_APPLIED]: (data) => keywords.receiveApplied(data),
    // The connection ID is looked up when the message arrives, because a task that was reconnected
    // no longer has the connection it began with.
    [WsAction.KEYWORD_ASSISTANT_READY]: (data) =>
      keywords.receiveReady(data, connection.socket.clientConnectionId.value),
  }

  // A task that runs again does so on a new connection, which knows nothing of a sentence that was cut off.
  watch(task.taskStatus, (status) => status === 'running' && finishSentences(transcript.sentenceList.value), {
    flush: 'sync',
  })

  // `activeDiarizationEnabled` starts as null, which is neither on nor off, and nothing in this
  // function sets it. The other parts of the task write to it and read it through this object.
  return {
    transcript,
    speakers,
    mainTarget,
    handlers,
    activeDiarizationEnabled: ref<boolean | null>(null),
    paragraphSegmentationPolicy,
    /** Anything but a valid policy is the default one. */
    applyParagraphPolicy(policy: unknown): void {
      paragraphSegmentationPolicy.value = normalizeParagraphSegmentationPolicy(policy)
    },
  }
}

/**
 * Derived from the function, so a member that is added to or dropped from the result changes the
 * type with it.
 */
export type TaskResults = ReturnType<typeof createTaskResults>
