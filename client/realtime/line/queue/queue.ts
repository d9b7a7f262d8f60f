import { createUplinkEvidence } from './evidence'
import type { UplinkEvidence } from './evidence'
import { createUplinkGauge } from './gauge'
import type { UplinkEvidenceSample } from './gauge'
import { createUplinkHealth } from './health'
import type { UplinkHealthState } from './health'
import {
  AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES,
  LIVE_SOUND_PACE,
  PCM_BYTES_PER_MS,
  UPLINK_PACING,
  audioMs,
  sendRate,
} from './pacing'
import type { Timers } from '@shared/util/timers'

const ORDINARY_DELAY_MS = 1000

/** The socket, as the queue sees it. */
export interface UplinkTransport {
  /** Whether frames may be sent now. */
  isConnected: () => boolean
  /** Bytes that the socket holds and has not sent. */
  bufferedAmount: () => number
  /** How long sound that is sent now will wait behind what went before, as answered pings show. */
  soundDelayMs: () => number
  /** True when the socket took the frame. */
  sendBinary: (frame: ArrayBuffer) => boolean
}

export interface UplinkDrop {
  droppedFromSeq: number
  droppedToSeq: number
  droppedFrames: number
  droppedAudioMs: number
  remainingQueueMs: number
}

export interface UplinkQueueSnapshot {
  queuedAudioMs: number
  totalSentFrames: number
  totalDroppedFrames: number
  lastSentSeq: number
}

export interface UplinkQueueOptions {
  transport: UplinkTransport
  /** Clock in ms, which never goes back. */
  now?: () => number
  onHealthChange?: (state: UplinkHealthState) => void
  onEvidence?: (evidence: UplinkEvidence) => void
  /** Describes the transport in evidence samples. */
  diagnosticTransport?: () => object
  onEnqueue?: (event: { sequence: number; queuedAudioMs: number }) => void
  onSend?: (event: { sequence: number; data: ArrayBuffer; queuedAudioMs: number }) => void
  onDrop?: (drop: UplinkDrop) => void
  /** The queue was emptied while this much sound still waited. */
  onDiscard?: (audioMs: number) => void
}

interface QueueItem {
  seq: number
  data: ArrayBuffer
}

const EVIDENCE_TICK_MS = 1000
const KEEP_LATEST_BYTES = UPLINK_PACING.KEEP_LATEST_MS * PCM_BYTES_PER_MS

/** Length of a frame for pacing; at least 1 ms, so that a tiny frame still costs something. */
function frameMs(item: QueueItem): number {
  return Math.max(1, audioMs(item.data.byteLength))
}

/**
 * Hands captured sound to the socket at the pace it was spoken, up to twice as fast while it is
 * behind, and never faster than the socket gets rid of it.
 */
