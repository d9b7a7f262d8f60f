/** When a viewer asks the service again, and when it tries the line again. */
import type { SpeechSharePublicSession, SpeechShareStatus } from '@shared/service/share'

const FAST_POLL_MS = 1000
const SLOW_FINALIZING_POLL_MS = 15_000
/** An answer brings a lost line back, and nobody is to wait much longer for that. */
const OFFLINE_POLL_MS = 10_000
const CONNECTED_POLL_MS = 60_000
const RECORD_GRANT_RETRIES = 5

const FIRST_RECONNECT_MS = 1000
const LONGEST_RECONNECT_MS = 30_000
const RECONNECT_JITTER_MS = 500

type ClosedShare = Pick<
  SpeechSharePublicSession,
  'status' | 'closeReason' | 'canViewRecords' | 'recordGrantId'
>

export const hasRecord = (session: ClosedShare | null): boolean =>
  session?.status === 'closed' && session.canViewRecords && Boolean(session.recordGrantId)

/** The grant for the record may come a moment after the end. */
export function resolveClosedShareAvailability(session: ClosedShare, retries: number) {
  if (session.status !== 'closed') return 'not_closed'
  if (hasRecord(session)) return 'available'
  return session.closeReason === 'host_ended' && retries < RECORD_GRANT_RETRIES ? 'retry' : 'unavailable'
}

export interface PollSituation {
  status: SpeechShareStatus | undefined
  isEntered: boolean
  isConnected: boolean
  awaitsGrant: boolean
  isFinalizingFast: boolean
}

/** A whole room loses its line at once, and must not come back at once. */
const jitter = (random: number): number => Math.floor(random * RECONNECT_JITTER_MS)

/** Null when there is nothing to find out. */
export function pollInterval(now: PollSituation, random = Math.random()): number | null {
  if (now.awaitsGrant) return FAST_POLL_MS
  if (now.status === 'closed') return null
  if (now.status === 'finalizing') {
    if (now.isConnected) return null
    return now.isFinalizingFast ? FAST_POLL_MS : SLOW_FINALIZING_POLL_MS
  }
  if (!now.isEntered) return null
  return now.isConnected ? CONNECTED_POLL_MS : OFFLINE_POLL_MS + jitter(random)
}

export const reconnectDelay = (attempt: number, random = Math.random()): number =>
  Math.min(FIRST_RECONNECT_MS * 2 ** (attempt - 1), LONGEST_RECONNECT_MS) + jitter(random)
