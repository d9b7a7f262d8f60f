/** Reads a library from disk, and finishes what a crash has left half done. */
import { access, constants, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import type { RecordingHelper } from '../archive/helper'
import { eachWithWorkers } from '../chains'
import { createDirectory, readJson } from '../disk/files'
import { isIndexRecord, isWav, taskOfDamaged } from '../disk/indexRecord'
import { idOfIndexFile } from '../disk/layout'
import { hasCode, isCausedBy, logFailure, storageUnavailable } from '../errors'
import { removeFiles } from './deletion'
import { Library } from './library'
import { recover } from './recovery'

const INDEX_READERS = 8

const isUnreadableIndex = (error: unknown): boolean =>
  error instanceof SyntaxError ||
  hasCode(error, 'ENOENT', 'EACCES', 'EPERM', 'ELOOP', 'EISDIR') ||
  isCausedBy(error, 'Invalid recording file')

/** False when this one recording is beyond repair. */
async function tryToRecover(library: Library, row: RecordingIndexEntry): Promise<boolean> {
  try {
    await recover(library, row)
    return true
  } catch (error) {
    if (storageUnavailable(error) || isCausedBy(error, 'Recording helper unavailable')) throw error
    logFailure('A recording could not be recovered')(error)
    return false
  }
}

async function loadIndex(library: Library, id: string, names: ReadonlySet<string>): Promise<void> {
  const markInvalid = (taskId: number | null): void => {
    library.rows.delete(id)
    library.invalidIds.set(id, taskId)
  }
  const row = await readJson(library.path(id, '.json')).catch((error: unknown) => {
    if (isUnreadableIndex(error)) return null
    throw error
  })
  if (!isIndexRecord(row, id)) return markInvalid(taskOfDamaged(row, id))
  const wasLeftOpen = !row.deleting && (row.state === 'recording' || row.state === 'finalizing')
  if (wasLeftOpen && !(await tryToRecover(library, row))) return markInvalid(row.taskId)

  library.rows.set(id, row)
  library.invalidIds.delete(id)
  if (row.deleting) await removeFiles(library, row).catch(logFailure('A deletion could not be finished'))
  else if (row.taskEndedAt && names.has(id + (isWav(row) ? '.m4a' : '.wav'))) library.needsRecovery.add(id)
}

async function load(root: string, key: string, helper: RecordingHelper): Promise<Library> {
  const library = new Library(key, join(root, key), helper)
  await createDirectory(root)
  await createDirectory(library.directory)
  await access(library.directory, constants.R_OK | constants.X_OK)
  const entries = await readdir(library.directory, { withFileTypes: true })
  const names = new Set(entries.map(({ name }) => name))
  const ids = entries.flatMap((entry) => (entry.isFile() && idOfIndexFile(entry.name)) || [])
  await eachWithWorkers(INDEX_READERS, ids, (id) => loadIndex(library, id, names))
  return library
}

/** Only these are read again: a second library would not see what the running jobs of the first one save. */
async function reloadStale(library: Library): Promise<void> {
  for (const id of library.staleIds) {
    await library.coordinate(id, async () => {
      if (!library.staleIds.has(id)) return
      if (library.resting(id)) await loadIndex(library, id, await library.names())
      library.staleIds.delete(id)
    })
  }
}

export const retryInvalidIndexes = (library: Library, names: ReadonlySet<string>): Promise<void> =>
  library.coordinate('retryIndexes', async () => {
    for (const id of Array.from(library.invalidIds.keys())) {
      if (names.has(`${id}.json`)) await loadIndex(library, id, names)
      else library.invalidIds.delete(id)
    }
  })

/** Gives the library of a scope key, loaded at its first use. A load that failed is tried again. */
export function createLibraryCache(root: string, helper: RecordingHelper): (key: string) => Promise<Library> {
  const libraries = new Map<string, Promise<Library>>()
  function loadOnce(key: string): Promise<Library> {
    const loading = load(root, key, helper)
    libraries.set(key, loading)
    loading.catch(() => libraries.delete(key))
    return loading
  }
  return async (key) => {
    const library = await (libraries.get(key) ?? loadOnce(key))
    // Somebody may have deleted the folder since.
    await createDirectory(root)
    await createDirectory(library.directory)
    await reloadStale(library)
    return library
  }
}
