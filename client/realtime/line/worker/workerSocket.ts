/*
 * Keeps one socket to the service and relays between it and the page: page messages enter through
 * handle, and events leave through post. Microphone frames arrive over a MessagePort, and the gate
 * decides whether each is dropped or queued. The paced queue hands its frames to sendFrame, which
 * needs an open socket and an open gate. The gate moves on control texts from the page, messages
 * from the service, the page's own audio-gate word and the loss of the line. A new connection
 * replaces the line, its record and its id, while queue, meter and port live on.
 */
import { fieldsOf } from '@shared/util/record'
import type { SocketCloseEvent } from '@/core/events'
import { SOCKET_CLOSE, openServiceSocket } from '@/core/socket'
import type { PingRecord, ServiceSocket } from '@/core/socket'
import { isRealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import type { RealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import type { AudioDiagnosticReport } from '../../observation/audioDiagnostics'
import type { AudioObservationReport } from '../../observation/audioObservation'
import { LINE_RULES } from '../lineRules'
import { NO_CAPTION_LATENCY } from '../diagnostics/captionLatency'
import { FRAME_FATES } from '../queue/gate'
import type { SpeechGate } from '../queue/gate'
import type { UplinkHealthState } from '../queue/health'
import { createPacedQueue } from '../queue/queue'
import type { UplinkDrop } from '../queue/queue'
import { plainTimers } from '@shared/util/timers'
import type { Timers } from '@shared/util/timers'
import { createDeferredQueue } from './deferredQueue'
import { ConnectionRecord, controlActionOf } from './connectionRecord'
import { createFrameCopier } from './frameCopier'
import { gateAfter, gateEventOf } from './gateTable'
import type { GateEvent } from './gateTable'
import { parseWsMessage } from '../serviceMessages'
import type { WsMessage } from '../serviceMessages'
import type { PageMessage, WorkerEvent, WorkerUplinkProbeState } from './workerMessages'
import { createWorkerProgressSampler } from './progressSampler'
import { createSoundMeter } from './soundMeter'

/**
 * The number of WebSocket.CLOSED, given as the ready state when there is no line.
 */
const SOCKET_CLOSED = 3

export interface WorkerSocketOptions {
  post: (event: WorkerEvent) => void
  openSocket: (url: string) => WebSocket
  timers?: Timers
}

/**
 * Owns the task's socket away from the interface thread and feeds it straight from the microphone's
 * worklet, so that sound flows on while the page is busy. The gate says what becomes of each frame. It opens
 * with the service's word that the task runs, without waiting for the page.
 */
export class WorkerSocket {
  private line: ServiceSocket | null = null
  private url = ''
  /**
   * Chosen by the page and kept after the line is lost, so later posts still carry the id of the
   * last connection.
   */
  private connectionId = 0
  /** The newest that ever opened. The page ignores what is said about others. */
  private openedConnectionId = 0
  /**
   * Written in moveGate alone, which also flushes, wakes or clears the queue to match.
   */
  private gate: SpeechGate = 'shut'
  private port: { id: number; port: MessagePort } | null = null
  private connection = new ConnectionRecord()
  private captionLatency = NO_CAPTION_LATENCY
  private isCaptureExpected = true
  /**
   * Kept so that the last known state can be told again when another connection opens.
   */
  private health: UplinkHealthState = 'healthy'

  private readonly post: WorkerSocketOptions['post']
  private readonly progress = createWorkerProgressSampler()
  private readonly afterwards
  private readonly recording
  private readonly meter
  private readonly queue

  constructor(private readonly options: WorkerSocketOptions) {
    const timers = options.timers ?? plainTimers
    this.post = options.post
    this.afterwards = createDeferredQueue(timers)
    this.recording = createFrameCopier(this.post)
    this.meter = createSoundMeter({
      afterwards: this.afterwards,
      sendReport: (report) => this.sendReport(report),
      reportObservation: (report) => this.reportObservation(report),
      bufferedAmount: () => this.bufferedAmount(),
      getCaptionLatency: () => this.captionLatency,
    })
    // Built last, because it takes over the meter's queue events, and the meter in turn needs the
    // deferred queue.
    this.queue = createPacedQueue({
      ...this.meter.queueEvents,
      timers,
      now: () => performance.now(),
      transport: {
        isConnected: () => this.isOpen() && this.gate === 'open',
        bufferedAmount: () => this.bufferedAmount(),
        soundDelayMs: () => this.line?.soundDelayMs() ?? 0,
        sendBinary: (frame) => this.sendFrame(frame),
      },
      diagnosticTransport: () => this.describeTransport(),
      onHealthChange: (state) => this.reportHealth(state),
      onEvidence: (evidence) => {
        // Both are read when evidence arrives, so it is filed under the connection current at that
        // moment. For this reason connect ends the evidence, through forgetLine, before it changes
        // either.
        const { connectionId, connection } = this
        this.post({ type: 'uplink-evidence', connectionId, task: connection.observedTask, evidence })
      },
      onDrop: (drop) => {
        // This handler replaces the one spread in from the meter's events above, so the meter has
        // to be told by hand.
        this.meter.queueEvents.onDrop(drop)
        this.reportDrop(drop)
      },
      onDiscard: (audioMs) => this.post({ type: 'audio-discarded', audioMs }),
    })
  }

  handle(message: PageMessage): void {
    // What was captured before the page spoke also counts before it.
    this.afterwards.flush()
    switch (message.type) {
      case 'connect':
        return this.connect(message)
      case 'send-text':
        return this.sendText(message.payload)
      case 'page-state':
        this.isCaptureExpected = message.isCaptureExpected
        this.captionLatency = message.captionLatency
        return
      case 'send-binary':
        return this.sendBinary(message.payload)
      case 'read-buffered-amount':
        // A question about another connection, or one asked when there is no line, gets no answer.
        if (message.connectionId === this.connectionId && this.line) this.reportBufferedAmount()
        return
      case 'uplink-probe': {
        const state = { ...this.describeTransport(), requested: message.requested }
        return this.post({ type: 'uplink-probe', connectionId: this.connectionId, state })
      }
      case 'disconnect':
        // The line may still work, and the task be paused or ended before there is another.
        this.queue.flushShort()
        // The order matters: the flush needs the line to send on, and forgetLine sets it to null.
        this.line?.close(message.code, message.reason)
        return this.forgetLine()
      case 'recording-start':
        return this.recording.start(message.id)
      case 'recording-ack':
        return this.recording.acknowledge(message.id)
      case 'recording-stop':
        return this.recording.stop(message.id)
      case 'attach-audio-port':
        if (message.port instanceof MessagePort) this.attachPort(message.portId, message.port)
        return
      case 'detach-audio-port':
        // A detach that names an earlier port must not release the one attached since.
        if (this.port?.id === message.portId) this.releasePort()
        return
      case 'audio-gate':
        return this.moveGate(`page:${message.gate}`)
      case 'audio-diagnostics-begin':
        this.meter.reporter.begin(message.options)
        return
      case 'audio-diagnostics-end':
        return this.meter.reporter.end()
      case 'audio-observation-begin':
        this.connection.observedTask = message.session.taskId
        if (message.session.uplinkEvidence) this.queue.beginEvidence()
        return this.meter.observation.begin(message.session)
      case 'audio-observation-end':
        this.queue.endEvidence()
        return this.meter.observation.end(message.reason ?? 'ended')
    }
  }

  private isOpen(): boolean {
    return this.line?.isOpen() ?? false
  }

  private bufferedAmount(): number {
    return this.line?.bufferedAmount() ?? 0
  }

  private connect({ url, requestId, nextConnectionId }: Extract<PageMessage, { type: 'connect' }>): void {
    // An open line to the same url is kept with its gate and record. If connection 4 is open and
    // the page offers 5 as the next id, the answer carries the new requestId but connectionId 4,
    // and 5 goes unused.
    if (this.isOpen() && this.url === url) {
      return this.post({ type: 'open', requestId, connectionId: this.connectionId, url })
    }
    // A line still opening is replaced too, even for the same url.
    this.line?.close(1000, 'replaced')
    // Comes before the new record and id are set, so that evidence and gate are wound up while the
    // fields still describe the old connection.
    this.forgetLine()
    this.connection = new ConnectionRecord()
    this.connectionId = nextConnectionId
    this.url = url
    this.isCaptureExpected = true
    this.captionLatency = NO_CAPTION_LATENCY
    // Held by the callbacks below, so that open, error and close bear this connection's ids even
    // if the fields have moved on.
    const connection = { requestId, connectionId: nextConnectionId }
    // A connection that did not open yields an error and then a close; one that had opened yields
    // the close alone.
    const reportEnd = ({ code, reason, wasClean }: SocketCloseEvent, wasOpen: boolean): void => {
      if (!wasOpen) this.post({ type: 'error', ...connection })
      this.post({ type: 'close', ...connection, code, reason, wasClean })
    }
    try {
      this.line = openServiceSocket({
        ...LINE_RULES,
        url,
        timers: this.options.timers ?? plainTimers,
        createSocket: this.options.openSocket,
        onOpen: () => {
          // Must precede reportHealth, which posts under this id.
          this.openedConnectionId = nextConnectionId
          this.post({ type: 'open', ...connection, url })
          // A page that had given up the connection before this one missed what was said about it.
          this.reportHealth(this.health)
        },
        onText: (text) => this.receiveText(text),
        onPings: (record) => this.notePings(record),
        onSilence: () => this.post({ type: 'silence', connectionId: nextConnectionId }),
        onEnd: (end) => {
          this.forgetLine()
          reportEnd(end, end.wasOpen)
        },
      })
    } catch {
      // A throw while opening reaches the page as the same error and close pair as a failed
      // connection. The url stays set, but the line is null, so isOpen is false and the next
      // connect will not take it for a reusable line.
      reportEnd({ code: SOCKET_CLOSE.ABNORMAL, reason: '', wasClean: false }, false)
    }
  }

  /**
   * Does not close the socket: callers have closed it before, or it has ended by itself. The line
   * is null by the time the gate moves, so sendFrame refuses whatever that move might try to send.
   */
  private forgetLine(): void {
    this.queue.endEvidence()
    this.line = null
    this.url = ''
    this.moveGate('lost')
  }

  private receiveText(text: string): void {
    const message = parseWsMessage(text)
    if (message) {
      this.connection.noteServer(message.action)
      const event = gateEventOf(message)
      if (event) this.moveGate(event)
    }
    // The page gets each text as it came, even one that could not be parsed, and after any gate
    // move it caused.
    this.post({ type: 'message', connectionId: this.connectionId, data: text })
  }

  private notePings(record: Readonly<PingRecord>): void {
    const { connectionId, gate, isCaptureExpected } = this
    this.post({ type: 'pings', connectionId, at: performance.now(), record: { ...record } })
    // The sampler is given wall-clock time here and in inspectOutgoing, unlike the performance
    // time posted with the pings. It may return nothing, and then no progress is posted.
    const snapshot = this.progress.sample(Date.now(), gate === 'open' && isCaptureExpected)
    if (snapshot) this.post({ type: 'realtime-progress', snapshot })
  }

  private inspectOutgoing({ action, data }: WsMessage): void {
    const control = controlActionOf(action)
    if (!control) return
    if (control === 'start' || control === 'resume') {
      this.progress.begin(fieldsOf(data).diagnosticContext, Date.now())
    }
    this.connection.noteControl(control)
    this.moveGate(control)
  }

  /**
   * The flush runs while this.gate is still 'open', because sendFrame refuses frames under any
   * other value. The queue is cleared only on a real change into a dropping state, so a repeated
   * event does not clear it again.
   */
  private moveGate(event: GateEvent): void {
    const before = this.gate
    const next = gateAfter(before, event)
    // What was said before somebody paused or ended the task still leaves, ahead of the word that says so.
    if (before === 'open' && next === 'shut') this.queue.flushShort()
    this.gate = next
    if (event === 'running' && next === 'open') this.queue.notifyTransportAvailable()
    else if (next !== before && FRAME_FATES[next] === 'drop') this.queue.clear()
  }

  private sendText(payload: string): void {
    if (!this.line || !this.isOpen()) return
    const outgoing = parseWsMessage(payload)
    // Has to run before the send, so that sound flushed by a closing gate reaches the socket ahead
    // of the text. The gate has then moved even if the text is refused.
    if (outgoing) this.inspectOutgoing(outgoing)
    if (this.line.sendText(payload)) this.reportBufferedAmount()
    else this.post({ type: 'send-failed' })
  }

  /** A frame from the page goes out at once, past gates and queue. */
  private sendBinary(payload: unknown): void {
    // A missing line or a payload that is no ArrayBuffer is just counted as rejected; a refusal by
    // the line itself also posts send-failed.
    if (!this.line || !this.isOpen() || !(payload instanceof ArrayBuffer)) {
      this.connection.state.binaryRejected += 1
      return
    }
    // These frames bypass takeFrame, so they are counted as captured and output here.
    this.progress.count('capture')
    this.progress.count('output')
    if (this.line.sendSound(payload)) {
      this.progress.count('uplink')
      this.connection.state.binaryAccepted += 1
      this.reportBufferedAmount()
    } else {
      this.connection.state.binaryRejected += 1
      this.post({ type: 'send-failed' })
    }
  }

  private sendFrame(frame: ArrayBuffer): boolean {
    if (!this.line || !this.isOpen() || this.gate !== 'open') return false
    const isSent = this.line.sendSound(frame)
    if (isSent) this.progress.count('uplink')
    // Each attempt is recorded, refused ones included. A frame refused twice and then sent makes
    // three records here but adds one to the uplink count.
    this.meter.recordTransportSend(frame, isSent)
    return isSent // the queue keeps a frame that was refused, and tries again
  }

  private attachPort(id: number, port: MessagePort): void {
    this.releasePort()
    this.port = { id, port }
    port.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      // Messages already on their way from a replaced port may still arrive, so the port is
      // compared before a frame is taken.
      if (this.port?.port === port && isRealtimePcmWorkletMessage(data)) this.takeFrame(data)
    })
    // A port listened to through addEventListener delivers nothing until it is started.
    port.start()
    this.post({ type: 'audio-port-attached', portId: id })
  }

  private releasePort(): void {
    const released = this.port?.port
    this.port = null
    // Posted before the close, since a closed port can send nothing more.
    released?.postMessage({ type: 'stop' })
    released?.close()
  }

  private takeFrame(frame: RealtimePcmWorkletMessage): void {
    if (FRAME_FATES[this.gate] !== 'drop') {
      this.connection.noteFrame(frame.sequence, frame.captureAudioTimeMs)
      this.progress.count('capture')
      this.progress.count('output')
      this.meter.recordCapture(frame)
      this.queue.enqueue(frame.pcm)
    }
    // Recording is offered every frame, even one the gate drops. The copy is put off, but handle
    // flushes this work first, so a recording-stop finds earlier frames already copied.
    this.afterwards.add(() => this.recording.copy(frame.pcm))
  }

  private describeTransport(): WorkerUplinkProbeState {
    return {
      actual: this.bufferedAmount(),
      actualAt: Date.now(),
      readyState: this.line?.socket.readyState ?? SOCKET_CLOSED,
      ready: this.gate === 'open',
      capture: FRAME_FATES[this.gate] !== 'drop',
      port: this.port?.id ?? null,
      ...this.connection.state,
    }
  }

  private reportBufferedAmount(): void {
    this.post({ type: 'buffered-amount', connectionId: this.connectionId, value: this.bufferedAmount() })
  }

  /**
   * Uses the id that last opened, not the one being opened. With 4 opened and 5 still connecting,
   * a change goes out under 4, and onOpen repeats the state under 5.
   */
  private reportHealth(state: UplinkHealthState): void {
    this.health = state
    this.post({ type: 'uplink-health', connectionId: this.openedConnectionId, state })
  }

  private reportDrop(drop: UplinkDrop): void {
    const droppedAudioMs = Math.round(drop.droppedAudioMs)
    const remainingQueueMs = Math.round(drop.remainingQueueMs)
    // The rounded values stand after the spread so that they win: 119.6 ms is posted as 120.
    this.post({ type: 'audio-uplink-drop', data: { ...drop, droppedAudioMs, remainingQueueMs } })
  }

  private sendReport(report: AudioDiagnosticReport): boolean {
    this.post({ type: 'audio-diagnostic', payload: report })
    // The result tells whether the socket took the report; without a line it is false, though the
    // page has had its copy. The text goes straight to the line, past the inspection in sendText.
    return this.line?.sendText(JSON.stringify({ action: 'audio_diagnostic', data: report })) ?? false
  }

  private reportObservation(report: AudioObservationReport): void {
    const properties = { ...report, ...this.connection.describeResults() }
    this.post({ type: 'soniox-audio-observation', properties })
  }
}
