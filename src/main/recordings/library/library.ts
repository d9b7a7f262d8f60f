/** One user's recordings in memory. There is one such object for a scope, for the life of the shell. */
import { readdir } from 'node:fs/promises'
import { sep } from 'node:path'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { publishRecordingFile, type RecordingHelper } from '../archive/helper'
import { createNamedChains } from '../chains'
import { writeJson } from '../disk/files'
import type { FileEnding } from '../disk/layout'
import { preferences, type RecordingPreferences, writePreferences } from '../disk/preferences'
import { RecordingError } from '../errors'
import { createReaders } from '../playback/readers'

export interface ArchiveJob {
  done: Promise<void>
  controller: AbortController
}

export class Library {
  readonly rows = new Map<string, RecordingIndexEntry>()
  /** Index files that can't be used, each with its task where that is known. */
  readonly invalidIds = new Map<string, number | null>()
  /** Recordings that an open session writes. */
  readonly activeIds = new Set<string>()
  /** Recordings whose files may differ from their row after a failure; the next use reads them again. */
  readonly staleIds = new Set<string>()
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
    const move = publish
      ? (from: string, to: string) => publishRecordingFile(this.helper, from, to)
      : undefined
    return this.coordinate(`metadata:${row.id}`, async () => {
      await writeJson(row, this.path(row.id, '.json.tmp'), this.path(row.id, '.json'), move)
      this.rows.set(row.id, row)
    })
  }

  /** Reads, changes and writes the preferences as one step, and gives them. What is left alone isn't written. */
  changePreferences(change: (stored: RecordingPreferences) => void): Promise<RecordingPreferences> {
    return this.coordinate('preferences', async () => {
      const stored = await preferences(this.directory)
      const before = JSON.stringify(stored)
      change(stored)
      if (JSON.stringify(stored) !== before) await writePreferences(this.directory, stored)
      return stored
    })
  }

  fail(what: string, error: unknown): void {
    this.hasError = true
    console.warn(`[recordings] ${what}:`, error)
  }
}
