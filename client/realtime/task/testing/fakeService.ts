/** The interpretation service without a network: it opens sockets, answers messages and notes what it hears. */
import type { WsAction } from '@shared/service/socketActions'

/**
 * A FakeService keeps every socket made for it and decides what each one answers. A ServiceSocket
 * registers itself when constructed and waits for onConnect to have it opened. Text from the
 * client is parsed and passed to the entry in answers for its action, which replies through says;
 * a binary frame leaves only its first sample in heard. By default, opening and replies go through
 * later, so they come on a timer after the call that caused them.
 */
export interface ServiceMessage {
  action: string
  data?: Record<string, unknown>
}

/** What the service does with a message; the default plays a task that goes well. */
export type Answer = (socket: ServiceSocket, data: Record<string, unknown>) => void

export class ServiceSocket extends EventTarget {
  static readonly OPEN = 1
  static readonly CLOSED = 3
  readyState = 0
  bufferedAmount = 0
  /** Seems open, and carries nothing either way. */
  isDead = false
  readonly received: ServiceMessage[] = []
  /** The task that was confirmed here first. */
  startedTaskId: unknown = null

  constructor(
    readonly url: string,
    private readonly service: FakeService,
  ) {
    super()
    // Registered before onConnect runs, so that hook already finds this socket in last and open.
    service.sockets.push(this)
    service.onConnect(this)
  }

  get isOpen(): boolean {
    return this.readyState === ServiceSocket.OPEN
  }

  send(data: string | ArrayBuffer): void {
    if (!this.isOpen) throw new Error('the socket is not open')
    if (this.isDead) return
    if (typeof data === 'string') {
      const message = JSON.parse(data) as ServiceMessage
      // Heartbeats are answered here and never reach received or answers.
      if (message.action === 'ping') return this.service.later(() => this.says('pong'))
      // Noted before the answer runs, because taskOf looks for a resume among the received
      // messages.
      this.received.push(message)
      this.service.answers[message.action]?.(this, message.data ?? {})
    } else {
      this.service.heard.push(new Int16Array(data)[0]!)
    }
  }

  /** The client closes; the platform reports it a little later. */
  close(code = 1000, reason = ''): void {
    // From here on says drops its messages and closes does nothing, so the client's code is the
    // one reported.
    if (this.readyState >= 2) return
    this.readyState = 2
    this.service.later(() => this.reportClose(code, reason, true))
  }

  opens(): void {
    if (this.readyState !== 0) return
    this.readyState = ServiceSocket.OPEN
    this.dispatchEvent(new Event('open'))
  }

  says(action: `${WsAction}`, data?: unknown, fields: Record<string, unknown> = {}): void {
    // A delayed answer may find its socket closed by now; it is dropped without an error.
    if (!this.isOpen || this.isDead) return
    if (action === 'start_response') this.startedTaskId ??= (data as { taskId?: unknown }).taskId
    this.dispatchEvent(new MessageEvent('message', { data: JSON.stringify({ action, data, ...fields }) }))
  }

  /** The service closes, or the line breaks (1006). */
  closes(code: number, reason = ''): void {
    if (this.readyState < 2) this.reportClose(code, reason, code === 1000)
  }

  private reportClose(code: number, reason: string, wasClean: boolean): void {
    if (this.readyState === ServiceSocket.CLOSED) return
    this.readyState = ServiceSocket.CLOSED
    this.dispatchEvent(Object.assign(new Event('close'), { code, reason, wasClean }))
  }
}

export class FakeService {
  readonly sockets: ServiceSocket[] = []
  /** First sample of every frame that arrived. */
  readonly heard: number[] = []
  latencyMs = 10
  nextTaskId = 1001
  model = '1.1'
  answers: Record<string, Answer> = {
    start: (socket) => {
      // Taken before the delay, so two quick starts get 1001 and 1002 in the order in which they
      // arrived.
      const taskId = this.nextTaskId
      this.nextTaskId += 1
      this.later(() => socket.says('start_response', this.running(taskId)))
    },
    resume: (socket, { taskId }) => this.later(() => socket.says('resume_response', this.running(taskId))),
    pause: (socket) => {
      const taskId = this.taskOf(socket)
      this.later(() => {
        socket.says('pause_response', { taskId, status: 'paused' })
        // Must follow the response: a closed socket says nothing.
        socket.closes(1000)
      })
    },
    stop: (socket) =>
      this.later(() => {
        socket.says('stop_response', { status: 'idle' })
        socket.closes(1000)
      }),
  }

  onConnect: (socket: ServiceSocket) => void = (socket) => this.later(() => socket.opens())

  get last(): ServiceSocket {
    return this.sockets.at(-1)!
  }

  get open(): ServiceSocket[] {
    // Sockets still connecting count too, and so do dead ones, unlike with isOpen.
    return this.sockets.filter((socket) => socket.readyState < 2)
  }

  running(taskId: unknown) {
    return {
      taskId,
      status: 'running',
      elapsedTime: 0,
      remainingTime: 3600,
      resolvedPublicModelCode: this.model,
      translationMode: 'native',
    }
  }

  later(work: () => void): void {
    setTimeout(work, this.latencyMs)
  }

  /** The task that was started or resumed on this socket. */
  taskOf(socket: ServiceSocket): unknown {
    // A resume names its task and wins over a confirmed start. With neither, the id handed out
    // last is assumed: 1001 when nextTaskId is 1002.
    const { data } = socket.received.find(({ action }) => action === 'resume') ?? {}
    return data?.taskId ?? socket.startedTaskId ?? this.nextTaskId - 1
  }
}
