import type { WorkerEvent } from './workerMessages'

const MAX_UNACKNOWLEDGED_FRAMES = 64

/**
 * Copies frames to the page for the local recording. A page that stops taking them must not fill the
 * memory, so the copy gives up when too many are on their way.
 */
export function createFrameCopier(post: (event: WorkerEvent) => void) {
  let copyId: number | null = null
  let unacknowledged = 0

  return {
    start(id: number): void {
      copyId = id
      unacknowledged = 0
    },
    acknowledge(id: number): void {
      if (id === copyId) unacknowledged -= 1
    },
    stop(id: number): void {
      if (id === copyId) copyId = null
      post({ type: 'recording-ended', id })
    },
    copy(pcm: ArrayBuffer): void {
      if (copyId === null) return
      if (unacknowledged >= MAX_UNACKNOWLEDGED_FRAMES) {
        post({ type: 'recording-overflow', id: copyId })
        copyId = null
        return
      }
      unacknowledged += 1
      post({ type: 'recording-frame', id: copyId, pcm })
    },
  }
}
