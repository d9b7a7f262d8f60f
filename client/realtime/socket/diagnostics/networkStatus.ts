/*
 * Merges the browser's online and offline events, its connection type and a phone plugin's events
 * into one callback, each report tagged with its source. A single abort signal ends them all: it
 * removes the browser listeners and makes the plugin part undo itself. The plugin is set up
 * asynchronously, so that part checks the signal again after waiting. Reports of different sources
 * are not merged, so one outage can arrive more than once.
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

interface NetworkInformation extends EventTarget {
  type?: string
}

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

/** The phone's own news of its network. */
async function watchPhone(onChange: (change: NetworkChange) => void, stopped: AbortSignal): Promise<void> {
  const plugin = phonePlugin<NetworkPlugin>(PHONE_PLUGIN.rovaraDir)
  // Stopping may happen while the capabilities are awaited; then nothing is registered at all.
  if (!plugin || !(await hasNetworkEvents()) || stopped.aborted) return
  const listener = await plugin.addListener('networkStatusChanged', ({ connected, initial }) => {
    // The initial report tells a state, not a change, and is skipped. A missing connected counts
    // as offline.
    if (!initial && !stopped.aborted) onChange({ connected: connected === true, source: 'native' })
  })
  await plugin.startNetworkMonitoring()
  const undo = async (): Promise<void> => {
    await listener.remove()
    await plugin.stopNetworkMonitoring()
  }
  // A listener added to a signal that has already aborted never fires, so a stop during the setup
  // is undone directly.
  if (stopped.aborted) return undo()
  stopped.addEventListener('abort', () => {
    undo().catch(logPluginFailure)
  })
}

function logPluginFailure(error: unknown): void {
  console.debug('[WebSocket] network events of the phone are not available:', error)
}

/** Reports every change of the network until the returned function is called. */
export function watchNetworkStatus(onChange: (change: NetworkChange) => void): () => void {
  const watching = new AbortController()
  const { signal } = watching
  const { connection } = navigator as Navigator & { connection?: NetworkInformation }
  let lastType = connection?.type

  window.addEventListener('online', () => onChange({ connected: true, source: 'browser_online' }), { signal })
  window.addEventListener('offline', () => onChange({ connected: false, source: 'browser_offline' }), {
    signal,
  })
  connection?.addEventListener?.(
    'change',
    () => {
      const { type } = connection
      // The browser also fires this event when only speed estimates change. Going from wifi to
      // cellular is reported, wifi to wifi is not.
      if (!type || type === lastType) return
      lastType = type
      onChange({ connected: type !== 'none' && navigator.onLine, source: 'browser_type' })
    },
    { signal },
  )
  watchPhone(onChange, signal).catch(logPluginFailure)
  return () => watching.abort()
}
