/** Locks that all windows of the client share. */
import { isApp } from '../platform/plugins'

/**
 * Runs the work while no other window holds the lock of that name. A phone shell has one window only and
 * may lack such locks; any other place without them can't keep windows apart, so the work is refused.
 */
export async function withCrossWindowLock<T>(name: string, work: () => Promise<T>): Promise<T> {
  const { locks } = navigator as { locks?: LockManager }
  if (locks) return locks.request(name, { mode: 'exclusive' }, work)
  if (isApp()) return work()
  throw new Error('auth_coordination_unavailable')
}