export function createPacedQueue(options: UplinkQueueOptions & { timers: Timers }) {
  const { transport, timers, now = () => performance.now() } = options
  const health = createUplinkHealth(options.onHealthChange, now, timers)
  const evidence = options.onEvidence && createUplinkEvidence(options.onEvidence)

  let gauge = createUplinkGauge(now)
  let items: QueueItem[] = []
  let backlogBytes = 0
  let nextSeq = 1
  let lastSentSeq = 0
  let totalSentFrames = 0
  let totalDroppedFrames = 0
  /** Milliseconds of audio that may leave now without running ahead of the pace. */
  let credit = 0
  let lastPumpAt: number | null = null
  let callOffPump: (() => void) | null = null
  let cancelTick: (() => void) | null = null
  let isDisposed = false

  const backlogMs = (): number => audioMs(backlogBytes)
  /** What has left the queue may still stand on the way. A line whose way has only grown a little is well. */
  function latenessMs(): number {
    const delayMs = transport.soundDelayMs()
    return backlogMs() + (delayMs > ORDINARY_DELAY_MS ? delayMs : 0)
  }
  const rate = (): number => Math.max(LIVE_SOUND_PACE, sendRate(backlogMs()))

  /** An observer's fault must not stop the sound. */
  function tell<Event>(observer: ((event: Event) => void) | undefined, event: Event): void {
    try {
      observer?.(event)
    } catch (error) {
      console.debug('[AudioUplink] observer failed:', error)
    }
  }

  function describeTransport(): object {
    try {
      return options.diagnosticTransport?.() ?? {}
    } catch (error) {
      console.debug('[AudioUplink] transport can not be described:', error)
      return {}
    }
  }

  function readSample(): UplinkEvidenceSample {
    return gauge.read(backlogMs(), credit, describeTransport())
  }

  function sampleEvidence(dropped = false): void {
    if (evidence?.isEnabled()) evidence.sample(readSample(), dropped)
  }

  /** Why the socket gets nothing now. What it takes it can't give back, however late it would arrive. */
  function findObstacle(): 'high_water' | 'line_behind' | null {
    const amount = transport.bufferedAmount()
    gauge.bufferRead(amount)
    if (amount > AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES) return 'high_water'
    return transport.soundDelayMs() > UPLINK_PACING.MAX_SOUND_DELAY_MS ? 'line_behind' : null
  }

  function cancelPump(): void {
    callOffPump?.()
    callOffPump = null
  }

  function pumpLater(delayMs: number): void {
    if (isDisposed || callOffPump) return
    const dueAt = now() + delayMs
    callOffPump = timers.after(delayMs, () => {
      callOffPump = null
      gauge.timerFired(dueAt)
      pump()
    })
  }

  function earnCredit(head: QueueItem): void {
    const at = now()
    const headMs = frameMs(head)
    if (lastPumpAt === null) {
      credit = Math.max(credit, headMs)
    } else {
      const earned = Math.max(0, at - lastPumpAt) * rate()
      credit = Math.min(headMs * UPLINK_PACING.MAX_FRAMES_PER_DRAIN, credit + earned)
    }
    lastPumpAt = at
  }

  function stopAt(gate: 'not_ready' | 'high_water' | 'line_behind' | 'send_rejected'): void {
    gauge.enter(gate)
    sampleEvidence()
    // Without a transport no timer runs: the next frame or the transport's return starts the pump again.
    if (gate !== 'not_ready') pumpLater(UPLINK_PACING.SEND_RETRY_DELAY_MS)
  }

  function markSent(item: QueueItem): void {
    const size = item.data.byteLength
    gauge.enter('sent')
    gauge.sent(size)
    items.shift()
    backlogBytes -= size
    health.sample(latenessMs())
    credit = Math.max(0, credit - frameMs(item))
    totalSentFrames += 1
    lastSentSeq = item.seq
    sampleEvidence()
    tell(options.onSend, { sequence: item.seq, data: item.data, queuedAudioMs: backlogMs() })
  }

  /** Sends what the credit allows. False when the socket refused a frame. */
  function drain(): boolean {
    for (let sent = 0; sent < UPLINK_PACING.MAX_FRAMES_PER_DRAIN; sent += 1) {
      const item = items[0]
      if (!item) break
      if (credit + Number.EPSILON < frameMs(item)) {
        gauge.enter('pacing')
        break
      }
      const obstacle = findObstacle()
      if (obstacle) {
        gauge.enter(obstacle)
        break
      }
      if (!transport.sendBinary(item.data)) return false
      markSent(item)
    }
    return true
  }

  function pump(): void {
    const head = items[0]
    if (isDisposed || !head) return
    earnCredit(head)
    if (!transport.isConnected()) return stopAt('not_ready')
    const obstacle = findObstacle()
    if (obstacle) return stopAt(obstacle)
    if (!drain()) return stopAt('send_rejected')
    sampleEvidence()
    const next = items[0]
    if (!next) return
    const missing = frameMs(next) - credit
    pumpLater(missing <= 0 ? 1 : Math.max(1, Math.ceil(missing / rate())))
  }

  function pumpNow(): void {
    cancelPump()
    pump()
  }

  /** Sends what waits at once, past the pace, unless it is long: whoever pauses or ends was heard until then. */
  function flushShort(): void {
    if (backlogMs() > UPLINK_PACING.SHORT_BACKLOG_MS || !transport.isConnected() || findObstacle()) return
    for (let item = items[0]; item && transport.sendBinary(item.data); item = items[0]) markSent(item)
  }

  /** A backlog that can't be caught up any more: only the newest sound is still worth sending. */
  function dropOldest(): void {
    if (backlogMs() <= UPLINK_PACING.MAX_BACKLOG_MS) return
    sampleEvidence(true)
    let droppedBytes = 0
    let droppedFrames = 0
    while (backlogBytes - droppedBytes > KEEP_LATEST_BYTES) {
      droppedBytes += items[droppedFrames]!.data.byteLength
      droppedFrames += 1
    }
    const dropped = items.splice(0, droppedFrames)
    backlogBytes -= droppedBytes
    health.sample(latenessMs(), true)
    totalDroppedFrames += droppedFrames
    gauge.dropped(droppedBytes)
    tell(options.onDrop, {
      droppedFromSeq: dropped[0]!.seq,
      droppedToSeq: dropped.at(-1)!.seq,
      droppedFrames,
      droppedAudioMs: audioMs(droppedBytes),
      remainingQueueMs: backlogMs(),
    })
  }

  /** The frame is the queue's from now on: nobody may write to it any more. */
  function enqueue(frame: ArrayBuffer): boolean {
    if (isDisposed || frame.byteLength === 0) return false
    const item = { seq: nextSeq, data: frame }
    nextSeq += 1
    gauge.enqueued(item.data.byteLength)
    items.push(item)
    backlogBytes += item.data.byteLength
    // Sound that waits for a connection says nothing about the speed of the line.
    if (transport.isConnected()) health.sample(latenessMs())
    dropOldest()
    tell(options.onEnqueue, { sequence: item.seq, queuedAudioMs: backlogMs() })
    pumpNow()
    return true
  }

  function tickEvidence(): void {
    const dueAt = now() + EVIDENCE_TICK_MS
    cancelTick = timers.after(EVIDENCE_TICK_MS, () => {
      gauge.timerFired(dueAt)
      sampleEvidence()
      tickEvidence()
    })
  }

  function endEvidence(): void {
    cancelTick?.()
    cancelTick = null
    if (evidence?.isEnabled()) evidence.end(readSample())
  }

  function beginEvidence(): void {
    if (!evidence || isDisposed) return
    endEvidence()
    evidence.begin()
    tickEvidence()
  }

  function clear(): void {
    if (backlogBytes > 0) tell(options.onDiscard, backlogMs())
    endEvidence()
    cancelPump()
    gauge = createUplinkGauge(now)
    items = []
    backlogBytes = 0
    nextSeq = 1
    lastSentSeq = 0
    totalSentFrames = 0
    totalDroppedFrames = 0
    credit = 0
    lastPumpAt = null
    health.clear()
  }

  return {
    enqueue,
    notifyTransportAvailable: pumpNow,
    flushShort,
    beginEvidence,
    endEvidence,
    clear,
    snapshot: (): UplinkQueueSnapshot => ({
      queuedAudioMs: backlogMs(),
      totalSentFrames,
      totalDroppedFrames,
      lastSentSeq,
    }),
    dispose(): void {
      isDisposed = true
      clear()
    },
  }
}

export type PacedQueue = ReturnType<typeof createPacedQueue>
