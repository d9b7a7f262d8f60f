/** Before a window closes, its page hands over the sound that it still holds, and its sessions are finished. */
import { randomUUID } from 'node:crypto'
import type { BrowserWindow } from 'electron'
import { RECORDING_FLUSH_REQUEST } from '@shared/recordingStorage'
import { logFailure } from '../errors'
import type { RecordingOwners } from './owners'

const FLUSH_LIMIT_MS = 5000

export function createFlush(owners: RecordingOwners) {
  const requests = new Map<number, { flushId: string; complete(): void }>()
  const flushes = new Map<number, Promise<void>>()
  let latest: Promise<void> | undefined

  function flush(page?: BrowserWindow['webContents']): Promise<void> {
    const owner = page?.id
    return new Promise((resolve) => {
      let isFinishing = false
      const settle = (): void => {
        clearTimeout(timer)
        if (owner !== undefined) owners.stateOf(owner).phase = 'flushed'
        resolve()
      }
      const complete = (): void => {
        if (isFinishing) return
        isFinishing = true
        if (owner !== undefined) requests.delete(owner)
        owners.finishOwner(owner).then(settle, settle)
      }
      // What is still open when the shell exits is recovered at the next load.
      const timer = setTimeout(() => {
        complete()
        settle()
      }, FLUSH_LIMIT_MS)

      if (!page || !owners.hasOwner(page.id)) return complete()
      const flushId = randomUUID()
      requests.set(page.id, { flushId, complete })
      try {
        page.send(RECORDING_FLUSH_REQUEST, flushId)
      } catch (error) {
        logFailure('The page was not asked to flush')(error)
        complete()
      }
    })
  }

  return {
    /** Never fails. A window is flushed once, however often it is asked. */
    flushWindow(window?: BrowserWindow | null): Promise<void> {
      if (!window || window.isDestroyed()) return (latest ??= flush())
      const page = window.webContents
      const known = flushes.get(page.id)
      if (known) return known
      owners.stateOf(page.id).phase = 'closing'
      latest = flush(page)
      flushes.set(page.id, latest)
      return latest
    },

    hearComplete(owner: number, flushId: unknown): void {
      const request = requests.get(owner)
      if (request && request.flushId === flushId) request.complete()
    },
  }
}
