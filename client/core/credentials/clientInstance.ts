/** A random id of this client in this browser profile, created once and the same in every window. */
import { withCrossWindowLock } from './locks'

const INSTANCE_KEY = 'rovuze_client_instance_id'
const LOCK = 'rovuze-client-instance-init'
const VALID_ID = /^[A-Za-z0-9_-]{1,128}$/

let instanceId: string | null = null
let initialising: Promise<string> | null = null

function newInstanceId(): string {
  // Missing outside secure contexts.
  const { randomUUID } = crypto as { randomUUID?: () => string }
  // Called on `crypto` because the method, once taken off its object, has lost its receiver.
  if (randomUUID) return `ci_${randomUUID.call(crypto).replaceAll('-', '')}`
  return `ci_${Date.now().toString(36)}_${Math.random().toString(36).slice(2)}`
}

/**
 * Must run under the lock: two windows that both found nothing would each store an id of their
 * own.
 */
async function readOrCreate(): Promise<string> {
  const stored = localStorage.getItem(INSTANCE_KEY)
  if (stored !== null && VALID_ID.test(stored)) return stored
  const created = newInstanceId()
  localStorage.setItem(INSTANCE_KEY, created)
  return created
}

export function ensureClientInstanceId(): Promise<string> {
  // Callers share one attempt, and its promise stays for later calls.
  initialising ??= withCrossWindowLock(LOCK, readOrCreate).then(
    (id) => (instanceId = id),
    (error: unknown) => {
      // Forgotten on failure, so that the next call tries again.
      initialising = null
      throw error
    },
  )
  return initialising
}

export function getClientInstanceId(): string {
  // Can't wait, so `ensureClientInstanceId` must have resolved in this window first.
  if (instanceId === null) throw new Error('client_instance_not_initialized')
  return instanceId
}
