/** On Android the native session keeps microphone and background audio for as long as a task needs them. */
import { createLatest } from '@shared/util/latest'
import { isAndroidApp } from '@/core/platform'
import type { CaptureState } from '../state'
import { phoneAudioPort } from './port'

const TASK_USAGE = 'task'

export interface PhoneTaskAudioPort {
  /** False when a newer request took over. */
  prepareAndroidTaskAudio(): Promise<boolean>
  releaseAndroidTaskAudio(): void
  retainAndroidTaskAudioForReconnect(): boolean
  endAndroidReconnectAudioRetention(release?: boolean): void
  /** Capturing for a task, and allowed to in the background. */
  useForTask(): Promise<void>
  /** Recording ended or rests; kept when a reconnection will go on with it. */
  dropTaskUsage(): void
  readonly isPrepared: boolean
}

export function createPhoneTaskAudio(state: CaptureState): PhoneTaskAudioPort {
  let prepared = false
  const latest = createLatest()

  const useForTask = async (): Promise<void> => {
    await phoneAudioPort
      .getMobileAudioSession()
      ?.setUsage(TASK_USAGE, { mode: 'duplex', backgroundAllowed: true })
  }

  function clearUsage(): void {
    prepared = false
    phoneAudioPort
      .getMobileAudioSession()
      ?.setUsage(TASK_USAGE, null)
      .catch((error: unknown) => {
        console.error('[AudioStream] phone audio was not released:', error)
        state.deviceState = 'ERROR'
      })
  }

  function releaseAndroidTaskAudio(): void {
    if (!prepared) return
    latest.cancel()
    clearUsage()
  }

  async function prepareAndroidTaskAudio(): Promise<boolean> {
    if (!isAndroidApp() || !state.nativeOwnerActive || !phoneAudioPort.getMobileAudioSession()) return true
    const isCurrent = latest.begin()
    prepared = true
    try {
      await useForTask()
    } catch (error) {
      if (!isCurrent()) return false
      releaseAndroidTaskAudio()
      throw error
    }
    return isCurrent()
  }

  return {
    prepareAndroidTaskAudio,
    releaseAndroidTaskAudio,
    retainAndroidTaskAudioForReconnect() {
      state.androidReconnectRetained =
        isAndroidApp() && state.nativeOwnerActive && state.recordingState === 'RECORDING'
      return state.androidReconnectRetained
    },
    endAndroidReconnectAudioRetention(release = false) {
      if (!state.androidReconnectRetained) return
      state.androidReconnectRetained = false
      if (!release) return
      latest.cancel()
      clearUsage()
    },
    useForTask,
    dropTaskUsage() {
      if (!state.androidReconnectRetained) clearUsage()
    },
    get isPrepared() {
      return prepared
    },
  }
}
