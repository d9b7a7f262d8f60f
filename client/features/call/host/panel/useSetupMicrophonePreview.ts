/** The level of the chosen microphone while a call is set up. It never makes the platform ask for a permission. */
import { useDocumentVisibility, useEventListener } from '@vueuse/core'
import { computed, onActivated, onDeactivated, onScopeDispose, type Ref, ref, watch } from 'vue'
import { phoneAudioPort } from '@/audio'
import { isMacVirtualMicAvailable } from '@/audio/virtualMic'
import { useUserConfigStore } from '@/core/deviceSettings'
import {
  desktopApi,
  getAppPlatform,
  hasPrivacyConsent,
  isAndroidApp,
  isApp,
  isDesktop,
  isDesktopBrowser,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  phonePlugin,
} from '@/core/platform'
import { logFailure } from '../../api/failures'
import { usePhoneModeStore } from '../../mode/phoneMode'
import { DEFAULT_DEVICE } from '../../runtime/state'
import type { CallLinkHostStore } from '../store'

/** True when the microphone opens without a question. Rejects where the platform can't say. */
export async function checkMicrophonePermission(): Promise<boolean> {
  const desktop = desktopApi()
  if (desktop && isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MICROPHONE_PERMISSION)) {
    return (await desktop.hasMicrophonePermission?.()) === true
  }
  // Without the virtual microphone the answer is false, and no preview starts.
  if (desktop?.platform === 'darwin') {
    return (
      isMacVirtualMicAvailable() && (await desktop.getMacVirtualMicStatus?.())?.microphoneAccess === 'granted'
    )
  }
  // A state of 'prompt' counts as no, and so does a browser without the permissions API.
  return (await navigator.permissions?.query({ name: 'microphone' }))?.state === 'granted'
}

/** In a phone shell false until the shell has said otherwise. */
function useAppInForeground(): Ref<boolean> {
  const isActive = ref(!isApp())
  const app = isApp() ? phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app) : null
  if (!app) return isActive
  // An event is newer than the answer to getState: if 'inactive' is reported first and an older
  // 'active' arrives afterwards, the answer is dropped.
  let wasTold = false
  const onFailure = (error: unknown): void => logFailure('The state of the app is unknown', error)
  const listening = app.addListener('appStateChange', (state) => {
    wasTold = true
    isActive.value = state.isActive
  })
  app.getState().then((state) => wasTold || (isActive.value = state.isActive), onFailure)
  // The handle comes as a promise, so a scope that ends before the listener is registered still
  // removes it.
  onScopeDispose(() => void listening.then((handle) => handle.remove()).catch(onFailure))
  return isActive
}

/**
 * Needs all four at once: the component is not parked by keep-alive, the page is not put away, the
 * document is visible and the app is in front.
 */
function useIsLookedAt(): () => boolean {
  const [isActive, isShown] = [ref(true), ref(true)]
  const visibility = useDocumentVisibility()
  const isInForeground = useAppInForeground()
  onActivated(() => (isActive.value = true))
  onDeactivated(() => (isActive.value = false))
  useEventListener(['pagehide', 'pageshow'], ({ type }) => (isShown.value = type === 'pageshow'))
  return () => isActive.value && isShown.value && visibility.value !== 'hidden' && isInForeground.value
}

async function preview(host: CallLinkHostStore, deviceId: string, signal: AbortSignal): Promise<void> {
  // A level that arrives after the abort would overwrite the zero set by the cleanup.
  const onLevel = (level: number): void => void (signal.aborted || (host.setupInputLevel = level))
  await usePhoneModeStore().waitForIdleMicrophone()
  // The wait may outlast the choice of device, or setup itself.
  if (signal.aborted) return
  if (isApp()) {
    if (isAndroidApp() && getAppPlatform() !== 'google' && !hasPrivacyConsent()) return
    return phoneAudioPort.getMobileAudioSession()?.previewMicrophone(deviceId || null, signal, onLevel)
  }
  if (!(await checkMicrophonePermission())) return
  const used = await host.runtime.previewWebMicrophone(deviceId || null, signal, onLevel)
  // An empty text stands for the default device, since null means that nothing is metered.
  if (used && !signal.aborted) host.setupPreviewDeviceId = used === DEFAULT_DEVICE ? '' : used
}

export function useSetupMicrophonePreview(host: CallLinkHostStore, paused: Readonly<Ref<boolean>>): void {
  const userConfig = useUserConfigStore()
  const isLookedAt = useIsLookedAt()
  const deviceChanges = ref(0)
  const wasUnmuted = ref(false)
  const isInSetup = (): boolean => host.phoneModeEnabled && host.stage === 'setup'

  /** On a computer, somebody who keeps their microphone off has to ask for it here first. */
  function isWanted(): boolean {
    // In the app the rule about asking first doesn't apply; native audio support alone decides.
    if (isApp()) return isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_NATIVE_AUDIO)
    if (!isDesktop() && !isDesktopBrowser()) return true
    return wasUnmuted.value || host.setupMicrophoneChosen || userConfig.getPreferredMicrophoneEnabled()
  }

  // Null stops the preview, while an empty text is a valid choice and previews the default
  // microphone.
  const device = computed(() => {
    const isFree = isInSetup() && !host.isBusy && !host.runtime.micMuted && !paused.value
    return isFree && isLookedAt() && isWanted() ? host.setupMicrophoneId : null
  })

  // The chosen id may stay the same when hardware changes, so a counter restarts the preview.
  if (!isApp()) useEventListener(navigator.mediaDevices, 'devicechange', () => (deviceChanges.value += 1))
  // Once unmuted during setup, the wish is remembered through later mutes and forgotten on leaving
  // setup. Synchronous, because a mute and unmute within one tick would otherwise cancel out
  // unseen.
  watch(
    [isInSetup, () => host.runtime.micMuted],
    ([inSetup, isMuted], [, wasMuted]) =>
      (wasUnmuted.value = inSetup && (wasUnmuted.value || (wasMuted && !isMuted))),
    { flush: 'sync' },
  )
  // Every change ends the old preview before another begins. Being synchronous, it signals the
  // abort at the very moment the host becomes busy, mutes or looks away, not a tick later.
  watch(
    [device, deviceChanges, () => host.setupPreviewRetry],
    ([deviceId], _before, onCleanup) => {
      if (deviceId === null) return
      const run = new AbortController()
      onCleanup(() => {
        run.abort()
        host.setupInputLevel = 0
        host.setupPreviewDeviceId = null
      })
      preview(host, deviceId, run.signal).catch((error: unknown) => {
        logFailure('No preview of the microphone', error)
        // No late level may move the meter after a failure.
        run.abort()
      })
    },
    { immediate: true, flush: 'sync' },
  )
}
