import { useUserConfigStore } from '@/core/deviceSettings'
import { isAndroidApp, isIosApp } from '@/core/platform'
import type { CaptureState } from '../state'

/** Chooses where speech is played. Android decides that itself. */
export const createSpeakerChoice = (state: CaptureState) =>
  async function selectSpeaker(deviceId?: string | null, skipSave = false): Promise<void> {
    state.currentSpeakerId = isAndroidApp() ? null : deviceId || null
    if (skipSave) return
    try {
      useUserConfigStore().saveSpeakerDeviceId(state.currentSpeakerId)
    } catch (error) {
      console.error('[AudioStream] speaker choice was not saved:', error)
    }
  }

/** Only an iPhone's page moves the speaker along with the microphone, where the platform lets it. */
export const supportsWebSpeakerSinkSwitch = (): boolean =>
  isIosApp() && ('setSinkId' in HTMLMediaElement.prototype || 'setSinkId' in AudioContext.prototype)
