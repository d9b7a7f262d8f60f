import type { WebSocket } from 'ws'
import type { CallEventAction } from '../../../src/shared/service/callSocket'
import type { ServiceMessage } from '../../../src/shared/service/liveSocket'
import { takeFault } from '../faults'
import type { Fields } from '../http'
import type { TokenClaims } from '../tokens'
import type { World } from '../world'
import type { LiveTask } from './task'

/** Any frame, also one that the contract doesn't know. */
export type Message = Fields & { action: string }

/** Of a live task, or of a call. */
type Reply = Extract<ServiceMessage, { data: object }> | { action: CallEventAction; data: object }

export const PAGE_GONE = 1001
const LOST = 1006
const DEFAULT_DELAY_MS = 1000

/** One client on one socket: everything that is said to it goes through here, and may go wrong here. */
export class Connection {
  task: LiveTask | null = null
  callSide: 'host' | 'guest' | null = null
  private readonly timers = new Set<NodeJS.Timeout>()
  /** A result that lets the next one go first. */
  private overtaken: Reply | null = null

  constructor(
    private readonly world: World,
    readonly socket: WebSocket,
    readonly claims: TokenClaims,
    /** The organisation account that the client works in. */
    readonly workspace: string | null,
  ) {
    world.connections.add(this)
    socket.on('close', (code) => {
      world.connections.delete(this)
      for (const timer of this.timers) clearTimeout(timer)
      if (this.task?.connection !== this) return
      this.task.connection = null
      // Only a presentation is taken up again by a page that was closed or loaded anew.
      if (code === PAGE_GONE && !this.task.isPresentation) this.task.end()
    })
  }

  post(message: ServiceMessage | Reply): void {
    this.postUnchecked(message)
  }

  /** For what a test makes up. */
  postUnchecked(message: Message): void {
    if (!this.world.silent && this.socket.readyState === this.socket.OPEN) {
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
    const fault = takeFault(this.world.socketFaults, (one) => one.to === to)
    this.letOvertakenPass()
    const say = (): void => {
      if (fault?.omit || this.world.silent) return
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
      this.world.resultFaults,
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
