import { trackArmsCustomEvent } from '@/core/diagnostics'

const EVENT_NAME = 'web_audio_recovery_evidence'
const MAX_AGE_MS = 30 * 60_000
const MAX_WAITING = 4
const PART_CHARACTERS = 480

/** Reports that wait for the device to be online. */
export interface ReportQueue {
  /** False when a report was lost: this one, or an older one that made room for a failure. */
  add(text: string, important: boolean): boolean
  flush(): void
  clear(): void
}

export function createReportQueue(): ReportQueue {
  let waiting: { at: number; text: string }[] = []

  function flush(): void {
    waiting = waiting.filter(({ at }) => at >= Date.now() - MAX_AGE_MS)
    if (!navigator.onLine) return
    while (waiting[0] && send(waiting[0].text)) waiting.shift()
  }

  return {
    add(text, important) {
      flush()
      const full = waiting.length >= MAX_WAITING
      if (full && !important) return false
      if (full) waiting.splice(1, 1)
      waiting.push({ at: Date.now(), text })
      flush()
      return !full
    },
    flush,
    clear() {
      waiting = []
    },
  }
}

function send(text: string): boolean {
  const parts = Array.from({ length: Math.ceil(text.length / PART_CHARACTERS) }, (_, index) => [
    `p${index}`,
    text.slice(index * PART_CHARACTERS, (index + 1) * PART_CHARACTERS),
  ])
  return trackArmsCustomEvent(
    EVENT_NAME,
    { parts: parts.length, ...Object.fromEntries(parts) },
    { type: 'audio_diagnostic', group: 'realtime' },
  )
}
