/**
 * Deletes the sound of tasks that were deleted on the service. Each task has a key in local storage until
 * a new listing shows that its recordings are gone, so the work survives failures and restarts.
 */
import * as v from 'valibot'
import type { RecordingListRow } from '@shared/desktop/recordings'
import { listRecordings } from '../bridge/bridge'
import { leftRecordingsBehind } from '../bridge/deletion'
import { warnOnly } from '../bridge/log'
import { isInWorkspace } from '../bridge/scope'
import type { FindBridge, RecordingStorageBridge } from '../bridge/types'
import { ownerKey, type RecordingCleanupOwner } from './owner'

const RETRY_MS = 15_000
const MAX_IDS_PER_DELETE = 10_000

const storedIds = v.array(v.string())
/**
 * The closing colon keeps owners apart: without it, the keys of workspace 50 would also begin with
 * the prefix of workspace 5.
 */
const prefixOf = (owner: RecordingCleanupOwner): string => `linkedRecordingCleanup.v1:${ownerKey(owner)}:`

export interface LinkedCleanupOptions {
  /** A function, because the browser may refuse the storage itself. */
  storage(): Storage
  owner(): RecordingCleanupOwner | null
  findBridge: FindBridge
  beforeDelete(ids: string[]): Promise<void>
  afterPass(): void
}

/** The recording ids that were found for each task. What the storage refuses stays in memory. */
function createCleanupKeys(storage: () => Storage) {
  // Looked at before the storage, because an entry here is newer than what the storage holds under
  // the same key.
  const unsaved = new Map<string, string[]>()

  // `storage()` is called inside the try, since reaching for the storage can throw just as using
  // it can.
  function attempt<T>(access: (held: Storage) => T): T | undefined {
    try {
      return access(storage())
    } catch (error) {
      warnOnly('using the cleanup keys')(error)
      return undefined
    }
  }

  const storedKeys = (held: Storage) =>
    Array.from({ length: held.length }, (_, index) => held.key(index) ?? '')

  return {
    // Damaged or misshapen text counts as no ids. The task is not lost by that, since the key
    // names it and a listing finds its recordings again.
    read: (key: string): string[] =>
      unsaved.get(key) ?? attempt((held) => v.parse(storedIds, JSON.parse(held.getItem(key) ?? '[]'))) ?? [],
    // Memory first, and dropped only after `setItem` has succeeded, so a full storage leaves the
    // ids readable.
    write(key: string, ids: string[]): void {
      unsaved.set(key, ids)
      attempt((held) => {
        held.setItem(key, JSON.stringify(ids))
        unsaved.delete(key)
      })
    },
    remove(key: string): void {
      unsaved.delete(key)
      attempt((held) => held.removeItem(key))
    },
    // A key can be in both places when an update of a stored one was refused; the set keeps it
    // from being handled twice.
    under: (prefix: string): string[] =>
      [...new Set([...unsaved.keys(), ...(attempt(storedKeys) ?? [])])].filter((key) =>
        key.startsWith(prefix),
      ),
  }
}

/**
 * One timer and at most one pass at a time. `enqueue` only notes the tasks and schedules; `run`
 * picks the owner of that moment, and `pass` works through the keys of that owner alone.
 */
export function createLinkedRecordingCleanup(options: LinkedCleanupOptions) {
  const keys = createCleanupKeys(options.storage)
  let timer: ReturnType<typeof setTimeout> | undefined
  let isRunning = false
  let wantsRerun = false
  let isDisposed = false

  /** Resolves with whether nothing is left to try again. */
  async function pass(owner: RecordingCleanupOwner, bridge: RecordingStorageBridge): Promise<boolean> {
    const prefix = prefixOf(owner)
    const scope = { userId: owner.userId, region: owner.region }
    const waiting = keys.under(prefix)
    if (waiting.length === 0) return true

    // Compares the whole prefix, so a change of workspace, region or service address ends the pass
    // as well as a change of user.
    function isStale(): boolean {
      const now = options.owner()
      return isDisposed || !now || prefixOf(now) !== prefix
    }
    const idsOf = (key: string, rows: RecordingListRow[]): string[] =>
      rows
        .filter((row) => prefix + row.taskId === key && isInWorkspace(row, owner.workspaceId))
        .map((row) => row.id)

    // `beforeDelete` gets all the ids and is awaited before the first is deleted. They then go in
    // batches: 25,000 ids make calls of 10,000, 10,000 and 5,000.
    async function deleteAll(ids: string[]): Promise<boolean> {
      if (ids.length > 0) await options.beforeDelete(ids)
      let isComplete = true
      for (let start = 0; start < ids.length && !isStale(); start += MAX_IDS_PER_DELETE) {
        const result = await bridge.delete(scope, ids.slice(start, start + MAX_IDS_PER_DELETE))
        if (leftRecordingsBehind(result)) isComplete = false
      }
      return isComplete
    }

    const rows = await bridge.list(scope)
    const deleted: string[] = []
    for (const key of waiting) {
      // True although work is left: it stops the retries for an owner who is no longer current,
      // while the keys stay for a later pass.
      if (isStale()) return true
      const ids = [...new Set([...keys.read(key), ...idsOf(key, rows)])]
      // Written before deleting, so that ids found once are tried again after a restart or a
      // failure. A failed task keeps its key and the loop goes on to the next.
      keys.write(key, ids)
      if (await deleteAll(ids).catch(warnOnly('deleting linked recordings'))) deleted.push(key)
    }
    if (isStale()) return true

    // An index that can't be read may be one of these tasks'.
    const after = await listRecordings(bridge, scope)
    if (isStale()) return true
    // A reported success is not enough: the key goes only if the new listing shows none of its
    // recordings and every index could be read.
    const gone = deleted.filter((key) => after.invalidIndexCount === 0 && idsOf(key, after.rows).length === 0)
    gone.forEach(keys.remove)
    options.afterPass()
    return gone.length === waiting.length
  }

  async function run(): Promise<void> {
    // A call during a pass leaves only this flag, and the running call then starts another pass
    // without the 15 seconds of delay. A call that starts a pass clears it.
    wantsRerun = isRunning
    const owner = options.owner()
    const bridge = options.findBridge()
    if (isRunning || !owner || !bridge) return
    isRunning = true
    const isDone = await pass(owner, bridge).catch(warnOnly('the linked cleanup'))
    isRunning = false
    if (wantsRerun) schedule()
    else if (!isDone) schedule(RETRY_MS)
  }

  function schedule(delayMs = 0): void {
    clearTimeout(timer)
    // A new schedule replaces the waiting one, so freshly deleted tasks do not wait for a retry to
    // come round.
    if (!isDisposed) timer = setTimeout(() => void run(), delayMs)
  }

  function enqueue(owner: RecordingCleanupOwner, taskIds: readonly number[]): void {
    for (const taskId of taskIds) {
      const key = prefixOf(owner) + taskId
      // Writing back what was read creates an empty entry for a new task and keeps the ids already
      // found for a known one.
      keys.write(key, keys.read(key))
    }
    schedule()
  }

  // A pass under way is not cut off in the middle of a call; it ends at its next `isStale` check,
  // and `schedule` sets no more timers.
  function dispose(): void {
    isDisposed = true
    clearTimeout(timer)
  }

  return { enqueue, schedule, dispose }
}
