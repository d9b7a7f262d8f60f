/** One user's recordings in memory. There is one such object for a scope, for the life of the shell. */
import { readdir, rename } from 'node:fs/promises'
import { sep } from 'node:path'
import type { RecordingIndexEntry, RecordingListRow } from '@shared/desktop/recordings'
import { publishRecordingFile, type RecordingHelper } from '../archive/helper'
import { createNamedChains } from '../chains'
import { moveFile, writeJson } from '../disk/files'
import type { FileEnding } from '../disk/layout'
import { readPreferences, type RecordingPreferences, writePreferences } from '../disk/preferences'
import { logFailure, RecordingError } from '../errors'
import { createReaders } from '../playback/readers'

export interface ArchiveJob {
  done: Promise<void>
  controller: AbortController
}

export class Library {
  readonly rows = new Map<string, RecordingIndexEntry>()
  /** Recordings of which neither the record nor the sound can be used. */
  readonly invalidIds = new Set<string>()
  /** Recordings that an open session writes. */
  readonly activeIds = new Set<string>()
  /** Recordings whose sound could not be closed; the next use takes their length from the file. */
  readonly staleIds = new Set<string>()
  /** Recordings whose record on disk is behind; the next use writes it again. */
  readonly unsavedIds = new Set<string>()
  /** Why a recording that somebody has deleted is still there. */
  readonly deleteFailures = new Map<string, RecordingListRow['deleteFailure']>()
  /** Recordings whose archiving a crash has cut short. */
  readonly needsRecovery = new Set<string>()
  /** Archived recordings whose WAV could not be deleted. */
  readonly retryCleanup = new Set<string>()
  readonly archives = new Map<string, ArchiveJob>()
  readonly restorations = new Map<string, ArchiveJob>()
  readonly readers = createReaders()
  /** A recording's id names the chain of all that opens or changes it. */
  readonly coordinate = createNamedChains()
  hasError = false

  constructor(
    readonly key: string,
    readonly directory: string,
    readonly helper: RecordingHelper,
  ) {}

  path(id: string, ending: FileEnding): string {
    return this.directory + sep + id + ending
  }

  audioPath({ audioFile }: RecordingIndexEntry): string {
    return this.directory + sep + audioFile
  }

  async names(): Promise<Set<string>> {
    return new Set(await readdir(this.directory))
  }

  active(id: string): boolean {
    return this.activeIds.has(id)
  }

  /** All that is known of a recording whose files are gone. */
  forget(id: string): void {
    this.rows.delete(id)
    for (const ids of [this.invalidIds, this.staleIds, this.unsavedIds]) ids.delete(id)
    this.deleteFailures.delete(id)
  }

  /** The row as it is now, unless the recording is being deleted. */
  current(id: string): RecordingIndexEntry | undefined {
    const row = this.rows.get(id)
    return row?.deleting ? undefined : row
  }

  /** The same, unless a session writes it. */
  resting(id: string): RecordingIndexEntry | undefined {
    return this.active(id) ? undefined : this.current(id)
  }

  expectResting(id: string): RecordingIndexEntry {
    const row = this.resting(id)
    if (!row) throw new RecordingError('Recording unavailable')
    return row
  }

  /** Writes the record and makes it the row. What is published survives a loss of power. */
  save(row: RecordingIndexEntry, { publish = false } = {}): Promise<void> {
    // Where one try was in vain, the next ones don't hold up whoever opens, plays or ends the recording.
    const plainMove = this.unsavedIds.has(row.id) ? rename : moveFile
    const move = publish
      ? (from: string, to: string) => publishRecordingFile(this.helper, from, to)
      : plainMove
    return this.coordinate(`metadata:${row.id}`, async () => {
      await writeJson(row, this.path(row.id, '.json.tmp'), this.path(row.id, '.json'), move)
      this.rows.set(row.id, row)
      this.unsavedIds.delete(row.id)
    })
  }

  /** Never fails: the row holds at once, and a record that can't be written waits for a better moment. */
  async keep(row: RecordingIndexEntry): Promise<void> {
    this.rows.set(row.id, row)
    await this.save(row).catch((error: unknown) => {
      this.unsavedIds.add(row.id)
      logFailure('A record waits to be written')(error)
    })
  }

  /**
   * Reads, changes and writes the preferences as one step, and gives them. What is left alone isn't written.
   * Without `whenUnsaved`, a change that can't be written is a failure.
   */
  changePreferences(
    change: (stored: RecordingPreferences) => void = () => undefined,
    whenUnsaved?: (error: unknown) => void,
  ): Promise<RecordingPreferences> {
    return this.coordinate('preferences', async () => {
      const stored = await readPreferences(this.directory)
      const before = JSON.stringify(stored)
      change(stored)
      if (JSON.stringify(stored) !== before) {
        const writing = writePreferences(this.directory, stored)
        await (whenUnsaved ? writing.catch(whenUnsaved) : writing)
      }
      return stored
    })
  }

  fail(what: string, error: unknown): void {
    this.hasError = true
    console.warn(`[recordings] ${what}:`, error)
  }
}
