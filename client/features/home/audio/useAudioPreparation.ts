import { onMounted } from 'vue'
import { toast } from '@/kit/toast'
import { useAudioStreamStore } from '@/audio'
import { resolveUserErrorMessage } from '@/core/errors'
import { getAppPlatform, hasPrivacyConsent, isAndroidApp, isDesktop, isHarnessMode } from '@/core/platform'
import { useVersionStore } from '@/core/versions'
import { t } from '@/locales'

/** Android apps from other stores may not touch the microphone before the privacy consent. */
const mayTouchMicrophone = (): boolean =>
  !isAndroidApp() || isHarnessMode() || hasPrivacyConsent() || getAppPlatform() === 'google'

async function learnVersion(): Promise<void> {
  if (!isDesktop()) return
  try {
    await useVersionStore().initVersionInfo()
  } catch (error) {
    console.warn('[AudioControl] the version is not known:', error)
  }
}

/** Opens the preferred source as soon as the control stands. */
export function useAudioPreparation(): { retryAudio(): Promise<void> } {
  const audio = useAudioStreamStore()
  /** The source could not be opened, or not yet. */
  let isDue = false

  async function prepare(): Promise<boolean> {
    try {
      await audio.initialize()
      isDue = false
      return true
    } catch (error) {
      console.error('[AudioControl] audio could not be initialized:', error)
      // Without the computer's sound, the microphone may be open alone.
      isDue = audio.getDeviceState !== 'READY'
      return false
    }
  }

  onMounted(async () => {
    await learnVersion()
    isDue = !mayTouchMicrophone()
    if (isDue || (await prepare())) return
    toast.error(resolveUserErrorMessage(audio.microphoneObstacle, t('audioControl.audioInitFailed')))
  })

  return {
    /** A microphone that was refused or had to wait may be allowed by now. Whoever starts says it when it is not. */
    async retryAudio() {
      if (isDue && audio.getDeviceState !== 'READY') await prepare()
    },
  }
}
