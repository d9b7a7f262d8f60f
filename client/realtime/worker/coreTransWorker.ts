/*
 * Runs the line to the service for a live task: page messages come in through `handle`, microphone
 * frames through an attached port, and both leave by the same socket. A captured frame passes the
 * `capture` gate into the paced queue and goes out once the socket is open and `ready` is set;
 * text skips the queue. Text is parsed in both directions, because the page's controls and the
 * service's answers are what turn the gates. What happens to socket, queue and sound goes back to
 * the page through `post`. A new connection gets its own number and record, while the queue, the
 * meter and the `capture` gate live on across connections.
 */
import { fieldsOf } from '@shared/util/record'
import { isRealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import type { RealtimePcmWorkletMessage } from '@/audio/pcm/workletMessages'
import type { AudioDiagnosticReport } from '../observation/audioDiagnostics'
import type { AudioObservationReport } from '../observation/audioObservation'
import type { UplinkHealthState } from '../uplink/health'
import { createPacedQueue } from '../uplink/queue'
import type { UplinkDrop } from '../uplink/queue'
import { plainTimers } from '@shared/util/timers'
import type { Timers } from '@shared/util/timers'
import { createDeferredQueue } from './deferredQueue'
import { ConnectionRecord, controlActionOf } from './connectionRecord'
import { createFrameCopier } from './frameCopier'
import { orderOfControl, orderOfServer } from './gates'
import type { GateOrder } from './gates'
import { inspect } from './inspection'
import type { InspectedMessage } from './inspection'
import type { PageMessage, WorkerEvent, WorkerUplinkProbeState } from './messages'
import { createWorkerProgressSampler } from './progressSampler'
import { createSoundMeter } from './soundMeter'

const SOCKET_OPEN = 1
/**
 * Also reported as the state when there is no socket.
 */
const SOCKET_CLOSED = 3

/**
 * `openSocket` may throw, which `connect` turns into an error and a close for the page.
 */
export interface CoreTransWorkerOptions {
  post: (event: WorkerEvent) => void
  openSocket: (url: string) => WebSocket
  timers?: Timers
}

/**
 * Owns the task's socket away from the interface thread and feeds it straight from the microphone's
 * worklet, so that sound flows on while the page is busy.
 *
 * Two gates decide about a captured frame. `capture` lets it into the queue: open from the service's
 * "running" until the task pauses or stops. `ready` lets the queue send: it closes with the connection
 * too. Between a lost connection and the resume that mends it, speech therefore waits in the queue.
 */
export class CoreTransWorker {
  /**
   * Listeners compare their own socket with this one to know whether they still count, so it must
   * change before a replaced socket can speak again.
   */
  private socket: WebSocket | null = null
  /**
   * Address of the current socket, emptied when it closes. A repeated `connect` is recognised by
   * it.
   */
  private url = ''
  /**
   * Given by the page with `connect`, not counted here.
   */
  private connectionId = 0
  /** The newest that ever opened. The page ignores what is said about others. */
  private openedConnectionId = 0
  private ready = false
  /**
   * A closing socket leaves this as it is, so frames go on into the queue while the line is down.
   */
  private capture = false
  /** Paused or ended: until the page asks anew, a late "running" of the service opens nothing. */
  private isShut = false
  /**
   * The page names a port by its `id`, so a late detach for an earlier port does not hit the
   * present one.
   */
  private port: { id: number; port: MessagePort } | null = null
  private connection = new ConnectionRecord()
  /**
   * The latest figures that came along with a text from the page, kept for the next sound report.
   */
  private captionLatency: object = {}
  /**
   * Kept so that it can be told again when a connection opens.
   */
  private health: UplinkHealthState = 'healthy'

  private readonly post: CoreTransWorkerOptions['post']
  private readonly progress = createWorkerProgressSampler()
  private readonly afterwards
  private readonly recording
  private readonly meter
  private readonly queue

  /**
   * The meter must exist before the queue, which takes its event handlers from it.
   */
  constructor(private readonly options: CoreTransWorkerOptions) {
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
    this.queue = createPacedQueue({
      ...this.meter.queueEvents,
      timers,
      now: () => performance.now(),
      transport: {
        // An open socket is not enough: the service must have said that the task runs.
        isConnected: () => this.isOpen() && this.ready,
        bufferedAmount: () => this.bufferedAmount(),
        sendBinary: (frame) => this.sendFrame(frame),
      },
      diagnosticTransport: () => this.describeTransport(),
      onHealthChange: (state) => this.reportHealth(state),
      onEvidence: (evidence) => {
        const { connectionId, connection } = this
        this.post({ type: 'uplink-evidence', connectionId, task: connection.observedTask, evidence })
      },
      // This replaces the meter's handler from the spread above, so it has to call that one
      // itself, or the meter would miss the drops.
      onDrop: (drop) => {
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
        return this.sendText(message)
      case 'send-binary':
        return this.sendBinary(message.payload)
      case 'read-buffered-amount':
        // A question about an earlier connection gets no answer, since the figure would belong to
        // another socket.
        if (message.connectionId === this.connectionId && this.socket) this.reportBufferedAmount()
        return
      case 'uplink-probe': {
        const state = { ...this.describeTransport(), requested: message.requested }
        return this.post({ type: 'uplink-probe', connectionId: this.connectionId, state })
      }
      case 'disconnect':
      case 'force-close':
        return this.closeSocket(message.code, message.reason)
      case 'recording-start':
        return this.recording.start(message.id)
      case 'recording-ack':
        return this.recording.acknowledge(message.id)
      case 'recording-stop':
        return this.recording.stop(message.id)
      case 'attach-audio-port':
        // Anything but a real port is ignored, and then no `audio-port-attached` follows.
        if (message.port instanceof MessagePort) this.attachPort(message.portId, message.port)
        return
      case 'detach-audio-port':
        if (this.port?.id === message.portId) this.releasePort()
        return
      case 'audio-clear':
        return this.queue.clear()
      case 'audio-shut':
        // Shuts both gates and empties the queue without a word to the service.
        return this.obey('end')
      case 'audio-diagnostics-begin':
        this.meter.reporter.begin(message.options)
        return
      case 'audio-diagnostics-end':
        return this.meter.reporter.end()
      case 'audio-observation-begin':
        // Set before the evidence begins, because `onEvidence` stamps it with this task.
        this.connection.observedTask = message.session.taskId
        if (message.session.uplinkEvidence) this.queue.beginEvidence()
        return this.meter.observation.begin(message.session)
      case 'audio-observation-end':
        this.queue.endEvidence()
        return this.meter.observation.end(message.reason ?? 'ended')
    }
  }

  private isOpen(): boolean {
    return this.socket?.readyState === SOCKET_OPEN
  }

  private bufferedAmount(): number {
    return this.socket?.bufferedAmount ?? 0
  }

  /**
   * This only asks for the close. The fields are cleared and the page is told when the socket's
   * own close event arrives, provided the socket has not been replaced by then.
   */
  private closeSocket(code: number, reason: string): void {
    try {
      this.socket?.close(code, reason)
    } catch {
      this.socket?.close() // a code or reason that the platform refuses must not keep the line open
    }
  }

  private connect({ url, requestId, nextConnectionId }: Extract<PageMessage, { type: 'connect' }>): void {
    // The line is already there, so the page gets its `open` at once under the existing number,
    // and `nextConnectionId` stays unused.
    if (this.isOpen() && this.url === url) {
      return this.post({ type: 'open', requestId, connectionId: this.connectionId, url })
    }
    // The old socket's close event comes when `this.socket` is already another, so its listener
    // does nothing. What that listener would have done, ending the evidence and closing `ready`,
    // is therefore done here, and the page hears no `close` for the replaced line.
    this.closeSocket(1000, 'replaced')
    this.queue.endEvidence()
    this.connection = new ConnectionRecord()
    this.connectionId = nextConnectionId
    this.url = url
    this.ready = false
    // Cleared first, so that a throw below does not leave the replaced socket in place.
    this.socket = null
    try {
      this.socket = this.options.openSocket(url)
    } catch {
      // The platform's own words would quote the address, and with it the access token.
      const failed = { requestId, connectionId: nextConnectionId }
      this.post({ type: 'error', ...failed })
      // 1006 is the code that the platform itself gives for a line lost without a closing
      // handshake, so the page can treat both cases alike.
      return this.post({ type: 'close', ...failed, code: 1006, reason: '', wasClean: false })
    }
    this.listen(this.socket, requestId)
  }

  private listen(socket: WebSocket, requestId: number): void {
    // Fixed here, so that later events carry the number of their own connection.
    const { connectionId, url } = this
    /** A socket that has been replaced is heard no more. */
    const on = <Name extends keyof WebSocketEventMap>(
      name: Name,
      react: (event: WebSocketEventMap[Name]) => void,
    ): void =>
      socket.addEventListener(name, (event) => {
        if (this.socket === socket) react(event)
      })

    on('open', () => {
      this.openedConnectionId = connectionId
      this.post({ type: 'open', requestId, connectionId, url })
      // A page that had given up the connection before this one missed what was said about it.
      this.reportHealth(this.health)
    })
    on('message', ({ data }) => {
      if (typeof data === 'string') this.receiveText(data)
    })
    on('error', () => this.post({ type: 'error', requestId, connectionId }))
    on('close', ({ code, reason, wasClean }) => {
      this.queue.endEvidence()
      // `capture` is left alone and the queue is not emptied: what is said from now on waits for
      // the resume.
      this.ready = false
      this.socket = null
      this.url = ''
      this.post({ type: 'close', requestId, connectionId, code, reason: reason || '', wasClean })
    })
  }

  /**
   * The gates turn here before the page hears of the message, so a busy page does not delay the
   * sound. The text goes on to the page unchanged, whether it could be read or not.
   */
  private receiveText(text: string): void {
    const message = inspect(text)
    if (message) {
      this.connection.noteServer(message.action)
      this.obey(orderOfServer(message))
    }
    this.post({ type: 'message', connectionId: this.connectionId, data: text })
  }

  private inspectOutgoing({ action, data }: InspectedMessage, isCaptureExpected: boolean): void {
    const now = Date.now()
    if (action === 'ping') {
      // The page's pings serve as the clock for progress figures, so no timer of its own is
      // needed.
      const snapshot = this.progress.sample(now, this.capture && this.ready && isCaptureExpected)
      if (snapshot) this.post({ type: 'realtime-progress', snapshot })
      return
    }
    const control = controlActionOf(action)
    if (!control) return
    if (control === 'start' || control === 'resume') {
      this.progress.begin(fieldsOf(data).diagnosticContext, now)
    }
    this.connection.noteControl(control)
    this.obey(orderOfControl(control))
    // Must come after `obey`. A start yields the order `end`, which empties the queue and sets
    // `isShut`; were it left set, the "running" that answers this start would be ignored. A resume
    // yields `hold`, which leaves the flag alone, so one set by an earlier pause is lifted here.
    if (control === 'start' || control === 'resume') this.isShut = false
  }

  /**
   * `run` opens both gates, `hold` closes only `ready`, `end` closes both. After a lost line
   * `capture` is still open, so a resume's `hold` keeps the waiting speech; after a pause it is
   * shut, and the same `hold` empties the queue.
   */
  private obey(order: GateOrder | null): void {
    if (!order || (order === 'run' && this.isShut)) return
    this.ready = order === 'run'
    if (order === 'run') {
      this.capture = true
      // Called once `ready` is set, since the queue asks `isConnected` before it sends.
      this.queue.notifyTransportAvailable()
      return
    }
    if (order === 'end') {
      this.capture = false
      this.isShut = true
    }
    // Speech from across a lost connection goes on with the resume; speech from a pause never leaves.
    if (!this.capture) this.queue.clear()
  }

  private sendText(message: Extract<PageMessage, { type: 'send-text' }>): void {
    if (typeof message.captionLatency === 'object') this.captionLatency = message.captionLatency
    // Without an open socket the gates stay as they are, too: a control that cannot leave changes
    // nothing here.
    if (!this.socket || !this.isOpen()) return
    const outgoing = inspect(message.payload)
    // Only an explicit false counts as "no capture expected"; a missing flag means that it is.
    if (outgoing) this.inspectOutgoing(outgoing, message.diagnosticCaptureExpected !== false)
    try {
      this.socket.send(message.payload)
      this.reportBufferedAmount()
    } catch {
      this.post({ type: 'send-failed' })
    }
  }

  /** A frame from the page goes out at once, past gates and queue. */
  private sendBinary(payload: unknown): void {
    if (!this.socket || !this.isOpen() || !(payload instanceof ArrayBuffer)) {
      // This count and its counterpart for accepted frames reach the page with the uplink probe.
      this.connection.state.binaryRejected += 1
      return
    }
    this.progress.count('capture')
    this.progress.count('output')
    try {
      this.socket.send(payload)
      this.progress.count('uplink')
      this.connection.state.binaryAccepted += 1
      this.reportBufferedAmount()
    } catch {
      this.connection.state.binaryRejected += 1
      this.post({ type: 'send-failed' })
    }
  }

  /**
   * The answer tells the queue whether the frame has left. Only a frame handed to the socket
   * counts as `uplink` progress.
   */
  private sendFrame(frame: ArrayBuffer): boolean {
    if (!this.socket || !this.isOpen() || !this.ready) return false
    try {
      this.socket.send(frame)
    } catch {
      this.meter.recordTransportSend(frame, false)
      return false // the queue keeps the frame and tries again
    }
    this.progress.count('uplink')
    this.meter.recordTransportSend(frame, true)
    return true
  }

  /**
   * There is one port at a time: an earlier one is told to stop before the new one is heard.
   */
  private attachPort(id: number, port: MessagePort): void {
    this.releasePort()
    this.port = { id, port }
    port.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      // Messages of a released port may still be on their way; comparing the port keeps them out.
      if (this.port?.port === port && isRealtimePcmWorkletMessage(data)) this.takeFrame(data)
    })
    // A port listened to with `addEventListener` delivers nothing until it is started.
    port.start()
    this.post({ type: 'audio-port-attached', portId: id })
  }

  private releasePort(): void {
    const released = this.port?.port
    this.port = null
    // Sent before the close, because a closed port carries no more messages.
    released?.postMessage({ type: 'stop' })
    released?.close()
  }

  private takeFrame(frame: RealtimePcmWorkletMessage): void {
    if (this.capture) {
      this.connection.noteFrame(frame.sequence, frame.captureAudioTimeMs)
      this.progress.count('capture')
      this.progress.count('output')
      this.meter.recordCapture(frame)
      this.queue.enqueue(frame.pcm)
    }
    // Outside the gate, so a recording also gets the frames of a paused task, and deferred, so the
    // live frame goes first.
    this.afterwards.add(() => this.recording.copy(frame.pcm))
  }

  private describeTransport(): WorkerUplinkProbeState {
    return {
      actual: this.bufferedAmount(),
      actualAt: Date.now(),
      readyState: this.socket?.readyState ?? SOCKET_CLOSED,
      ready: this.ready,
      capture: this.capture,
      port: this.port?.id ?? null,
      ...this.connection.state,
    }
  }

  private reportBufferedAmount(): void {
    this.post({ type: 'buffered-amount', connectionId: this.connectionId, value: this.bufferedAmount() })
  }

  /**
   * While a new line is still opening, the state goes out under the last number that opened, and
   * the `open` listener repeats it under the new one.
   */
  private reportHealth(state: UplinkHealthState): void {
    this.health = state
    this.post({ type: 'uplink-health', connectionId: this.openedConnectionId, state })
  }

  private reportDrop(drop: UplinkDrop): void {
    // Whole milliseconds are enough for the page: 39.6 becomes 40.
    const droppedAudioMs = Math.round(drop.droppedAudioMs)
    const remainingQueueMs = Math.round(drop.remainingQueueMs)
    this.post({ type: 'audio-uplink-drop', data: { ...drop, droppedAudioMs, remainingQueueMs } })
  }

  private sendReport(report: AudioDiagnosticReport): boolean {
    // The page gets the report even when the line is down; the returned value speaks only of the
    // service.
    this.post({ type: 'audio-diagnostic', payload: report })
    if (!this.socket || !this.isOpen()) return false
    try {
      this.socket.send(JSON.stringify({ action: 'audio_diagnostic', data: report }))
      return true
    } catch {
      return false // the reporter counts on this answer
    }
  }

  private reportObservation(report: AudioObservationReport): void {
    const properties = { ...report, ...this.connection.describeResults() }
    this.post({ type: 'soniox-audio-observation', properties })
  }
}
