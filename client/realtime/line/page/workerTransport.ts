import type { AudioDiagnosticsSession } from '../../observation/audioDiagnostics'
import { NoSocketError } from '@/core/socket'
import type { CaptionLatencySnapshot } from '../diagnostics/captionLatency'
import type { SpeechGate } from '../queue/gate'
import { AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES } from '../queue/pacing'
import { CHANNEL, untag } from '../worker/workerMessages'
import type {
  AudioObservationSession,
  PageMessage,
  WorkerEvent,
  WorkerUplinkProbeState,
} from '../worker/workerMessages'
import { CONNECTION_ERROR, closedBeforeOpen } from './link'
import { copyRecording } from './recordingCopy'
import type { RecordingCopyHandlers } from './recordingCopy'

const BUFFER_READ_INTERVAL_MS = 100
const PROBE_INTERVAL_MS = 1000

const WORKER_FAILED = 'WebSocket Worker 运行异常'
const WORKER_RUNTIME_ERROR = { code: 4003, reason: 'worker_runtime_error' } as const

/** What a socket says; the rest is about the worker and its sound. */
const SOCKET_EVENTS: ReadonlySet<WorkerEvent['type']> = new Set([
  'open',
  'message',
  'pings',
  'silence',
  'error',
  'close',
])

export type WorkerListener = (event: WorkerEvent) => void

interface PendingConnect {
  resolve: (opened: true) => void
  reject: (error: Error) => void
}

interface ProbeAnswer extends WorkerUplinkProbeState {
  requested: number
  received: number
}

export interface UplinkDiagnosticState extends Partial<ProbeAnswer> {
  cache: number
  cacheAt: number
  probeRequested: number
  probeAge: number | null
}

/**
 * The page's side of the worker that owns the task's socket. It only posts and listens: whatever the
 * worker knows arrives later as a message, so the page never waits for it.
 */
export class CoreTransWorkerTransport {
  private worker: Worker | null = null
  private hasWorkerSpoken = false
  private enabled = false
  private open = false
  private bufferedAmount = 0
  private bufferedAt = 0
  private lastBufferReadAt = Number.NEGATIVE_INFINITY
  private lastProbeAt = 0
  private probe: ProbeAnswer | null = null
  private nextRequestId = 1
  private nextConnectionId = 1
  private nextRecordingId = 1
  private nextAudioPortId = 1
  private currentConnectionId = 0
  /** Connections up to this number are over for the page; what the worker still says of them is ignored. */
  private endedConnectionId = 0
  /** Starts the recording copy; runs again with every port, in case the worker is a new one. */
  private attachRecording: (() => void) | null = null
  private readonly listeners = new Set<WorkerListener>()
  private readonly pendingConnect = new Map<number, PendingConnect>()

  constructor(private readonly createWorker: () => Worker) {}

  ensureWorker(): Worker {
    if (this.worker) return this.worker
    const worker = this.createWorker()
    worker.addEventListener('message', (event) => {
      if (worker !== this.worker) return
      this.hasWorkerSpoken = true
      const received = untag<WorkerEvent>(event.data)
      if (received) this.receive(received)
    })
    worker.addEventListener('error', (event) => {
      if (worker === this.worker) this.handleFailure(event)
    })
    this.worker = worker
    this.hasWorkerSpoken = false
    return worker
  }

  post(message: PageMessage, transfer: Transferable[] = []): void {
    this.ensureWorker().postMessage({ ...message, channel: CHANNEL }, transfer)
  }

  setEnabled(enabled: boolean): void {
    if (this.open && enabled !== this.enabled) throw new Error('WebSocket 已连接，无法切换 Worker transport')
    this.enabled = enabled
  }

  isEnabled(): boolean {
    return this.enabled
  }

  isOpen(): boolean {
    return this.enabled && this.open
  }

  getConnectionId(): number {
    return this.currentConnectionId
  }

