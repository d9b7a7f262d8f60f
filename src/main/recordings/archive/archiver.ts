/** Decides which recordings are archived or repaired, and when. */
import { isWav } from '../disk/indexRecord'
import type { ArchiveJob, Library } from '../library/library'
import { archive, repairArchiveReference } from './commit'
import type { ArchiveQueue } from './queue'

const AUTOMATIC_ATTEMPTS = 4

const countFailure = (library: Library, id: string, signal: AbortSignal): Promise<void> =>
  library.coordinate(id, async () => {
    const row = library.current(id)
    if (signal.aborted || !row || !isWav(row)) return
    // Counted in memory even where it can't be saved, or a full disk would be tried without end.
    row.transcodeAttempts = (row.transcodeAttempts || 0) + 1
    row.transcode = 'failed'
    await library.save(row).catch((error: unknown) => library.fail('A failed archive was not noted', error))
  })

async function archiveOnce(library: Library, id: string, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted()
  const row = library.resting(id)
  if (!row || !isWav(row)) return
  try {
    await archive(library, row, signal)
  } catch (error) {
    await countFailure(library, id, signal)
    throw error
  }
}

export type Archiver = ReturnType<typeof createArchiver>

/** Both functions give the recording's job, if it has one; nobody has to wait for it. `urgent`: somebody does. */
export function createArchiver(archiveQueue: ArchiveQueue) {
  function joinOrQueue(
    library: Library,
    jobs: Map<string, ArchiveJob>,
    { id, urgent }: { id: string; urgent: boolean },
    work: (signal: AbortSignal) => Promise<void>,
  ): Promise<void> {
    const key = `${library.key}:${id}`
    const known = jobs.get(id)
    if (known) {
      if (urgent) archiveQueue.promote(key)
      return known.done
    }
    const controller = new AbortController()
    const { signal } = controller
    const done = archiveQueue
      .run(key, urgent ? 'export' : 'background', signal, () => work(signal))
      .finally(() => jobs.delete(id))
    done.catch((error: unknown) => {
      if (!signal.aborted) library.fail('A recording could not be archived', error)
    })
    jobs.set(id, { done, controller })
    return done
  }

  return {
    scheduleArchive(library: Library, id: string, urgent = false): Promise<void> | undefined {
      const row = library.resting(id)
      if (!row?.taskEndedAt || row.empty || !isWav(row) || library.needsRecovery.has(id)) return undefined
      // Its record still says that it is to be deleted, and the next start does that.
      if (library.deleteFailures.has(id)) return undefined
      if (!urgent && row.transcodeAttempts >= AUTOMATIC_ATTEMPTS) return library.archives.get(id)?.done
      return joinOrQueue(library, library.archives, { id, urgent }, (signal) =>
        archiveOnce(library, id, signal),
      )
    },

    reconcileArchive(library: Library, id: string, urgent = false): Promise<void> | undefined {
      const row = library.needsRecovery.has(id) && library.current(id)
      if (!row) return undefined
      return joinOrQueue(library, library.restorations, { id, urgent }, async (signal) => {
        await repairArchiveReference(library, row, signal)
        library.needsRecovery.delete(id)
      })
    },
  }
}
