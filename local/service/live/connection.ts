import type { WebSocket } from 'ws'
import type { CallEventAction } from '../../../src/shared/service/callSocket'
import type { ServiceMessage } from '../../../src/shared/service/liveSocket'
import type { Fields } from '../http'
import { type AnswerFault, type ResultFault, takeFault } from '../pendingFaults'
import type { TokenClaims } from '../tokens'

/** Any frame, also one that the contract doesn't know. */
export type Message = Fields & { action: string }

/** Of a live task, or of a call. */
type Reply = Extract<ServiceMessage, { data: object }> | { action: CallEventAction; data: object }

export const PAGE_GONE = 1001
const LOST = 1006
const DEFAULT_DELAY_MS = 1000

/** What all connections of a service share. */
interface Hub {
  connections: Set<Connection>
  silent: boolean
  socketFaults: AnswerFault[]
  resultFaults: ResultFault[]
}

/** One client on one socket: everything that is said to it goes through here, and may go wrong here. */
export class Connection {
  callSide: 'host' | 'guest' | null = null
  private readonly timers = new Set<NodeJS.Timeout>()
  /** A result that lets the next one go first. */
  private overtaken: Reply | null = null

  constructor(
    private readonly hub: Hub,
    readonly socket: WebSocket,
    readonly claims: TokenClaims,
    /** The organisation account that the client works in. */
    readonly workspace: string | null,
  ) {
    hub.connections.add(this)
    socket.on('close', () => {
      hub.connections.delete(this)
      for (const timer of this.timers) clearTimeout(timer)
    })
  }

  post(message: ServiceMessage | Reply): void {
    this.postUnchecked(message)
  }

  /** For what a test makes up. */
  postUnchecked(message: Message): void {
    if (!this.hub.silent && this.socket.readyState === this.socket.OPEN) {
      this.socket.send(JSON.stringify(message))
    }
  }

  /** Ends the connection; the code of a lost line cuts it without a close frame. */
  close(code: number, reason?: string): void {
    if (code === LOST) this.socket.terminate()
    else this.socket.close(code, reason)
  }

  /** Does something later, unless the connection has ended by then. */
  later(delayMs: number, act: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      act()
    }, delayMs)
    this.timers.add(timer)
  }

  /** Answers an action and goes on from there, unless a test wants it otherwise. */
  answer(to: string, message: Reply, then?: () => void): void {
    const fault = takeFault(this.hub.socketFaults, (one) => one.to === to)
    this.letOvertakenPass()
    const say = (): void => {
      if (fault?.omit || this.hub.silent) return
      if (fault?.close) return this.close(fault.close)
      if (fault?.error) return this.post({ action: 'error', ...fault.error })
      this.postUnchecked({ ...message, data: { ...message.data, ...fault?.data } })
      if (!fault?.keepOpen) then?.()
    }
    if (fault?.delayMs) this.later(fault.delayMs, say)
    else say()
  }

  /** Passes a result of interpretation on. */
  report(message: Reply): void {
    const isFinal = 'sentenceEnd' in message.data && message.data.sentenceEnd
    const fault = takeFault(
      this.hub.resultFaults,
      ({ action, final }) => (!action || action === message.action) && (!final || isFinal),
    )
    if (fault?.how === 'never') return
    if (fault?.how === 'late') {
      this.later(fault.delayMs ?? DEFAULT_DELAY_MS, () => this.post(message))
      return
    }
    if (fault?.how === 'swapped') {
      this.overtaken = message
      return
    }
    this.post(message)
    if (fault?.how === 'twice') this.post(message)
    this.letOvertakenPass()
  }

  private letOvertakenPass(): void {
    if (this.overtaken) this.post(this.overtaken)
    this.overtaken = null
  }
}
