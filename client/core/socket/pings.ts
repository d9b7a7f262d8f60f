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
  /** A service that has not answered on this connection yet may not know pings, and isn't judged by them. */
  mayBeUnknown?: boolean
}

export interface PingOptions {
  rules: PingRules
  timers: Timers
  now: () => number
  /** False when the ping could not be sent. */
  send: (text: string) => boolean
  onLost: () => void
  /** After each question and each answer. */
  onChange?: (record: Readonly<PingRecord>) => void
}

/** What the pings of one connection have shown. Times are of the given clock, null before the first. */
export interface PingRecord {
  sent: number
  answered: number
  lastSentAt: number | null
  lastAnswerAt: number | null
  /** When the oldest question went that has no answer. */
  askedAt: number | null
  /** There and back, of the newest answer. */
  roundTripMs: number | null
  /** What an answer takes when its question doesn't have to wait for sound. */
  wayMs: number
}

export const NO_PINGS: Readonly<PingRecord> = {
  sent: 0,
  answered: 0,
  lastSentAt: null,
  lastAnswerAt: null,
  askedAt: null,
  roundTripMs: null,
  wayMs: 0,
}

export function unansweredMs({ askedAt }: Readonly<PingRecord>, now: number): number {
  return askedAt === null ? 0 : now - askedAt
}

/**
 * How long sound waits before it is on its way. A late answer counts until the next one: the sound that
 * followed its question still waits. Without that, a thin line would fall behind further with each answer.
 */
export function soundDelayMs(record: Readonly<PingRecord>, now: number): number {
  return Math.max(unansweredMs(record, now), record.roundTripMs ?? 0) - record.wayMs
}

/** An answer that stays out for so long was skipped, or the line stands: another question tells. */
const ASK_AGAIN_MS = 3000
/** Sound waits for the answer, so it is asked for sooner, but only once. */
const ASK_AGAIN_MS_WITH_SOUND = 2000
/** A service that has never answered, but speaks, knows no pings. That isn't the line's fault. */
const MOST_UNANSWERED_FROM_START = 3
/**
 * Nor is it when one that did answer speaks on for so long without. A thin line needs most of this time for the
 * sound that is ahead of the question, while the service speaks of what arrives.
 */
const GIVES_NO_ANSWER_AFTER_MS = 60_000
/** Sound that pauses for less is still the same stream: it may only wait for the line to catch up. */
const SOUND_LASTS_MS = 10_000

/**
 * One question at a time, so that an answer belongs to it. Silence is counted by ticks: a machine that
 * slept, or a page that was busy, has heard nothing either, and that is not the line's fault.
 */
export function createPings({ rules, timers, now, send, onLost, onChange }: PingOptions) {
  const record: PingRecord = { ...NO_PINGS }
  let silentMs = 0
  /** The service has said something since the last tick. */
  let wasHeard = false
  /** Sound has gone out since the newest question. */
  let hasNewSound = false
  /** The question that has no answer went out behind sound. */
  let waitsBehindSound = false
  /** Questions without an answer. After more than one, the next answer may still belong to the last of them. */
  let open = 0
  let isDoubtful = false
  let soundAt = Number.NEGATIVE_INFINITY
  let dueAt = 0
  let callOff: (() => void) | null = null

  const hasSound = (): boolean => now() - soundAt <= SOUND_LASTS_MS
  const interval = (): number => (hasSound() && rules.everyMsWithSound) || rules.everyMs

  const tells = (): boolean => !rules.mayBeUnknown || record.answered > 0

  /** On a slow line, an answer to an earlier question would be taken for that to a later one. */
  function patienceMs(): number {
    const askAgainMs = open === 1 && hasSound() ? ASK_AGAIN_MS_WITH_SOUND : ASK_AGAIN_MS
    return Math.max(askAgainMs, 3 * (record.roundTripMs ?? 0))
  }

  function ask(): void {
    const at = now()
    if (!send(rules.text)) return
    record.sent += 1
    record.lastSentAt = at
    if (tells()) {
      if (open === 0) [record.askedAt, waitsBehindSound] = [at, hasNewSound]
      open += 1
    }
    hasNewSound = false
    onChange?.(record)
  }

  const givesNoAnswer = (): boolean =>
    record.answered === 0
      ? open >= MOST_UNANSWERED_FROM_START
      : unansweredMs(record, now()) >= GIVES_NO_ANSWER_AFTER_MS

  /** Until the next answer. */
  function stopJudging(): void {
    Object.assign(record, { askedAt: null, roundTripMs: null })
  }

  function schedule(delayMs: number): void {
    callOff?.()
    dueAt = now() + delayMs
    callOff = timers.after(delayMs, () => tick(delayMs))
  }

  function tick(waitedMs: number): void {
    callOff = null
    silentMs = wasHeard || open === 0 ? 0 : silentMs + waitedMs
    wasHeard = false
    if (silentMs >= rules.lostAfterMs) return onLost()
    const isAnswerDue = open > 0 && now() - (record.lastSentAt ?? 0) < patienceMs()
    if (!isAnswerDue) {
      if (givesNoAnswer() && silentMs < ASK_AGAIN_MS) stopJudging()
      ask()
    }
    schedule(interval())
  }

  return {
    start(): void {
      // The sooner it has answered, the sooner it can be judged.
      if (rules.mayBeUnknown) ask()
      schedule(interval())
    },
    stop(): void {
      callOff?.()
      callOff = null
    },
    /** Whatever the service says proves that the line lives, but only an answer how fast it is. */
    hear(text: string): void {
      wasHeard = true
      if (!rules.isAnswer(text)) return
      // Of a service that may not know pings, the first answer wasn't waited for.
      const isFirst = record.sent === 1 && record.answered === 0
      const askedAt = isFirst ? record.lastSentAt : record.askedAt
      const roundTripMs = askedAt === null ? null : now() - askedAt
      if (roundTripMs !== null && !waitsBehindSound && open <= 1 && !isDoubtful) record.wayMs = roundTripMs
      isDoubtful = open > 1
      open = 0
      record.answered += 1
      Object.assign(record, { lastAnswerAt: now(), askedAt: null, roundTripMs })
      onChange?.(record)
      // It tells of the time when it was asked. How the line is now, the next answer tells.
      if (callOff && roundTripMs !== null && roundTripMs > interval()) {
        ask()
        schedule(interval())
      }
    },
    /** Also of sound that was refused, since more will come. */
    noteSound(wasSent: boolean): void {
      const isFirst = !hasSound()
      soundAt = now()
      hasNewSound ||= wasSent
      // The next question could be seconds away, and until then nobody would know how the sound fares.
      if (isFirst && callOff && dueAt - soundAt > interval()) schedule(interval())
    },
    record: (): Readonly<PingRecord> => record,
  }
}
