/** PCM bytes of one millisecond: 16000 samples a second, two bytes each. */
export const PCM_BYTES_PER_MS = 32

/** How fast captured sound may leave for the service. Times are milliseconds of audio. */
export const UPLINK_PACING = {
  PCM_BYTES_PER_MS,
  /** Up to this backlog sound leaves at the speed it was spoken. */
  CATCH_UP_START_MS: 500,
  MAX_CATCH_UP_RATE: 2,
  /** From this backlog on it leaves at the highest rate. */
  FULL_CATCH_UP_BACKLOG_MS: 5000,
  /** Above this the oldest sound is given up … */
  MAX_BACKLOG_MS: 10000,
  /** … down to the newest part that is still worth hearing. */
  KEEP_LATEST_MS: 500,
  /** Up to this much still leaves at once when the task pauses or ends. */
  SHORT_BACKLOG_MS: 2000,
  TRANSPORT_HIGH_WATER_MS: 500,
  /** Nothing is sent while it would wait longer than this on the way. */
  MAX_SOUND_DELAY_MS: 1500,
  SEND_RETRY_DELAY_MS: 20,
  MAX_FRAMES_PER_DRAIN: 2,
} as const

/** Nothing is sent while the socket itself still holds more bytes than this. */
export const AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES =
  UPLINK_PACING.TRANSPORT_HIGH_WATER_MS * PCM_BYTES_PER_MS

export function audioMs(bytes: number): number {
  return bytes / PCM_BYTES_PER_MS
}

/** Multiple of real time at which a backlog is worked off. */
export function sendRate(backlogMs: number): number {
  const { CATCH_UP_START_MS, FULL_CATCH_UP_BACKLOG_MS, MAX_CATCH_UP_RATE } = UPLINK_PACING
  if (backlogMs <= CATCH_UP_START_MS) return 1
  const progress = (backlogMs - CATCH_UP_START_MS) / (FULL_CATCH_UP_BACKLOG_MS - CATCH_UP_START_MS)
  return 1 + (MAX_CATCH_UP_RATE - 1) * Math.min(1, progress)
}

/**
 * The lowest pace, as a multiple of real time. At exactly the speed it was spoken, one late frame,
 * be it the first on a cold machine, would make all that follow as late for hours, and a sound card that
 * counts a little fast would add to it.
 */
export const LIVE_SOUND_PACE = 1.02
