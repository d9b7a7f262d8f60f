import { type Ref, ref } from 'vue'
import { iosBroadcastStartPending, presentIosBroadcastPicker, useAudioStreamStore } from '@/audio'
import { useUiStore } from '@/core/account'
import { isIosApp, readLocalText, writeLocalMark } from '@/core/platform'
import { useTransErrorHandler } from '@/realtime/notices'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort } from '../ports'

const AI_CONSENT_KEY = 'iosAiDataSharingConsentAccepted'

export interface TaskControls {
  startRecording(): Promise<void>
  handlePauseOrResume(): Promise<void>
  handleStop(): void
  /** iOS asks once before speech goes to the service. */
  showAiDataConsentModal: Ref<boolean>
  acceptAiDataConsent(): Promise<void>
}

/** What the start, pause and stop buttons do. The task itself is the store's. */
export function useTaskControls(onStartPressed: () => void): TaskControls {
  const task = useTransRecordStore()
  const audio = useAudioStreamStore()
  const ui = useUiStore()
  const { handleTransError } = useTransErrorHandler()
  const showAiDataConsentModal = ref(false)

  async function attempt(step: () => Promise<unknown>): Promise<void> {
    try {
      await step()
    } catch (error) {
      handleTransError(error)
    }
  }

  async function startTask(): Promise<void> {
    if (isIosApp() && iosBroadcastStartPending.value) {
      await presentIosBroadcastPicker()
      return
    }
    console.log('[AudioControl] starting with', audio.getAudioState)
    await attempt(() => task.startTransTask())
  }

  async function startRecording(): Promise<void> {
    onStartPressed()
    if (isIosApp() && readLocalText(AI_CONSENT_KEY) !== 'true') {
      showAiDataConsentModal.value = true
      return
    }
    if (presentationPort.isOn() && task.taskStatus === 'idle' && !presentationPort.session()) {
      presentationPort.openStartDialog()
      return
    }
    await startTask()
  }

  async function acceptAiDataConsent(): Promise<void> {
    writeLocalMark(AI_CONSENT_KEY, 'true')
    showAiDataConsentModal.value = false
    await startTask()
  }

  return {
    startRecording,
    handlePauseOrResume: () =>
      attempt(() =>
        task.taskStatus === 'paused'
          ? task.resumeTransTask('refresh', 'task_resume', 'audio_control')
          : task.pauseTransTask(),
      ),
    handleStop: () => {
      ui.showStopTransConfirmModal = true
    },
    showAiDataConsentModal,
    acceptAiDataConsent,
  }
}