  subscribe(listener: WorkerListener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  connect(url: string): Promise<true> {
    if (!this.enabled) return Promise.reject(new Error('WebSocket Worker transport 未启用'))
    // The worker drops the socket that was still connecting. It may have opened just now, unheard.
    const replaced = closedBeforeOpen(1000, 'replaced')
    if (this.open) this.rejectPending(replaced)
    else this.forgetConnections(replaced)
    const requestId = this.nextRequestId++
    const nextConnectionId = this.nextConnectionId++
    return new Promise((resolve, reject) => {
      this.pendingConnect.set(requestId, { resolve, reject })
      this.post({ type: 'connect', requestId, nextConnectionId, url })
    })
  }

  sendText(payload: string): boolean {
    if (!this.isOpen()) return false
    this.post({ type: 'send-text', payload })
    return true
  }

  describePage(isCaptureExpected: boolean, captionLatency: CaptionLatencySnapshot): void {
    if (this.isOpen()) this.post({ type: 'page-state', isCaptureExpected, captionLatency })
  }

  sendBinary(payload: ArrayBuffer): boolean {
    if (!this.isOpen()) return false
    this.post({ type: 'send-binary', payload })
    return true
  }

  /** The last known amount; a fresh one is asked for while it stands above the high-water mark. */
  getBufferedAmount(): number {
    const now = performance.now()
    if (
      this.isOpen() &&
      this.bufferedAmount > AUDIO_UPLINK_TRANSPORT_HIGH_WATER_BYTES &&
      now - this.lastBufferReadAt >= BUFFER_READ_INTERVAL_MS
    ) {
      this.lastBufferReadAt = now
      this.post({ type: 'read-buffered-amount', connectionId: this.currentConnectionId })
    }
    return this.bufferedAmount
  }

  getUplinkDiagnosticState(): UplinkDiagnosticState {
    const now = Date.now()
    if (this.enabled && this.worker && now - this.lastProbeAt >= PROBE_INTERVAL_MS) {
      this.lastProbeAt = now
      this.post({ type: 'uplink-probe', requested: now })
    }
    return {
      cache: this.bufferedAmount,
      cacheAt: this.bufferedAt,
      probeRequested: this.lastProbeAt,
      ...this.probe,
      probeAge: this.probe ? now - this.probe.actualAt : null,
    }
  }

  /** Ends the connection, also one that is still being opened. Its close is not reported. */
  disconnect(reason = ''): void {
    if (!this.worker || (!this.open && this.pendingConnect.size === 0)) return
    this.post({ type: 'disconnect', code: 1000, reason })
    this.forgetConnections(closedBeforeOpen(1000, reason))
  }

  /** Copies the frames that the worker takes from the microphone to the local recording. */
  startRecordingCopy(
    onFrame: RecordingCopyHandlers['onFrame'],
    onError: RecordingCopyHandlers['onError'],
  ): () => Promise<void> {
    const copy = copyRecording(this, this.nextRecordingId++, { onFrame, onError })
    let startedIn: Worker | null = null
    const start = (): void => {
      const worker = this.ensureWorker()
      if (worker === startedIn) return
      startedIn = worker
      copy.start()
    }
    this.attachRecording = start
    if (this.enabled && this.worker) start()

    let stopped: Promise<void> | null = null
    return () => {
      if (this.attachRecording === start) this.attachRecording = null
      stopped ??= copy.stop()
      return stopped
    }
  }

  attachAudioWorkletPort(port: MessagePort): number | null {
    if (!this.enabled) return null
    // First, so that the recording misses none of the port's frames.
    this.attachRecording?.()
    const portId = this.nextAudioPortId++
    this.post({ type: 'attach-audio-port', portId, port }, [port])
    return portId
  }

  detachAudioWorkletPort(portId: number): void {
    if (this.worker) this.post({ type: 'detach-audio-port', portId })
  }

  /** What becomes of the speech that the worker takes past the page. */
  setAudioGate(gate: SpeechGate): void {
    if (this.worker) this.post({ type: 'audio-gate', gate })
  }

  beginAudioDiagnostics(options: AudioDiagnosticsSession): boolean {
    if (this.enabled) this.post({ type: 'audio-diagnostics-begin', options })
    return this.enabled
  }

  endAudioDiagnostics(): void {
    if (this.worker) this.post({ type: 'audio-diagnostics-end' })
  }

  beginAudioObservation(session: AudioObservationSession): boolean {
    if (this.enabled) this.post({ type: 'audio-observation-begin', session })
    return this.enabled
  }

  endAudioObservation(reason?: string): void {
    if (this.worker) this.post({ type: 'audio-observation-end', reason })
  }

  private receive(event: WorkerEvent): void {
    if (SOCKET_EVENTS.has(event.type) && 'connectionId' in event) {
      if (event.connectionId <= this.endedConnectionId) return
    }
    switch (event.type) {
      case 'uplink-probe':
        if (event.connectionId === this.currentConnectionId) {
          this.probe = { ...event.state, received: Date.now() }
        }
        return
      case 'open':
        this.handleOpen(event)
        break
      case 'error':
        this.takePending(event.requestId)?.reject(new Error(CONNECTION_ERROR))
        break
      case 'close':
        this.takePending(event.requestId)?.reject(closedBeforeOpen(event.code, event.reason))
        this.open = false
        this.bufferedAmount = 0
        break
      case 'buffered-amount':
        if (!this.open || event.connectionId !== this.currentConnectionId) return
        this.bufferedAt = Date.now()
        this.bufferedAmount = Math.max(0, Number(event.value) || 0)
        break
    }
    this.tellAll(event)
  }

  private handleOpen({ requestId, connectionId }: Extract<WorkerEvent, { type: 'open' }>): void {
    this.probe = null
    this.bufferedAt = 0
    if (connectionId !== this.currentConnectionId) this.bufferedAmount = 0
    this.lastBufferReadAt = Number.NEGATIVE_INFINITY
    this.open = true
    this.currentConnectionId = connectionId
    this.takePending(requestId)?.resolve(true)
  }

  private handleFailure(event: ErrorEvent): void {
    console.error('[WebSocket] worker failed:', event.message)
    const lost = this.open ? this.currentConnectionId : 0
    if (this.hasWorkerSpoken) {
      // The page is about to be told that the connection is gone, so no sound may go out on it either.
      this.post({ type: 'disconnect', ...WORKER_RUNTIME_ERROR })
    } else {
      // Its script never ran, after a new release for instance. The next connect tries a fresh one.
      this.worker?.terminate()
      this.worker = null
    }
    this.forgetConnections(new NoSocketError(WORKER_FAILED))
    if (!lost) return
    this.tellAll({
      type: 'close',
      requestId: 0,
      connectionId: lost,
      ...WORKER_RUNTIME_ERROR,
      wasClean: false,
    })
  }

  /** Everything that was opened or asked for so far is over. */
  private forgetConnections(error: Error): void {
    this.open = false
    this.bufferedAmount = 0
    this.endedConnectionId = this.nextConnectionId - 1
    this.rejectPending(error)
  }

  private takePending(requestId: number): PendingConnect | undefined {
    const pending = this.pendingConnect.get(requestId)
    this.pendingConnect.delete(requestId)
    return pending
  }

  private rejectPending(error: Error): void {
    const waiting = [...this.pendingConnect.values()]
    this.pendingConnect.clear()
    for (const { reject } of waiting) reject(error)
  }

  private tellAll(event: WorkerEvent): void {
    for (const listener of this.listeners) listener(event)
  }
}

/** The one transport of the client. */
export const coreTransWorkerTransport = new CoreTransWorkerTransport(
  () =>
    new Worker(new URL('../worker/coreTransWebsocketWorker.ts', import.meta.url), {
      type: 'module',
      name: 'rovuze-core-trans-websocket',
    }),
)
