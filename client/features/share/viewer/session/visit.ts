/** One stay at one share: where it lives, and the ticket for its socket. Every wait fails once nobody wants it. */
import type { SpeechSharePublicSession } from '@shared/service/share'
import { SHARE_VIEWER_SOCKET_PATH } from '@shared/service/shareSocket'
import { isHarnessMode } from '@/core/platform'
import { getCurrentWsBaseUrl } from '@/core/region'
import { INVALID_OWNER_ENDPOINT } from '@/realtime/launch'
import { isShareEnded, isSpeechShareJoinRefusedError, isTrustedOwner } from '../../api/shareRules'
import { speechShareApi } from '../../api/speechShareApi'
import { awaitAnswer } from './awaitAnswer'

const RENEW_TICKET_WITHIN_MS = 10_000
const LOOK_AT_MOST_EVERY_MS = 15_000
const NOT_RESOLVED = 'Failed to resolve speech-share owner'
const NOT_JOINED = 'Failed to join speech-share owner'
const TICKET_REQUIRED = 'Speech-share join ticket required'

/** Its words are for the viewer, unlike those of a transport. */
export class VisitError extends Error {}

/** A developer's service may have neither owners nor tickets. */
const isTolerant = (): boolean => isHarnessMode() || ['localhost', '127.0.0.1'].includes(location.hostname)

const withoutSlash = (base: string): string => base.replace(/\/+$/, '')

function ownerAt(apiBaseUrl: string, wsBaseUrl = apiBaseUrl.replace(/^http/i, 'ws')) {
  if (!isTrustedOwner(apiBaseUrl, wsBaseUrl)) throw new VisitError(INVALID_OWNER_ENDPOINT)
  return { apiBase: withoutSlash(apiBaseUrl), wsBase: withoutSlash(wsBaseUrl) }
}

export class Visit {
  private readonly stay = new AbortController()
  /** Kept when it can't be reached: any other base may not know the share, and say that there is none. */
  private owner: ReturnType<typeof ownerAt> | null = null
  private ticket: { text: string; expiresAt: number } | null = null
  private lookedAt = 0
  /** When the newest step of a try to open the line was asked for. */
  steppedAt = 0

  constructor(readonly shareCode: string) {}

  get isOver(): boolean {
    return this.stay.signal.aborted
  }

  end(): void {
    this.stay.abort()
  }

  ask<Answer>(wanted: AbortSignal, question: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
    // Only tries have a signal of their own.
    if (wanted !== this.stay.signal) this.steppedAt = Date.now()
    return awaitAnswer(wanted, question)
  }

  get needsTicket(): boolean {
    return !this.ticket || this.ticket.expiresAt - Date.now() <= RENEW_TICKET_WITHIN_MS
  }

  dropTicket(): void {
    this.ticket = null
  }

  /** What is known of the share holds for a while from now. */
  trustLook(): void {
    this.lookedAt = Date.now()
  }

  distrustLook(): void {
    this.lookedAt = 0
  }

  /** Asks for owner, ticket and status. Undefined when they were asked for a moment ago. */
  async look(
    onUnreachable: (error: unknown) => void,
    wanted = this.stay.signal,
  ): Promise<SpeechSharePublicSession | null | undefined> {
    if (!this.needsTicket && Date.now() - this.lookedAt < LOOK_AT_MOST_EVERY_MS) return undefined
    const wasFound = this.owner !== null
    try {
      await this.resolveAndJoin(wanted)
    } catch (error) {
      // A share that takes nobody in may still say that it has ended.
      if (wanted.aborted || !wasFound) throw error
      onUnreachable(error)
    }
    const session = await this.fetchSession(wanted)
    this.trustLook()
    return session
  }

  /** Leaves no ticket when the share has ended or takes nobody in; that is no failure. */
  async resolveAndJoin(wanted = this.stay.signal): Promise<void> {
    this.ticket = null
    try {
      const found = await this.ask(wanted, (signal) =>
        speechShareApi.resolvePublicSession(this.shareCode, signal),
      )
      if (!found?.apiBaseUrl) throw new VisitError(NOT_RESOLVED)
      this.owner = ownerAt(found.apiBaseUrl, found.wsBaseUrl)
      if (!isShareEnded(found.status)) await this.join(this.owner.apiBase, wanted)
    } catch (error) {
      if (wanted.aborted) throw error
      if (!isSpeechShareJoinRefusedError(error) && !isTolerant()) throw error
    }
  }

  private async join(apiBase: string, wanted: AbortSignal): Promise<void> {
    const joined = await this.ask(wanted, (signal) =>
      speechShareApi.joinPublicSession(this.shareCode, apiBase, signal),
    )
    if (!joined.joinTicket || !joined.apiBaseUrl) throw new VisitError(NOT_JOINED)
    this.owner = ownerAt(joined.apiBaseUrl, joined.wsBaseUrl)
    this.ticket = { text: joined.joinTicket, expiresAt: Number(joined.joinTicketExpiresAt) || 0 }
  }

  fetchSession(wanted = this.stay.signal): Promise<SpeechSharePublicSession | null> {
    return this.ask(wanted, (signal) =>
      speechShareApi.getPublicSession(this.shareCode, this.owner?.apiBase, signal),
    )
  }

  socketAddress(token: string): string {
    if (!this.ticket && !isTolerant()) throw new VisitError(TICKET_REQUIRED)
    const base = withoutSlash(this.owner?.wsBase ?? getCurrentWsBaseUrl()).replace(/\/api$/i, '')
    const query = { shareCode: this.shareCode, token, ...(this.ticket && { joinTicket: this.ticket.text }) }
    const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    return `${base}${SHARE_VIEWER_SOCKET_PATH}?${pairs.join('&')}`
  }
}
