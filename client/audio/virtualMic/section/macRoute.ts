/** Switches the virtual microphone of macOS, and keeps it connected while it is wanted. */
import { computed, type Ref, ref } from 'vue'
import type { MacVirtualMicStatus } from '@shared/desktop/virtualMic'
import { toast } from '@/kit/toast'
import { desktopApi } from '@/core/platform'
import type { t as lookUp } from '@/locales'
import { isHelperMissing } from '../../pcm/desktopCapture'
import {
  ensureMacSystemVirtualMicConnected,
  isMacVirtualMicAvailable,
  readMacVirtualMicStatus,
} from '../macConnection'
import { defaultMacVirtualMicStatus } from '../status'
import type { VirtualMicChoice, VirtualMicConfig } from './choice'
import { shellFailure } from './shellFailure'
import { createShellStatus } from './shellStatus'

/** The shell's words when the client has made no sound yet, so that there is nothing to tap. */
const NO_SOUND_YET = 'No active Core Audio process object found'
const LOG = '[AudioSourceDialog]'

export interface SilentOption {
  /** No notices, and the guide stays as it is. */
  silent?: boolean
}

export interface MacRouteNeeds {
  choice: VirtualMicChoice
  userConfig: VirtualMicConfig
  t: typeof lookUp
  isGuideShown: Ref<boolean>
}

/**
 * A shell without this method does not cause an error: the answer is then a copy of the default
 * status.
 */
async function enable(enabled: boolean, keepLocalPlayback: boolean): Promise<MacVirtualMicStatus> {
  const set = desktopApi()?.setMacVirtualMicEnabled
  return set ? await set(enabled, keepLocalPlayback) : { ...defaultMacVirtualMicStatus }
}

/**
 * The status holds what the shell last said, while the choice holds what the user wants. The two
 * may differ: switched on but not yet connected is a normal state, which refresh tries to resolve.
 */
export function createMacRoute({ choice, userConfig, t, isGuideShown }: MacRouteNeeds) {
  // Results of switching go through keep, and plain questions through read. A read that began
  // before a switch then cannot overwrite the newer status.
  const { current: status, read, keep } = createShellStatus<MacVirtualMicStatus>(defaultMacVirtualMicStatus)
  const isConnecting = ref(false)
  // The enabled flag is shared by the modes, so the mode has to be checked as well.
  const isEnabled = computed(() => choice.isEnabled.value && choice.isFor('macos-system'))

  // An empty message would make a blank notice, so a general text replaces it.
  const explain = (message: string): string =>
    isHelperMissing(message)
      ? t('audioSource.systemAudioHelperMissing')
      : message || t('audioSource.virtualMicMacPrototypeToast')

  /** Takes seconds while the client is silent, so nobody waits for it. */
  async function connect(): Promise<void> {
    // A call during a running connection is dropped, not queued. Repeated refreshes therefore do
    // not pile up.
    if (isConnecting.value) return
    isConnecting.value = true
    try {
      // This answers nothing and reports no failure, so the status has to be read again to learn
      // whether the helper stands.
      await ensureMacSystemVirtualMicConnected(userConfig.config.audioSource)
      await read(readMacVirtualMicStatus)
    } catch (error) {
      console.error(LOG, 'The virtual microphone was not connected:', error)
    } finally {
      isConnecting.value = false
    }
  }

  // Once the status is read, an enabled choice is switched off on an unsupported system, or
  // connected in the background if the helper is not ready. The caller waits for the reading, not
  // for that connection.
  async function refresh(): Promise<void> {
    if (!isMacVirtualMicAvailable()) return
    try {
      await read(readMacVirtualMicStatus)
    } catch (error) {
      console.error(LOG, 'The state of the virtual microphone is unknown:', error)
      // An unanswered question proves nothing about support, so the user's choice is left as it
      // is.
      return
    }
    if (!isEnabled.value) return
    if (!status.value.supported) choice.switchOff()
    else if (!status.value.nativeHelperReady) void connect()
  }

  async function toggle(enabled: boolean, { silent = false }: SilentOption = {}): Promise<void> {
    const say = (type: 'success' | 'info' | 'warning' | 'error', text: string): void => {
      if (!silent) toast[type](text)
    }
    if (!status.value.supported) {
      say('warning', t('audioSource.virtualMicMacToggleBlocked'))
      if (!silent) isGuideShown.value = true
      return
    }
    // Stored before the shell is asked, and matches the true passed to it below. It stays stored
    // even if the shell refuses.
    if (enabled) userConfig.setVirtualMicKeepLocalPlayback(true)
    try {
      // The choice is stored only after this succeeds, so a refusal leaves it as it was.
      keep(await enable(enabled, true))
    } catch (error) {
      const message = shellFailure(error)
      // Only switching on may end without sound and still count. The same words while switching
      // off are treated as an ordinary failure.
      if (!enabled || !message.includes(NO_SOUND_YET)) {
        console.error(LOG, 'The virtual microphone was not switched:', error)
        say('error', explain(message))
        return
      }
      // Counts as switched on: the next spoken translation connects it.
      choice.store('macos-system', true)
      say('info', t('audioSource.virtualMicMacAwaitPlayback'))
      if (!silent) isGuideShown.value = true
      // Must follow the storing of the choice: refresh connects only what is enabled, and would
      // otherwise just read the status.
      await refresh()
      return
    }
    choice.store('macos-system', enabled)
    say(
      'success',
      t(enabled ? 'audioSource.virtualMicActivatedToast' : 'audioSource.virtualMicDisabledToast'),
    )
    // The shell can accept the switch before its helper is ready, in which case a second notice
    // follows the success.
    if (enabled && !status.value.nativeHelperReady) say('info', t('audioSource.virtualMicMacPrototypeToast'))
  }

  // While the route is off, the preference is just stored and the shell is not called. With the
  // route on, the shell is told to switch on again with the new value. A failure does not take the
  // stored preference back.
  async function toggleLocalPlayback(keepsPlaying: boolean): Promise<void> {
    userConfig.setVirtualMicKeepLocalPlayback(keepsPlaying)
    try {
      if (isEnabled.value) keep(await enable(true, keepsPlaying))
      toast.success(
        t(
          keepsPlaying
            ? 'audioSource.virtualMicMacLocalPlaybackEnabledToast'
            : 'audioSource.virtualMicMacLocalPlaybackDisabledToast',
        ),
      )
    } catch (error) {
      const message = shellFailure(error)
      if (!message.includes(NO_SOUND_YET)) {
        console.error(LOG, 'The local playback was not switched:', error)
        toast.error(explain(message))
        return
      }
      toast.info(t('audioSource.virtualMicMacAwaitPlayback'))
      // Reads the status again and, if the helper is not ready, starts connecting in the
      // background.
      await refresh()
    }
  }

  return { status, isEnabled, refresh, toggle, toggleLocalPlayback }
}
