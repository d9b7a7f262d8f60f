/*
 * Brings the browser's online and offline events, changes of the connection type and, in the app,
 * the phone's own events together in one callback. A single abort signal ends all of them, the
 * phone's part included. One change may be reported by several sources, so the receiver has to
 * bear repetitions.
 */
import { isApp } from '@/core/platform'
import type { NetworkChange } from './networkRecovery'

interface NetworkInformation extends EventTarget {
  type?: string
}

async function watchPhone(onChange: (change: NetworkChange) => void, stopped: AbortSignal): Promise<void> {
  // The caller doesn't wait for this, so a failure must end here. The browser's events go on
  // without the phone's.
  try {
    const { watchPhoneNetwork } = await import('./phoneNetwork')
    await watchPhoneNetwork(onChange, stopped)
  } catch (error) {
    console.debug('[WebSocket] network events of the phone are not available:', error)
  }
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
      // The event also fires when only the quality of the connection changes, with the type as
      // before.
      if (!type || type === lastType) return
      lastType = type
      onChange({ connected: type !== 'none' && navigator.onLine, source: 'browser_type' })
    },
    { signal },
  )
  if (isApp()) void watchPhone(onChange, signal)
  return () => watching.abort()
}
