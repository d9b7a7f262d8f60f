/** One minute of levels, kept for the diagnostics of silent captures. */
export type VolumeChannel = 'combined' | 'microphone' | 'system'

const SPACING_MS = 500
const RETENTION_MS = 60_000
const WINDOW_MS = 30_000
/** A level above this is sound. */
export const ACTIVE_LEVEL = 5

interface VolumeSample {
  at: number
  value: number
}

export interface VolumeHistory {
  recordVolumeSample(channel: VolumeChannel, value: number, at?: number): void
  /** Properties over the last 30 seconds, named after the channel. */
  summarizeVolumeHistory(channel: VolumeChannel): Record<string, number | null>
  buildVolumeDiagnostics(current: Record<VolumeChannel, number>): Record<string, number | null>
}

export function createVolumeHistory(): VolumeHistory {
  const channels: Record<VolumeChannel, VolumeSample[]> = { combined: [], microphone: [], system: [] }

  function dropOld(samples: VolumeSample[], now: number): void {
    // Samples lie in time order, so everything before the first recent one can go. At 70,000 ms
    // the limit is 10,000: of samples at 9,000, 10,000 and 12,000 just the first is removed. If
    // none is recent, the list is emptied.
    const kept = samples.findIndex(({ at }) => at >= now - RETENTION_MS)
    samples.splice(0, kept === -1 ? samples.length : kept)
  }

  function recordVolumeSample(channel: VolumeChannel, value: number, at = performance.now()): void {
    const samples = channels[channel]
    const last = samples.at(-1)
    // Spacing counts from the last kept sample, not the last offered one: after 0, a sample at 300
    // is dropped and one at 500 is kept.
    if (last && at - last.at < SPACING_MS) return
    // NaN and infinite values become 0, and 120 becomes 100.
    const level = Number.isFinite(value) ? Math.max(0, Math.min(100, Math.round(value))) : 0
    samples.push({ at, value: level })
    dropOld(samples, at)
  }

  function summarizeVolumeHistory(channel: VolumeChannel): Record<string, number | null> {
    const now = performance.now()
    dropOld(channels[channel], now)
    const values = channels[channel].filter(({ at }) => at >= now - WINDOW_MS).map(({ value }) => value)
    // The divisor 1 for an empty window gives a mean of 0 instead of NaN.
    const mean = values.reduce((sum, value) => sum + value, 0) / (values.length || 1)
    const name = `${channel}_volume`
    // An empty window has a maximum of 0, where `Math.max` without the 0 would give -Infinity. Its
    // last value is null, which tells "no sample" from a measured 0.
    return {
      [`${name}_max_30s`]: Math.max(0, ...values),
      [`${name}_avg_30s`]: Math.round(mean * 10) / 10,
      [`${name}_last_30s`]: values.at(-1) ?? null,
      [`${name}_sample_count_30s`]: values.length,
      [`${name}_active_sample_count_30s`]: values.filter((value) => value > ACTIVE_LEVEL).length,
    }
  }

  return {
    recordVolumeSample,
    summarizeVolumeHistory,
    // Current levels come from the caller, since the newest sample may lag behind by the spacing
    // or more.
    buildVolumeDiagnostics: (current) => ({
      diagnostic_volume_window_ms: WINDOW_MS,
      diagnostic_volume_sample_interval_ms: SPACING_MS,
      current_combined_volume: current.combined,
      current_microphone_volume: current.microphone,
      current_system_volume: current.system,
      ...summarizeVolumeHistory('combined'),
      ...summarizeVolumeHistory('microphone'),
      ...summarizeVolumeHistory('system'),
    }),
  }
}
