import { type Ref, ref, watch } from 'vue'
import { toast } from '@/kit/toast'
import {
  iosBroadcastDeferredHandoff,
  iosBroadcastStartPending,
  useAudioStreamStore,
  phoneAudioPort,
} from '@/audio'
import { useAuthStore } from '@/core/account'
import { useUiStore } from '@/core/ui'
import { awaitDeferredSetup } from '@/core/deferredSetup'
import { acceptAiDataConsent as storeAiDataConsent, hasAiDataConsent, isIosApp } from '@/core/platform'
import { t } from '@/locales'
import { useTransErrorHandler } from '@/realtime/notices'
import { useTransRecordStore } from '@/realtime/task'
import { presentationPort } from '../ports'

/** So soon after Pause and End have taken the place of Start, they are pressed by whoever pressed that twice. */
const START_AGAIN_MS = 500

export interface TaskControls {
  startRecording(): Promise<void>
  /** Start was pressed, and the microphone may still have to be opened. */
  isStarting: Ref<boolean>
  handlePauseOrResume(): Promise<void>
  handleStop(press?: MouseEvent): void
  /** iOS asks once before speech goes to the service. */
  showAiDataConsentModal: Ref<boolean>
  acceptAiDataConsent(): Promise<void>
}

export interface TaskControlsOptions {
  onStartPressed(): void
  /** Opens the audio source where that has failed before, or had to wait. */
  retryAudio(): Promise<void>
}

/** What the start, pause and stop buttons do. The task itself is the store's. */
export function useTaskControls({ onStartPressed, retryAudio }: TaskControlsOptions): TaskControls {
  const auth = useAuthStore()
  const task = useTransRecordStore()
  const audio = useAudioStreamStore()
  const ui = useUiStore()
  const { handleTransError } = useTransErrorHandler()
  const showAiDataConsentModal = ref(false)
  const isStarting = ref(false)
  let startedAt = -START_AGAIN_MS
  watch(
    () => task.taskStatus,
    (_now, before) => before === 'starting' && (startedAt = performance.now()),
  )
  const isMeantForStart = (): boolean => performance.now() - startedAt < START_AGAIN_MS

  async function attempt(step: () => Promise<unknown>): Promise<void> {
    try {
      await step()
    } catch (error) {
      handleTransError(error)
    }
  }

  /** The service refused the sign-in while the task was to start. */
  function askToSignInAgain(): void {
    toast.warning(t('utils.request.loginExpired'))
    ui.showLoginModal = true
  }

  /** On iOS the user may still be asked whether the phone's own sound may be heard. */
  async function settleBroadcast(): Promise<boolean> {
    if (!isIosApp() || !iosBroadcastStartPending.value) return true
    if (iosBroadcastDeferredHandoff.value) {
      await phoneAudioPort.abortIosBroadcastStart()
      return true
    }
    await phoneAudioPort.presentIosBroadcastPicker()
    return false
  }

  async function startTask(): Promise<void> {
    if (isStarting.value) return
    const wasSignedIn = auth.isAuthenticated
    isStarting.value = true
    await attempt(async () => {
      if (!(await settleBroadcast())) return
      if (wasSignedIn) await retryAudio()
      console.log('[AudioControl] starting with', audio.getAudioState)
      const started = task.startTransTask()
      // From here on the task tells, and can be cancelled long before a dead line lets this end.
      isStarting.value = false
      await started
    })
    isStarting.value = false
    // A start that had got further has offered the sign-in itself.
    if (wasSignedIn && !auth.isAuthenticated && !ui.showLoginModal) askToSignInAgain()
  }

  async function startRecording(): Promise<void> {
    onStartPressed()
    if (isIosApp() && !hasAiDataConsent()) {
      showAiDataConsentModal.value = true
      return
    }
    if (task.speechShareModeEnabled && task.taskStatus === 'idle' && !presentationPort.session()) {
      // The start that follows the dialog waits for it.
      if (auth.isAuthenticated) void retryAudio()
      await awaitDeferredSetup()
      presentationPort.openStartDialog()
      return
    }
    await startTask()
  }

  async function acceptAiDataConsent(): Promise<void> {
    storeAiDataConsent()
    showAiDataConsentModal.value = false
    await startTask()
  }

  async function handlePauseOrResume(): Promise<void> {
    if (isMeantForStart()) return
    await attempt(() =>
      task.staysPaused
        ? task.resumeTransTask('refresh', 'task_resume', 'audio_control')
        : task.pauseTransTask(),
    )
  }

  return {
    startRecording,
    isStarting,
    handlePauseOrResume,
    handleStop: (press) => {
      // Keys, which click without a count, come to End only on purpose.
      if (press?.detail === 0 || !isMeantForStart()) ui.showStopTransConfirmModal = true
    },
    showAiDataConsentModal,
    acceptAiDataConsent,
  }
}
