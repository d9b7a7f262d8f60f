import { audioMs } from './pacing'

/** Outcomes of a send decision. */
export const UPLINK_GATES = [
  'idle',
  'not_ready',
  'high_water',
  'line_behind',
  'pacing',
  'send_rejected',
  'sent',
] as const
export type UplinkGate = (typeof UPLINK_GATES)[number]

/** A picture of the queue. Amounts are milliseconds of audio, times are of the queue's clock. */
export interface UplinkEvidenceSample {
  at: number
  queue: number
  input: number
  sent: number
  dropped: number
  gate: UplinkGate
  decisionAt: number
  credit: number
  /** Milliseconds spent in each gate. */
  gates: Partial<Record<UplinkGate, number>>
  /** Bytes that the socket still held when last asked. */
  buffer: number | null
  late: number
  inputGap: number
  sendGap: number
  transport: object
}

/** Remembers a regular event: when it last came and the longest silence between two of them. */
function createGapMeter() {
  let lastAt: number | null = null
  let longest = 0
  return {
    mark(at: number): void {
      if (lastAt !== null) longest = Math.max(longest, at - lastAt)
      lastAt = at
    },
    longestUntil: (at: number): number => (lastAt === null ? longest : Math.max(longest, at - lastAt)),
  }
}

/** What the uplink queue measures about itself since it was last emptied. */
export function createUplinkGauge(now: () => number) {
  const inputGap = createGapMeter()
  const sendGap = createGapMeter()
  const gates: Partial<Record<UplinkGate, number>> = {}
  const bytes = { input: 0, sent: 0, dropped: 0 }
  let gate: UplinkGate = 'idle'
  let gateSince = now()
  let buffer: number | null = null
  let late = 0

  return {
    enqueued(size: number): void {
      bytes.input += size
      inputGap.mark(now())
    },
    sent(size: number): void {
      bytes.sent += size
      sendGap.mark(now())
    },
    dropped(size: number): void {
      bytes.dropped += size
    },
    enter(next: UplinkGate): void {
      const at = now()
      gates[gate] = (gates[gate] ?? 0) + at - gateSince
      gate = next
      gateSince = at
    },
    timerFired(dueAt: number): void {
      late = Math.max(late, now() - dueAt)
    },
    bufferRead(amount: number): void {
      buffer = amount
    },
    read(backlogMs: number, credit: number, transport: object): UplinkEvidenceSample {
      const at = now()
      return {
        at,
        queue: backlogMs,
        input: audioMs(bytes.input),
        sent: audioMs(bytes.sent),
        dropped: audioMs(bytes.dropped),
        gate,
        decisionAt: gateSince,
        credit,
        gates: { ...gates, [gate]: (gates[gate] ?? 0) + at - gateSince },
        buffer,
        late,
        inputGap: inputGap.longestUntil(at),
        sendGap: sendGap.longestUntil(at),
        transport,
      }
    },
  }
}
