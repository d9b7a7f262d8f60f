/** Trial sessions: three minutes of translation for somebody without an account. */
import { randomBytes, randomUUID } from 'node:crypto'
import type { TrialSentences } from '../../../src/shared/service/onboarding'
import type { World } from '../world'

const TICKET_MS = 60_000

export interface TrialSession {
  id: string
  token: string
  sourceLanguage: string
  targetLanguage: string
  createdAt: number
  closed: boolean
  /**
   * Goes down with the sound that arrives on the socket, not with the clock, and never below zero.
   * The session's own lifetime runs separately, from `createdAt`.
   */
  remainingMs: number
  sentences: TrialSentences
  knowledge: { keywords: string[]; context: string }
  /**
   * At most one at a time, and absent before the first is issued and after it is redeemed.
   */
  ticket?: { value: string; expiresAt: number }
}

const secret = (): string => randomBytes(24).toString('base64url')

/** The sessions that have neither expired nor been claimed. */
export function trialSessions(world: World): Map<string, TrialSession> {
  const sessions = world.area('trialSessions', () => new Map<string, TrialSession>())
  // No timer clears old sessions; they go whenever somebody asks for the map. All access should
  // therefore pass through here, or an expired session could still be found. A Map allows deletion
  // while it is being walked.
  for (const { id, createdAt } of sessions.values()) {
    if (Date.now() - createdAt >= world.settings.trialLifetimeMs) sessions.delete(id)
  }
  return sessions
}

export function createSession(world: World, sourceLanguage: string, targetLanguage: string): TrialSession {
  const session: TrialSession = {
    id: randomUUID(),
    token: secret(),
    sourceLanguage,
    targetLanguage,
    createdAt: Date.now(),
    closed: false,
    remainingMs: world.settings.trialMs,
    sentences: {},
    knowledge: { keywords: [], context: '' },
  }
  trialSessions(world).set(session.id, session)
  return session
}

export function issueTicket(session: TrialSession): string {
  // A new ticket replaces the one before it, which then no longer admits even if it was never
  // used.
  session.ticket = { value: secret(), expiresAt: Date.now() + TICKET_MS }
  return session.ticket.value
}

/** A ticket admits once. */
export function redeemTicket(world: World, value: string | null): TrialSession | undefined {
  // The strict comparison matters: a missing ticket gives undefined, which isn't equal to the null
  // of a query without a ticket. Otherwise such a query would match a session that has none.
  const session = [...trialSessions(world).values()].find(
    ({ ticket }) => ticket?.value === value && ticket.expiresAt > Date.now(),
  )
  delete session?.ticket
  return session
}
