/*
 * Keeps snapshots of different scopes apart while loads and writes take their time. Writes form
 * one chain, and each asks before it runs whether its scope still holds; a load asks the same
 * before it queues its result.
 */
import { createLatest } from '@shared/util/latest'
import { noteFailure } from './plugin'

export interface ScopedSnapshotWriter<Scope> {
  /** Clears what was written, then loads for the new scope. */
  setScope(scope: Scope | null): Promise<void>
  refresh(): Promise<void>
}

/** Loads and writes snapshots so that what was loaded for one scope is never written under another. */
export function createScopedSnapshotWriter<Scope, Snapshot>(
  load: (scope: Scope) => Promise<Snapshot>,
  write: (snapshot: Snapshot | null) => unknown,
): ScopedSnapshotWriter<Scope> {
  const scopes = createLatest()
  const loads = createLatest()
  let scope: Scope | null = null
  let writes: Promise<void> = Promise.resolve()

  function queueWrite(snapshot: Snapshot | null): Promise<void> {
    const isSameScope = scopes.hold()
    writes = writes
      .then(async () => {
        // Asked when the write's turn comes, since the scope may have changed while it waited.
        if (isSameScope()) await write(snapshot)
      })
      .catch(noteFailure)
    return writes
  }

  async function refresh(): Promise<void> {
    if (scope === null) return queueWrite(null)
    const isLatestLoad = loads.begin()
    try {
      const snapshot = await load(scope)
      if (isLatestLoad()) await queueWrite(snapshot)
    } catch (error) {
      noteFailure(error)
    }
  }

  async function setScope(next: Scope | null): Promise<void> {
    scope = next
    // Begun before the null is queued, so that the clearing belongs to the new scope and is not
    // dropped with the old one.
    const isSameScope = scopes.begin()
    loads.cancel()
    await queueWrite(null)
    if (isSameScope() && next !== null) await refresh()
  }

  return { setScope, refresh }
}
