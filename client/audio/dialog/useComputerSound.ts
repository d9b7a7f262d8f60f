/** The computer's own sound; on an iPhone that of its other apps. */
import { computed, nextTick } from 'vue'
import { checkEchoRiskWarning } from '@/kit'
import { toast } from '@/kit/toast'
import { IosAppAudioBroadcastCancelledError, iosBroadcastStartPending } from '../phone/broadcastState'
import { phoneAudioPort } from '../phone/port'
import { useAudioStreamStore } from '../store'
import { useUserConfigStore } from '@/core/deviceSettings'
import { resolveUserErrorMessage } from '@/core/errors'
import {
  getBrowser,
  getDesktopOS,
  isAndroidApp,
  isAndroidUserAgent,
  isBrowser,
  isDesktop,
  isDesktopBrowser,
  isIosApp,
} from '@/core/platform'
import { type MessageKey, t } from '@/locales'
import { sourceDialogTaskPort } from './ports'
import type { SourceDialogProps } from './types'
import type { SourceSwitching } from './useSourceSwitching'

/**
 * The phone apps are settled first, so the later checks concern only the desktop shell and
 * browsers. An Android user agent rules out even a browser that counts as a desktop one.
 */
function isOffered(): boolean {
  if (isIosApp()) return phoneAudioPort.isIosAppAudioCaptureSupported()
  if (isAndroidApp()) return false
  return isDesktop() || (isDesktopBrowser() && !isAndroidUserAgent())
}

/**
 * Any browser gets the Mac tip, whatever its system; on Windows a third tip follows.
 */
function listTips(): MessageKey[] {
  if (isIosApp()) return ['audioSource.phoneInternalAudioTip']
  if (!isBrowser()) return ['audioSource.computerAudioTip']
  const tips: MessageKey[] = ['audioSource.computerAudioTip', 'audioSource.macTip']
  return getDesktopOS() === 'windows' ? [...tips, 'audioSource.windowsTip'] : tips
}

function switchedText(on: boolean): MessageKey {
  if (isIosApp()) {
    return on ? 'audioSource.phoneInternalAudioEnabled' : 'audioSource.phoneInternalAudioDisabled'
  }
  return on ? 'audioSource.systemAudioEnabled' : 'audioSource.systemAudioDisabled'
}

export function useComputerSound(props: SourceDialogProps, switching: SourceSwitching, close: () => void) {
  const audio = useAudioStreamStore()
  const userConfig = useUserConfigStore()
  const isOn = computed(() => audio.getAudioSourceState.systemEnabled)

  // A live task on an iPhone has one source or the other, so turning this one off means going over
  // to the microphone. That is remembered only after the switch has succeeded.
  async function switchTask(on: boolean): Promise<void> {
    if (on) {
      // The system's picker comes up now: the popover would lie under it.
      close()
      // Gives Vue time to take the popover away before the picker is asked for.
      await nextTick()
    }
    await switching.switchTaskSource(on ? 'internal' : 'microphone')
    if (!on) switching.rememberMicrophone(true)
  }

  // The wish is stored for the next time only after the toggle went through; a failure goes to the
  // caller's catch and leaves the stored value as it was.
  async function switchStore(on: boolean): Promise<void> {
    await audio.toggleSystem(on)
    if (isDesktop()) userConfig.setPreferredDesktopSystemEnabled(on)
    if (on && isIosApp()) sourceDialogTaskPort.interruptAllTts()
  }

  // Every switch of the box ends here, and failures become a toast instead of reaching the caller.
  // With allowSystemAudio off, nothing happens.
  async function change(on: boolean): Promise<void> {
    if (!props.allowSystemAudio) return
    try {
      // Stands before the check for isBusy, so that the picker can be shown again even while the
      // switch that waits for it counts as busy. The value of on plays no part here.
      if (isIosApp() && iosBroadcastStartPending.value)
        return void (await phoneAudioPort.presentIosBroadcastPicker())
      if (switching.isBusy.value) return
      if (getBrowser() === 'safari') {
        toast.warning(t('uiText.safariSystemAudioUnsupported'))
        return
      }
      const isTaskLive = switching.isIosTaskLive()
      // Success is reported only after this has finished. For a live task on an iPhone the task
      // changes its source; otherwise the store toggles the capture.
      await (isTaskLive ? switchTask(on) : switchStore(on))
      toast.success(t(switchedText(on)))
      if (on && !isIosApp()) checkEchoRiskWarning(t)
    } catch (error) {
      // The user dismissed the broadcast, which is not a failure to report.
      if (error instanceof IosAppAudioBroadcastCancelledError) return
      toast.error(resolveUserErrorMessage(error, t('audioSource.systemAudioFailed')))
    }
  }

  return {
    isShown: computed(
      () => props.allowSystemAudio && !props.callRuntime && !props.setupMicrophones && isOffered(),
    ),
    isAvailable: computed(() => audio.systemAudioAvailable),
    isOn,
    // The texts are functions, so they are looked up anew at each call and not fixed when the
    // composable is set up.
    label: (): string => t(isIosApp() ? 'audioSource.phoneInternalAudio' : 'audioSource.computerAudio'),
    tips: (): string[] => listTips().map((key) => t(key)),
    level: (): number => audio.getSystemVolume,
    change,
  }
}
