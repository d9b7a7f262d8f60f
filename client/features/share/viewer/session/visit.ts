/** One stay at one share: where it lives, and the ticket for its socket. Every wait fails once it is over. */
import type { SpeechSharePublicSession } from '@shared/service/share'
import { SHARE_VIEWER_SOCKET_PATH } from '@shared/service/shareSocket'
import { isHarnessMode } from '@/core/platform'
import { getCurrentWsBaseUrl } from '@/core/region'
import { INVALID_OWNER_ENDPOINT } from '@/realtime/launch'
import { isShareEnded, isSpeechShareJoinRefusedError, isTrustedOwner } from '../../api/shareRules'
import { speechShareApi } from '../../api/speechShareApi'

const RENEW_TICKET_WITHIN_MS = 10_000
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
  isOver = false
  /** Kept when it can't be reached: any other base may not know the share, and say that there is none. */
  private owner: ReturnType<typeof ownerAt> | null = null
  private ticket: { text: string; expiresAt: number } | null = null

  constructor(readonly shareCode: string) {}

  get needsTicket(): boolean {
    return !this.ticket || this.ticket.expiresAt - Date.now() <= RENEW_TICKET_WITHIN_MS
  }

  dropTicket(): void {
    this.ticket = null
  }

  /** Whoever catches what this throws asks `isOver` first. */
  async during<Answer>(work: Promise<Answer>): Promise<Answer> {
    const answer = await work
    if (this.isOver) throw new VisitError('The share was left')
    return answer
  }

  /** Leaves no ticket when the share has ended or takes nobody in; that is no failure. */
  async resolveAndJoin(): Promise<void> {
    this.ticket = null
    try {
      const found = await this.during(speechShareApi.resolvePublicSession(this.shareCode))
      if (!found?.apiBaseUrl) throw new VisitError(NOT_RESOLVED)
      this.owner = ownerAt(found.apiBaseUrl, found.wsBaseUrl)
      if (!isShareEnded(found.status)) await this.join(this.owner.apiBase)
    } catch (error) {
      if (this.isOver) throw error
      if (!isSpeechShareJoinRefusedError(error) && !isTolerant()) throw error
    }
  }

  private async join(apiBase: string): Promise<void> {
    const joined = await this.during(speechShareApi.joinPublicSession(this.shareCode, apiBase))
    if (!joined.joinTicket || !joined.apiBaseUrl) throw new VisitError(NOT_JOINED)
    this.owner = ownerAt(joined.apiBaseUrl, joined.wsBaseUrl)
    this.ticket = { text: joined.joinTicket, expiresAt: Number(joined.joinTicketExpiresAt) || 0 }
  }

  fetchSession(): Promise<SpeechSharePublicSession | null> {
    return this.during(speechShareApi.getPublicSession(this.shareCode, this.owner?.apiBase))
  }

  socketAddress(token: string): string {
    if (!this.ticket && !isTolerant()) throw new VisitError(TICKET_REQUIRED)
    const base = withoutSlash(this.owner?.wsBase ?? getCurrentWsBaseUrl()).replace(/\/api$/i, '')
    const query = { shareCode: this.shareCode, token, ...(this.ticket && { joinTicket: this.ticket.text }) }
    const pairs = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    return `${base}${SHARE_VIEWER_SOCKET_PATH}?${pairs.join('&')}`
  }
}
