/** Reads a library from disk, and finishes what a crash has left half done. */
import { access, constants, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import type { RecordingHelper } from '../archive/helper'
import { eachWithWorkers } from '../chains'
import { createDirectory, readJson, whenReleased } from '../disk/files'
import { isIndexRecord, isWav } from '../disk/indexRecord'
import { FILE_ENDINGS, idOfRecordingFile } from '../disk/layout'
import { hasCode, isCausedBy, logFailure } from '../errors'
import { finishDeletion } from './deletion'
import { Library } from './library'
import { recover, recreate } from './recovery'

const RECORD_READERS = 8

/** Nothing of the file can be used, now or later. Any other failure may pass, and its file is left alone. */
const isDamage = (error: unknown): boolean =>
  error instanceof SyntaxError ||
  hasCode(error, 'ENOENT', 'ELOOP', 'EISDIR') ||
  isCausedBy(error, 'Invalid recording file')

const readRecord = (path: string): Promise<unknown> =>
  whenReleased(() => readJson(path)).catch((error: unknown) => {
    if (isDamage(error)) return null
    throw error
  })

async function loadRecord(
  library: Library,
  id: string,
  names: ReadonlySet<string>,
): Promise<RecordingIndexEntry> {
  const record = await readRecord(library.path(id, '.json'))
  // The second may have been written, but not moved into its place.
  const row = isIndexRecord(record, id) ? record : await readRecord(library.path(id, '.json.tmp'))
  if (!isIndexRecord(row, id)) return recreate(library, id, record)
  // A finished recording without sound has no WAV: this record was written before the sound came.
  const isBehind = row.empty && names.has(`${id}.wav`)
  const wasLeftOpen = isBehind || row.state === 'recording' || row.state === 'finalizing'
  if (wasLeftOpen && !row.deleting) await recover(library, row)
  else if (row !== record) await library.keep(row)
  return row
}

function setInvalid(library: Library, id: string, error: unknown): void {
  logFailure('A recording can’t be used')(error)
  library.rows.delete(id)
  library.invalidIds.add(id)
}

async function loadRecording(library: Library, id: string, names: ReadonlySet<string>): Promise<void> {
  try {
    const row = await loadRecord(library, id, names)
    library.rows.set(id, row)
    library.invalidIds.delete(id)
    if (row.deleting) await finishDeletion(library, id).catch(logFailure('A deletion was not finished'))
    else if (row.taskEndedAt && names.has(id + (isWav(row) ? '.m4a' : '.wav'))) library.needsRecovery.add(id)
  } catch (error) {
    if (hasCode(error, 'EMFILE', 'ENFILE')) throw error
    setInvalid(library, id, error)
  }
}

async function load(root: string, key: string, helper: RecordingHelper): Promise<Library> {
  const library = new Library(key, join(root, key), helper)
  await createDirectory(root)
  await createDirectory(library.directory)
  await access(library.directory, constants.R_OK | constants.X_OK)
  const entries = await readdir(library.directory, { withFileTypes: true })
  const names = new Set(entries.map(({ name }) => name))
  const ids = new Set(entries.flatMap((entry) => (entry.isFile() && idOfRecordingFile(entry.name)) || []))
  await eachWithWorkers(RECORD_READERS, [...ids], (id) => loadRecording(library, id, names))
  return library
}

async function closeStale(library: Library, id: string): Promise<void> {
  const row = library.staleIds.delete(id) && library.resting(id)
  if (!row) return
  await recover(library, row).catch((error: unknown) => {
    // The task could never go on with this one, so that it gets another.
    if (isCausedBy(error, 'Invalid WAV format')) setInvalid(library, id, error)
    else logFailure('A recording was not closed')(error)
  })
}

/** Makes up for what a session or a save could not do on the disk. The rows hold without it. */
async function settle(library: Library): Promise<void> {
  for (const id of library.staleIds) await library.coordinate(id, () => closeStale(library, id))
  for (const id of library.unsavedIds) {
    void library.coordinate(id, async () => {
      const row = library.unsavedIds.has(id) && library.current(id)
      if (row) await library.keep(row)
    })
  }
}

export const retryInvalidRecordings = (library: Library, names: ReadonlySet<string>): Promise<void> =>
  library.coordinate('retryIndexes', async () => {
    for (const id of Array.from(library.invalidIds)) {
      await library.coordinate(id, async () => {
        if (!library.invalidIds.has(id)) return // deleted meanwhile
        if (FILE_ENDINGS.some((ending) => names.has(id + ending))) await loadRecording(library, id, names)
        else library.invalidIds.delete(id)
      })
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
    await settle(library)
    return library
  }
}
