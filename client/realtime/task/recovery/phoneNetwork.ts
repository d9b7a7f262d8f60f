/*
 * Passes on network events from the phone's plugin, provided the plugin exists and the platform
 * supports them. The promise stays pending for as long as the watching lasts: the listener is
 * added, monitoring starts, and the abort signal then lets both be undone. A stop may come at any
 * await, so the signal is looked at again after the slow steps.
 */
import {
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  getNativeCapabilities,
  getPlatform,
  isApp,
  isDesktop,
  isNativeFeatureSupportedForContext,
  phonePlugin,
} from '@/core/platform'
import type { PhoneListenerHandle } from '@/core/platform'
import type { NetworkChange } from './networkRecovery'

interface NetworkPlugin {
  addListener: (
    event: 'networkStatusChanged',
    listener: (status: { connected?: boolean; initial?: boolean }) => void,
  ) => Promise<PhoneListenerHandle>
  startNetworkMonitoring: () => Promise<unknown>
  stopNetworkMonitoring: () => Promise<unknown>
}

async function hasNetworkEvents(): Promise<boolean> {
  return isNativeFeatureSupportedForContext(NATIVE_FEATURE.RUNTIME_NETWORK_EVENTS, {
    isNativeApp: isApp(),
    isDesktopShell: isDesktop(),
    platform: await getPlatform(),
    appVersionCode: null,
    nativeCapabilities: await getNativeCapabilities(),
  })
}

/**
 * A signal that is already aborted fires no further event. Without the first check, a stop during
 * the start would leave the monitoring on and the listener in place.
 */
const whenAborted = (signal: AbortSignal): Promise<void> =>
  new Promise((resolve) => {
    if (signal.aborted) resolve()
    else signal.addEventListener('abort', () => resolve())
  })

/** The phone's own network events, until stopped. */
export async function watchPhoneNetwork(
  onChange: (change: NetworkChange) => void,
  stopped: AbortSignal,
): Promise<void> {
  const plugin = phonePlugin<NetworkPlugin>(PHONE_PLUGIN.rovaraDir)
  // The signal is checked last because the stop may come while the capabilities are being asked
  // for.
  if (!plugin || !(await hasNetworkEvents()) || stopped.aborted) return
  // Added before the monitoring starts, so that no early event is missed. A status without
  // `connected` counts as offline.
  const listener = await plugin.addListener('networkStatusChanged', ({ connected, initial }) => {
    if (!initial && !stopped.aborted) onChange({ connected: connected === true, source: 'native' })
  })
  // The listener goes even when the start or the stop of the monitoring fails.
  try {
    await plugin.startNetworkMonitoring()
    await whenAborted(stopped)
    await plugin.stopNetworkMonitoring()
  } finally {
    await listener.remove()
  }
}
