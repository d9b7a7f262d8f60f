/** Follows how much of the playing clip has been heard, once a frame and only while there is one. */
import type { TtsPlaybackPosition } from '@/realtime/task'

const RETRY_MS = 250

export type ReadPlaybackPosition = () => TtsPlaybackPosition | null

/** Progress runs from 0 to 1 and never back within one clip; null while none is known. */
export function createPlaybackProgressPoller(
  readPosition: ReadPlaybackPosition,
  onProgress: (progress: number | null) => void,
  { retryMissing = false } = {},
) {
  let frame: number | undefined
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let source: string | null = null
  let progress = 0

  function poll(): void {
    const position = readPosition()
    if (!position || (retryMissing && !(position.duration > 0))) {
      if (retryMissing) retryTimer = setTimeout(poll, RETRY_MS)
      return onProgress(null)
    }
    if (position.source !== source) [source, progress] = [position.source, 0]
    if (position.duration > 0 && Number.isFinite(position.duration)) {
      progress = Math.max(progress, Math.min(1, position.currentTime / position.duration))
    }
    frame = requestAnimationFrame(poll)
    onProgress(progress)
  }

  function stop(): void {
    if (frame !== undefined) cancelAnimationFrame(frame)
    clearTimeout(retryTimer)
    source = null
    onProgress(null)
  }

  function start(): void {
    stop()
    if (typeof requestAnimationFrame === 'function') poll()
  }

  return { start, stop }
}
