import type { Timers } from '@shared/util/timers'

/** How a connection is asked whether it lives. */
export interface PingRules {
  text: string
  isAnswer: (text: string) => boolean
  everyMs: number
  /** While sound goes out, since only an answered ping tells how late it arrives. As often as else when absent. */
  everyMsWithSound?: number
  /** After a question that nothing has followed for so long, the line counts as lost. */
  lostAfterMs: number
}

export interface PingOptions {
  rules: PingRules
  timers: Timers
  now: () => number
  /** False when the ping could not be sent. */
  send: (text: string) => boolean
  onLost: () => void
}

/** What the pings of one connection have shown. Times are of the given clock, null before the first. */
export interface PingRecord {
  sent: number
  answered: number
  lastSentAt: number | null
  lastAnswerAt: number | null
  /** There and back, of the newest answer. */
  roundTripMs: number | null
}

/** An answer that stays out for so long was skipped, or the line stands: another question tells. */
const ASK_AGAIN_MS = 3000
/** Sound that pauses for less is still the same stream. */
const SOUND_LASTS_MS = 1000

/**
 * One question at a time, so that an answer belongs to it. Silence is counted by ticks: a machine that
 * slept, or a page that was busy, has heard nothing either, and that is not the line's fault.
 */
export function createPings({ rules, timers, now, send, onLost }: PingOptions) {
  const record: PingRecord = {
    sent: 0,
    answered: 0,
    lastSentAt: null,
    lastAnswerAt: null,
    roundTripMs: null,
  }
  /** When the oldest question went that has no answer. */
  let askedAt: number | null = null
  let silentMs = 0
  let isWaiting = false
  let soundAt = Number.NEGATIVE_INFINITY
  let dueAt = 0
  let callOff: (() => void) | null = null

  const hasSound = (): boolean => now() - soundAt <= SOUND_LASTS_MS
  const interval = (): number => (hasSound() && rules.everyMsWithSound) || rules.everyMs

  function ask(): void {
    const at = now()
    if (!send(rules.text)) return
    record.sent += 1
    record.lastSentAt = at
    askedAt ??= at
    isWaiting = true
  }

  function schedule(delayMs: number): void {
    callOff?.()
    dueAt = now() + delayMs
    callOff = timers.after(delayMs, () => tick(delayMs))
  }

  function tick(waitedMs: number): void {
    callOff = null
    if (isWaiting) silentMs += waitedMs
    if (silentMs >= rules.lostAfterMs) return onLost()
    const isAnswerDue = askedAt !== null && now() - (record.lastSentAt ?? 0) < ASK_AGAIN_MS
    if (!isAnswerDue) ask()
    schedule(interval())
  }

  return {
    start: (): void => schedule(interval()),
    stop(): void {
      callOff?.()
      callOff = null
    },
    /** Whatever the service says proves that the line lives, but only an answer how fast it is. */
    hear(text: string): void {
      isWaiting = false
      silentMs = 0
      if (!rules.isAnswer(text)) return
      const at = now()
      record.answered += 1
      record.lastAnswerAt = at
      record.roundTripMs = askedAt === null ? null : at - askedAt
      askedAt = null
    },
    noteSound(): void {
      const isFirst = !hasSound()
      soundAt = now()
      // The next question could be seconds away, and until then nobody would know how the sound fares.
      if (isFirst && callOff && dueAt - soundAt > interval()) schedule(interval())
    },
    unansweredMs: (): number => (askedAt === null ? 0 : now() - askedAt),
    record: (): Readonly<PingRecord> => record,
  }
}

export type Pings = ReturnType<typeof createPings>
