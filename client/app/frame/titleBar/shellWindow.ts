/*
 * Finds out what the desktop shell lets the page do with its window, and gives the title bar the
 * state and the controls for it. `start` fills `shell`, from which `height` and `canStayOnTop`
 * follow; before that, and without a shell, there is no title bar and the height is 0. Failed
 * calls for the feature flags, the pin and the reload are logged and not thrown.
 */
import { computed, ref, shallowRef } from 'vue'
import {
  desktopApi,
  getDesktopSystemInfo,
  isNativeFeatureSupportedForContext,
  NATIVE_FEATURE,
} from '@/core/platform'

const TAG = '[TitleBarOverlay]'
/** What the system calls itself, in the words of the client. */
const PLATFORM: Record<string, string> = { win32: 'windows', darwin: 'mac' }
/**
 * In pixels. A platform must also be listed here to get a title bar from the page at all, as
 * `detect` checks.
 */
const HEIGHTS: Record<string, number> = { windows: 32, mac: 36 }

interface ShellWindow {
  /**
   * Null without a shell. A system that `PLATFORM` doesn't list keeps the name it gave itself.
   */
  platform: string | null
  /** The shell leaves the title bar to the page. */
  hasOwnTitleBar: boolean
  supportsFloatingWindow: boolean
  supportsSpeakerLabels: boolean
}
const NO_SHELL: ShellWindow = {
  platform: null,
  hasOwnTitleBar: false,
  supportsFloatingWindow: false,
  supportsSpeakerLabels: false,
}

/**
 * Only an explicit true counts: a missing method, a missing flag and a failed call all mean no.
 */
async function askForTitleBar(): Promise<boolean> {
  try {
    return (await desktopApi()?.getFeatureFlags?.())?.supportsTitleBarOverlay === true
  } catch (error) {
    console.warn(TAG, 'The shell gave no feature flags:', error)
    return false
  }
}

async function detect(): Promise<ShellWindow> {
  const info = await getDesktopSystemInfo()
  if (!info) return NO_SHELL
  const platform = PLATFORM[info.platform] ?? info.platform
  // One supported feature is enough, so callers can pass the macOS and the Windows variant
  // together.
  const supports = (...features: string[]): boolean =>
    features.some((feature) =>
      isNativeFeatureSupportedForContext(feature, {
        isNativeApp: false,
        isDesktopShell: true,
        platform,
        nativeCapabilities: info.nativeCapabilities ?? {},
      }),
    )
  return {
    platform,
    // Elsewhere the system keeps its own frame around the window.
    hasOwnTitleBar: platform in HEIGHTS && (await askForTitleBar()),
    supportsFloatingWindow: supports(NATIVE_FEATURE.DESKTOP_MAC_PIP, NATIVE_FEATURE.DESKTOP_WINDOWS_PIP),
    supportsSpeakerLabels: supports(
      NATIVE_FEATURE.DESKTOP_MAC_PIP_SPEAKER_LABELS,
      NATIVE_FEATURE.DESKTOP_WINDOWS_PIP_SPEAKER_LABELS,
    ),
  }
}

/** The window around the page, as far as the desktop shell lets the page rule it. */
export function useShellWindow() {
  const shell = shallowRef(NO_SHELL)
  const alwaysOnTop = ref(false)
  // Reading and setting must both be possible; with one of them alone the pin isn't offered.
  const canStayOnTop = computed(() => {
    const api = desktopApi()
    return shell.value.hasOwnTitleBar && Boolean(api?.getAlwaysOnTop && api.setAlwaysOnTop)
  })

  async function start(): Promise<void> {
    shell.value = await detect()
    console.log(TAG, shell.value)
    // Can be asked only after `shell` is filled, since the answer depends on it.
    if (!canStayOnTop.value) return
    try {
      alwaysOnTop.value = (await desktopApi()?.getAlwaysOnTop?.()) === true
    } catch (error) {
      console.warn(TAG, 'Whether the window stays on top is not known:', error)
    }
  }

  // The pin changes only when the shell answers true. After a refusal, an error or a missing
  // method it keeps showing the last confirmed state.
  async function toggleAlwaysOnTop(): Promise<void> {
    const wanted = !alwaysOnTop.value
    try {
      if ((await desktopApi()?.setAlwaysOnTop?.(wanted)) === true) alwaysOnTop.value = wanted
    } catch (error) {
      console.warn(TAG, 'The window did not change its layer:', error)
    }
  }

  async function reload(): Promise<void> {
    try {
      await desktopApi()?.windowReload?.()
    } catch (error) {
      console.warn(TAG, 'The window did not reload:', error)
    }
  }

  return {
    shell,
    height: computed(() => HEIGHTS[shell.value.platform ?? ''] ?? 0),
    alwaysOnTop,
    canStayOnTop,
    start,
    toggleAlwaysOnTop,
    reload,
  }
}

export type ShellWindowControls = ReturnType<typeof useShellWindow>
