/** One call between a host and a guest: its seat, its two sides, and what each is told of the other. */
import { randomBytes } from 'node:crypto'
import type { CallLinkSession } from '../../../src/shared/service/call'
import { type Connection, PAGE_GONE } from '../live/connection'
import type { LiveTask, TaskOwner } from '../live/task'
import type { TokenClaims } from '../tokens'
import { CALL_MULTIPLIER } from '../usage/ledger'
import type { World } from '../world'
import { CallSide } from './side'

const INVITATION_MS = 10 * 60_000
/** A host who has not been heard of for this long has closed their window. */
const HOST_GONE_MS = 30_000
/** A guest who is on the way to the call, or whose line is lost, is waited for so long. */
const GUEST_EXPECTED_MS = 30_000
const ORDERLY = 1000

export const randomWord = (): string => randomBytes(9).toString('base64url')

export interface Seat {
  name: string
  secret: string
  /** Opens one socket. */
  ticket: string | null
  /** Of a guest who is signed in. */
  claims: TokenClaims | null
}

export class Call {
  readonly code = randomWord()
  readonly expiresAt = Date.now() + INVITATION_MS
  readonly host: CallSide
  readonly guest: CallSide
  status: CallLinkSession['status'] = 'waiting'
  endReason: string | undefined
  epoch = 0
  seat: Seat | null = null
  task: LiveTask | null = null
  hostSeenAt = Date.now()
  /** 0 for one who has left. */
  private guestExpectedUntil = 0

  constructor(
    readonly owner: TaskOwner,
    readonly region: string,
    hostLang: string,
    guestLang: string,
  ) {
    this.host = new CallSide('host', hostLang)
    this.guest = new CallSide('guest', guestLang)
  }

  get connectedMs(): number {
    return this.task ? (this.task.endedAt || Date.now()) - this.task.startedAt : 0
  }

  get isAbandoned(): boolean {
    return !this.host.connection && Date.now() - this.hostSeenAt > HOST_GONE_MS
  }

  /** Who asks to join and leaves before the answer locks nobody out. Until somebody else asks, they may come back. */
  get takenSeat(): Seat | null {
    const isExpected = this.status !== 'waiting' || Date.now() < this.guestExpectedUntil
    return isExpected || this.guest.connection ? this.seat : null
  }

  expectGuest(): void {
    this.guestExpectedUntil = Date.now() + GUEST_EXPECTED_MS
  }

  get session(): CallLinkSession {
    return {
      callCode: this.code,
      status: this.status,
      hostLang: this.host.lang,
      guestLang: this.guest.lang,
      guestName: this.takenSeat?.name ?? '',
      guestJoined: this.takenSeat !== null,
      guestOnline: this.guest.connection !== null,
      taskId: this.task?.id,
      connectedDurationMs: this.connectedMs,
      expiresAt: this.expiresAt,
      endReason: this.endReason,
      billingMultiplier: CALL_MULTIPLIER,
    }
  }

  otherThan(side: CallSide): CallSide {
    return side === this.host ? this.guest : this.host
  }

  /** Puts a side on a connection, until that is lost. */
  attach(side: CallSide, connection: Connection): void {
    // Or the host's other tab or device would take the lost line for a fault, and the call back.
    if (side === this.host) side.tell('call_state', { state: 'ended', reason: 'replaced' })
    const before = side.connection
    side.connection = connection
    if (side === this.guest) this.guestExpectedUntil = 0
    before?.close(ORDERLY, 'taken over')
    connection.socket.on('close', (code) => {
      if (side.connection !== connection) return
      this.detach(side)
      if (side === this.host && code === PAGE_GONE) this.endWithoutHost()
      if (side === this.guest && code !== ORDERLY && code !== PAGE_GONE) this.expectGuest()
    })
  }

  /** A host who has closed the page doesn't find the call again, and the guest would wait for ever. */
  private endWithoutHost(): void {
    setTimeout(() => {
      if (this.isAbandoned) this.end('host_gone')
      // The page was loaded anew and has asked about the call, but not taken it up yet.
      else if (!this.host.connection && this.status !== 'ended') this.endWithoutHost()
    }, HOST_GONE_MS + 1000).unref()
  }

  detach(side: CallSide): void {
    side.connection = null
    if (side === this.host) this.hostSeenAt = Date.now()
    if (this.status === 'active') this.otherThan(side).tell('call_state', { state: 'peer_left' })
  }

  /** Tells both sides of an active call where they stand. Only a start opens the guest's uplink again. */
  greet(): void {
    const isWhole = this.host.connection !== null && this.guest.connection !== null
    for (const side of [this.host, this.guest])
      side.tell('call_state', { state: isWhole ? 'connected' : 'peer_left' })
    if (isWhole) this.guest.tell('start_response', { taskId: this.task?.id })
  }

  end(reason: string): void {
    if (this.status === 'ended') return
    const isTurnedDown = this.status === 'waiting' && reason === 'host_ended'
    for (const side of [this.host, this.guest]) side.recogniser?.flush()
    this.task?.end()
    this.status = 'ended'
    this.endReason = reason
    this.host.dismiss('ended', reason)
    this.guest.dismiss(isTurnedDown ? 'declined' : 'ended', reason)
  }
}

const registries = new WeakMap<object, Map<string, Call>>()

/** By their codes. They hold sockets, so they go with a reset and are not stored. */
export function callsOf(world: World): Map<string, Call> {
  const key = world.area('calls', () => ({}))
  const calls = registries.get(key) ?? new Map<string, Call>()
  registries.set(key, calls)
  for (const call of calls.values()) {
    if (call.status === 'waiting' && !call.guest.connection && Date.now() > call.expiresAt)
      call.end('expired')
  }
  return calls
}
