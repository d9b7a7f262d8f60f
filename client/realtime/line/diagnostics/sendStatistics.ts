const LOG_INTERVAL_MS = 5000

/** Says now and then how much sound went out, instead of a line for every frame. */
export function createSendStatistics() {
  let frames = 0
  let bytes = 0
  let loggedAt = 0

  return {
    count(size: number): void {
      frames += 1
      bytes += size
      const now = performance.now()
      if (now - loggedAt < LOG_INTERVAL_MS) return
      console.debug(`[WebSocket] ${frames} frames, ${bytes} bytes of sound`)
      frames = 0
      bytes = 0
      loggedAt = now
    },
  }
}
