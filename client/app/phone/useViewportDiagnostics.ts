/*
 * Keeps the phone's model and screen size in the properties that the diagnostics and the analytics
 * send along. A first report goes out on mounting with what is known at once, and a second follows
 * when the device has described itself. Later changes of the layout report immediately, those of
 * the window's size after a pause. All of them pass through `update`, which falls silent after
 * unmounting.
 */
import { onMounted, onUnmounted, watch } from 'vue'
import {
  type AnalyticsDeviceInfo,
  type AnalyticsProperties,
  buildDeviceAnalyticsProperties,
  buildViewportAnalyticsProperties,
  registerPostHogProperties,
} from '@/core/analytics'
import {
  ensureArmsInitialized,
  getDiagnosticSuperProperties,
  setDiagnosticSuperProperties,
} from '@/core/diagnostics'
import {
  isAndroidApp,
  isApp,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  phonePlugin,
} from '@/core/platform'
import { duoLayoutActive } from '@/kit'

const RESIZE_DEBOUNCE_MS = 300

/**
 * `unknown` is kept apart from false: an app without the feature cannot tell whether two panes are
 * shown, whereas Android always reports false.
 */
function dualPaneFlag(): boolean | 'unknown' {
  if (isAndroidApp()) return false
  return isNativeFeatureSupported(NATIVE_FEATURE.IOS_DUO_WEB_CONTROLS) ? duoLayoutActive.value : 'unknown'
}

/**
 * Undefined covers a missing feature, a missing plugin and a failed call alike; the first report
 * then simply stands.
 */
async function readDevice(): Promise<AnalyticsDeviceInfo | undefined> {
  if (!isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_DEVICE_INFO)) return undefined
  try {
    return await phonePlugin<{ getInfo(): Promise<AnalyticsDeviceInfo> }>(PHONE_PLUGIN.device)?.getInfo()
  } catch (error) {
    console.debug('[ViewportDiagnostics] The device did not describe itself:', error)
    return undefined
  }
}

/** Adds the phone's model and the size of its screen to everything that is reported. */
export function useViewportDiagnostics(): void {
  if (!isApp()) return
  let isDisposed = false
  let timer: ReturnType<typeof setTimeout> | undefined

  function update(device: AnalyticsProperties = {}): void {
    // `readDevice` may answer after the component is gone, and no cleanup can call that answer
    // back.
    if (isDisposed) return
    const viewport = buildViewportAnalyticsProperties(innerWidth, innerHeight, dualPaneFlag())
    // Resizes pass no device, and the model reported earlier stays in the properties. They are
    // read back below so that both services get the merged set.
    setDiagnosticSuperProperties({ ...device, ...viewport })
    const properties = getDiagnosticSuperProperties()
    ensureArmsInitialized({ properties })
    registerPostHogProperties(properties)
  }

  function updateSoon(): void {
    clearTimeout(timer)
    timer = setTimeout(() => update(), RESIZE_DEBOUNCE_MS)
  }

  watch(duoLayoutActive, () => update())
  onMounted(async () => {
    update(buildDeviceAnalyticsProperties())
    // Added before the `await`, so that a resize during the reading counts and unmounting always
    // finds the listener to remove.
    window.addEventListener('resize', updateSoon)
    const device = await readDevice()
    if (device) update(buildDeviceAnalyticsProperties(device))
  })
  onUnmounted(() => {
    isDisposed = true
    clearTimeout(timer)
    window.removeEventListener('resize', updateSoon)
  })
}
