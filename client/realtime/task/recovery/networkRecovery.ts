import { steadyTimers } from '@/core/timers'

/** A network that comes back often changes once more right away. */
const SETTLE_MS = 300

export interface NetworkChange {
  connected: boolean
  source: 'browser_online' | 'browser_offline' | 'browser_type' | 'native'
}

export type RecoveryPhase =
  | 'probe_started'
  | 'connection_healthy'
  | 'reconnect_requested'
  | 'probe_unavailable'

export interface NetworkRecoveryOptions {
  /** Names the running task's connection; null while there is nothing to save. */
  getActiveKey: () => string | null
  probe: (signal: AbortSignal) => Promise<boolean>
  /** The connection is dead: close it and reconnect. */
  recover: () => void
  report: (properties: { phase: RecoveryPhase; source: string; elapsed_ms?: number }) => void
}

/**
 * After a change of the network a socket may be dead without knowing it, and the heartbeat would take
 * 20 seconds to notice. This asks at once.
 */
export function createNetworkRecoveryProbe(options: NetworkRecoveryOptions) {
  let current: AbortController | null = null
  let isConnected = true

  function cancel(): void {
    current?.abort()
    current = null
  }

  async function run(key: string, source: string, work: AbortController): Promise<void> {
    const isValid = (): boolean => !work.signal.aborted && isConnected && options.getActiveKey() === key
    if (!isValid()) return
    const startedAt = performance.now()
    options.report({ phase: 'probe_started', source })
    let isAlive: boolean
    try {
      isAlive = await options.probe(work.signal)
    } catch {
      // Nothing is known about the connection; the heartbeat will tell.
      if (isValid()) options.report({ phase: 'probe_unavailable', source })
      return
    }
    if (!isValid()) return
    const phase = isAlive ? 'connection_healthy' : 'reconnect_requested'
    options.report({ phase, source, elapsed_ms: Math.round(performance.now() - startedAt) })
    if (!isAlive) options.recover()
  }

  function handle({ connected, source }: NetworkChange): void {
    isConnected = connected
    if (!connected) return cancel()
    const key = options.getActiveKey()
    if (key === null || current) return
    const work = new AbortController()
    current = work
    const finish = (): void => {
      if (current === work) current = null
    }
    const callOff = steadyTimers.after(SETTLE_MS, () => {
      run(key, source, work)
        .catch((error: unknown) => console.error('[WebSocket] network recovery failed:', error))
        .finally(finish)
    })
    work.signal.addEventListener('abort', callOff)
  }

  return { handle, cancel }
}
