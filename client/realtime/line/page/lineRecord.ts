import { NO_PINGS, soundDelayMs, unansweredMs } from '@/core/socket'
import type { PingRecord } from '@/core/socket'

function noMessages() {
  return {
    lastServerMessageAt: null as number | null,
    lastServerMessageAction: null as string | null,
    lastBusinessMessageAt: null as number | null,
    lastBusinessMessageAction: null as string | null,
    serverMessages: 0,
    businessMessages: 0,
  }
}

export type HeardMessages = Readonly<ReturnType<typeof noMessages>>

/** What was heard on a connection since it opened, and on the last one until the next. */
export function createLineRecord(now: () => number, onRoundTrip: (ms: number) => void) {
  let messages = noMessages()
  let pings = NO_PINGS
  /** Messages that had come when the ping went that waits for its answer. */
  let heardBefore = 0
  /** Nobody could answer any more from then on. */
  let endedAt: number | null = null
  const readAt = (): number => endedAt ?? now()

  return {
    begin(): void {
      messages = noMessages()
      pings = NO_PINGS
      endedAt = null
    },
    end(): void {
      endedAt ??= now()
    },
    notePings(record: Readonly<PingRecord>): void {
      const isAnswer = record.answered > pings.answered
      if (pings.askedAt === null && record.askedAt !== null) heardBefore = messages.businessMessages
      pings = { ...record }
      // Behind another message, an answer tells how long the service spoke.
      const cameAtOnce = messages.businessMessages === heardBefore
      if (isAnswer && cameAtOnce && pings.roundTripMs !== null) onRoundTrip(pings.roundTripMs)
    },
    noteMessage(action: string): void {
      const at = now()
      messages.lastServerMessageAt = at
      messages.lastServerMessageAction = action
      messages.serverMessages += 1
      if (action === 'pong') return
      messages.lastBusinessMessageAt = at
      messages.lastBusinessMessageAction = action
      messages.businessMessages += 1
    },
    messages: (): HeardMessages => messages,
    pings: (): Readonly<PingRecord> => pings,
    unansweredMs: (): number => unansweredMs(pings, readAt()),
    soundDelayMs: (): number => soundDelayMs(pings, readAt()),
  }
}
