/** What the task hears: from the microphone to the service and into the recording, and what is lost on the way. */
import { onScopeDispose } from 'vue'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { createSpeechLoss } from '../effects/speechLoss'
import { phoneTaskAudioPort as phone } from '../phone'
import { localRecordingsPort as recordings, recordsPort as records } from '../ports'
import { createAudioSource } from '../sound/audioSource'
import { createAudioValidation } from '../sound/audioValidation'
import { createRecordingSync } from '../sound/recordingSync'
import { createTaskSound } from '../sound/taskSound'
import type { TaskChoice } from './choice'
import type { TaskLine } from './line'
import type { TaskSession } from './session'

export function createSound(session: TaskSession, { selection, activeModel }: TaskChoice, line: TaskLine) {
  const { task, account, notices, timers } = session
  const source = createAudioSource(session.audio)
  // Made before the sound, which reports what it discards to `noteDiscarded`. Through `stuckMs` it
  // can ask the line for how long nothing has got through.
  const loss = createSpeechLoss({ task, notices, stuckMs: line.stuckMs })
  const recording = createRecordingSync({
    task,
    recordings,
    scope: account.recordingScope,
    isAppAudio: () => phone.isActive(),
    workspaceId: session.workspace.accountId,
    taskName: (taskId) => records.taskName(taskId),
  })
  const sound = createTaskSound({
    task,
    socket: line.socket,
    audio: session.audio,
    activeModel,
    languagePairs: () => selection.activeTransLangList.value,
    // The store is looked up at each refresh and not while the sound is built, so it needn't be
    // ready at that point.
    refreshFeatureFlags: () => useClientFeatureFlagsStore().refreshClientFeatureFlagsForTask(),
    onSoundLost: loss.noteDiscarded,
    pushToRecording: (frame) => recordings.push(frame),
  })
  // Ties the cleanup to the Vue scope in which `createSound` is called, so the call has to happen
  // inside one. The recording is disposed of before the sound that feeds it.
  onScopeDispose(() => {
    recording.dispose()
    sound.dispose()
  })
  return {
    ...sound,
    source,
    validateAudio: createAudioValidation(source, timers),
    recording,
    loss,
    // A function, because the pipeline can be demoted while the task runs and the current name is
    // wanted.
    pipelineName: () => sound.pipeline.capturePipeline.value,
  }
}

export type Sound = ReturnType<typeof createSound>
