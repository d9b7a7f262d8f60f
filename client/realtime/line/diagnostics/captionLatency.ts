/**
 * Measures two delays, each in a histogram of its own, and sums them up as counts and rounded
 * percentiles. Round trips come in ready measured, while a caption's delay is the time between a
 * received mark and the next rendered mark. The probe gets its clock and its visibility check from
 * outside, and one instance for the page is shared at the end.
 */
const BUCKETS = 251
const BUCKET_MS = 20
/** A caption that took longer was held up by something else, a hidden window for instance. */
const MAX_RENDER_DELAY_MS = 5000

export interface CaptionLatencySnapshot {
  heartbeatRttSamples: number
  heartbeatRttP50Ms: number
  heartbeatRttP95Ms: number
  renderDelaySamples: number
  renderDelayP50Ms: number
  renderDelayP95Ms: number
}

export const NO_CAPTION_LATENCY: CaptionLatencySnapshot = {
  heartbeatRttSamples: 0,
  heartbeatRttP50Ms: 0,
  heartbeatRttP95Ms: 0,
  renderDelaySamples: 0,
  renderDelayP50Ms: 0,
  renderDelayP95Ms: 0,
}

/** Percentiles of any number of samples in fixed memory. The last bucket holds all that is slower. */
export function createLatencyHistogram() {
  const buckets = new Uint32Array(BUCKETS)
  let count = 0
  let largest = 0

  return {
    record(ms: number): void {
      if (!Number.isFinite(ms) || ms < 0) return
      // 45 ms goes to bucket 2, which spans 40 up to 60; from 5000 ms on everything lands in
      // bucket 250.
      buckets[Math.min(BUCKETS - 1, Math.floor(ms / BUCKET_MS))]! += 1
      count += 1
      largest = Math.max(largest, ms)
    },
    reset(): void {
      buckets.fill(0)
      count = 0
      largest = 0
    },
    count: (): number => count,
    percentile(p: number): number {
      if (count === 0) return 0
      // The rank of the sample sought: for p = 95 of 5 samples it is 4.75 rounded up, the fifth.
      const wanted = Math.ceil((count * p) / 100)
      let seen = 0
      for (let bucket = 0; bucket < BUCKETS - 1; bucket += 1) {
        seen += buckets[bucket]!
        // The upper edge can lie above every sample: a single one of 50 ms has the edge 60, so the
        // largest caps it at 50.
        if (seen >= wanted) return Math.min(largest, (bucket + 1) * BUCKET_MS)
      }
      return largest
    },
  }
}

/** How long a heartbeat takes there and back, and a caption from its arrival to the screen. */
export function createCaptionLatencyProbe(now: () => number, isHidden: () => boolean) {
  const heartbeatRtt = createLatencyHistogram()
  const renderDelay = createLatencyHistogram()
  let receivedAt: number | null = null

  return {
    recordRtt(ms: number | null): void {
      if (ms !== null) heartbeatRtt.record(ms)
    },
    markReceived(): void {
      // Further arrivals before a render keep the first time, so the longest wait in a burst is
      // measured.
      if (receivedAt === null && !isHidden()) receivedAt = now()
    },
    markRendered(): void {
      if (receivedAt === null) return
      const delay = now() - receivedAt
      // Cleared even when the delay is too long to count, so that the next caption starts afresh.
      receivedAt = null
      if (delay <= MAX_RENDER_DELAY_MS) renderDelay.record(delay)
    },
    reset(): void {
      heartbeatRtt.reset()
      renderDelay.reset()
      receivedAt = null
    },
    snapshot: (): CaptionLatencySnapshot => ({
      heartbeatRttSamples: heartbeatRtt.count(),
      heartbeatRttP50Ms: Math.round(heartbeatRtt.percentile(50)),
      heartbeatRttP95Ms: Math.round(heartbeatRtt.percentile(95)),
      renderDelaySamples: renderDelay.count(),
      renderDelayP50Ms: Math.round(renderDelay.percentile(50)),
      renderDelayP95Ms: Math.round(renderDelay.percentile(95)),
    }),
  }
}

export const captionLatencyProbe = createCaptionLatencyProbe(
  () => performance.now(),
  () => document.hidden,
)
