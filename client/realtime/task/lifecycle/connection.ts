/**
 * The connection of the task, one at a time. A start or resume that was given up while it was still
 * connecting leaves no socket behind, and a new one never travels on an old task's socket.
 */
import type { Ref } from 'vue'
import type { Timers } from '@shared/util/timers'
import { PATIENCE_MS } from '@/core/http'

export interface ConnectableSocket {
  readonly isConnected: Readonly<Ref<boolean>>
  /** Settles in every case; a `disconnect` meanwhile makes it reject. */
  connect(url: string): Promise<boolean>
  disconnect(reason?: string): void
}

export type ConnectOutcome = 'open' | 'failed' | 'abandoned'

export interface TaskConnection {
  isConnected(): boolean
  open(url: string): Promise<ConnectOutcome>
  /** Ends what is open and gives up what is still connecting. */
  close(reason: string): void
}

export function createTaskConnection(socket: ConnectableSocket, timers: Timers): TaskConnection {
  let newest = 0
  let isConnecting = false

  function close(reason: string): void {
    if (!isConnecting && !socket.isConnected.value) return
    newest += 1
    isConnecting = false
    socket.disconnect(reason)
  }

  async function connect(url: string): Promise<boolean> {
    try {
      return await socket.connect(url)
    } catch (error) {
      console.warn('[TransRecord] connect failed:', error instanceof Error ? error.message : typeof error)
      return false
    }
  }

  /** A handshake that went out while the line stood is never answered, so it is begun anew soon. */
  async function reach(url: string, isWanted: () => boolean): Promise<boolean> {
    for (const patienceMs of PATIENCE_MS) {
      let isUnanswered = false
      const callOff = timers.after(patienceMs, () => {
        isUnanswered = isWanted()
        if (isUnanswered) socket.disconnect('unanswered')
      })
      const isOpen = await connect(url)
      callOff()
      if (isOpen || !isUnanswered || !isWanted()) return isOpen
    }
    return false
  }

  async function open(url: string): Promise<ConnectOutcome> {
    close('replaced')
    newest += 1
    const own = newest
    isConnecting = true
    const isOpen = await reach(url, () => own === newest)
    if (own !== newest) return 'abandoned'
    isConnecting = false
    return isOpen ? 'open' : 'failed'
  }

  return { isConnected: () => socket.isConnected.value, open, close }
}
