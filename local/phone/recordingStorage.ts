/*
 * Plays the phone's recorder, library and player in memory. `execute` dispatches library actions
 * to the rows of one region and user, where `begin` opens a row under a handle that `finish` and
 * `takeStartNotice` use later. Playback is a single state object that `report` replaces and
 * announces, while busy kinds block a new `play`. Replies run after the shared log, hold and
 * refusal step, so a refused call changes nothing here.
 */
import type {
  RecordingDeleteResult,
  RecordingListRow,
  RecordingScope,
} from '../../src/shared/desktop/recordings'
import type {
  BusyKind,
  RecordingPlaybackState,
  RecordingPlugin,
  RecordingPluginEvents,
} from '../../src/shared/phoneRecordings'
import { FakePlugin, nativeError } from './fakePlugin'

/**
 * Takes the options from the plugin's own interface, so a changed signature there shows up here as
 * a type error.
 */
type Options<Method extends keyof RecordingPlugin> = Parameters<RecordingPlugin[Method]>[0]

/** The finished recording of an ended task. */
export const recordingRow = (taskId: number, fields: Partial<RecordingListRow> = {}): RecordingListRow => ({
  schemaVersion: 1,
  id: `recording-${taskId}`,
  taskId,
  workspaceId: null,
  title: `Meeting ${taskId}`,
  titleFinal: false,
  titleCheckedAt: 0,
  startedAt: 1_765_000_000_000,
  durationMs: 60_000,
  audioFile: 'audio.m4a',
  mimeType: 'audio/mp4',
  sampleRate: 16_000,
  channels: 1,
  bytes: 1_920_000,
  state: 'ready',
  empty: false,
  transcode: 'done',
  transcodeAttempts: 1,
  taskEndedAt: 1_765_000_060_000,
  ...fields,
})

/** The phone's own recorder, library and player. Nothing sounds: a test moves the player with `report`. */
export class FakeRecordingStorage extends FakePlugin<RecordingPluginEvents> implements RecordingPlugin {
  autoSaveEnabled = true
  captureError = ''
  /** Off, the player stays in `preparing`. */
  startsPlaying = true
  playback: RecordingPlaybackState = {
    token: null,
    revision: 0,
    phase: 'closed',
    id: null,
    playing: false,
    position: 0,
    duration: 0,
    rate: 1,
  }
  private readonly libraries = new Map<string, RecordingListRow[]>()
  /**
   * Keyed by the handle that begin returned. The values are the same objects as in the library, so
   * a change through a handle shows in the lists.
   */
  private readonly openRows = new Map<string, RecordingListRow>()
  private readonly busyKinds = new Set<BusyKind>()

  /** The library itself, newest first. */
  rowsOf({ region, userId }: RecordingScope): RecordingListRow[] {
    const rows = this.libraries.get(`${region}:${userId}`) ?? []
    // Stored even when new, because callers change the returned array in place; an unstored one
    // would lose rows that a test or begin adds.
    this.libraries.set(`${region}:${userId}`, rows)
    return rows
  }

  report(change: Partial<RecordingPlaybackState>): void {
    const next = { ...this.playback, ...change }
    // `playing` and `revision` come after the change, so a caller cannot set them: `playing`
    // follows the phase and the revision rises by one with each report.
    this.playback = { ...next, playing: next.phase === 'playing', revision: this.playback.revision + 1 }
    this.emit('playback', this.playback)
  }

  /**
   * Logged under the action's name, so a test uses refuse('list') or callsOf('delete'), not
   * `execute`. The clone keeps the page from changing the library through a result.
   */
  execute = (options: Options<'execute'>) =>
    this.answer(options.action, options, () => ({ value: structuredClone(this.act(options)) }))
  finish = (options: Options<'finish'>) =>
    this.answer('finish', options, () => {
      // An unknown handle, or one that was already finished, is accepted and changes nothing.
      const row = this.openRows.get(options.handle)
      if (row) row.state = 'ready'
      this.openRows.delete(options.handle)
    })
  takeStartNotice = (options: Options<'takeStartNotice'>) =>
    this.answer('takeStartNotice', options, () => {
      const row = this.openRows.get(options.handle)
      // True once for each row, not for each handle: a task that is begun again after its notice
      // gets false.
      const value = row !== undefined && !row.startNoticeShown
      if (row) row.startNoticeShown = true
      return { value }
    })
  getCaptureError = (options: Options<'getCaptureError'>) =>
    this.answer('getCaptureError', options, () => ({ value: this.captureError }))
  exportFile = (options: Options<'exportFile'>) => this.answer('exportFile', options, () => ({ value: true }))
  shareFile = (options: Options<'shareFile'>) => this.answer('shareFile', options, () => undefined)

  play = (options: Options<'play'>) =>
    this.answer('play', options, () => {
      // Checked before any report, so a busy refusal leaves the former playback, token and
      // revision as they were.
      if (this.busyKinds.size > 0) throw nativeError('recording:busy')
      const { token, id, position, rate, paused } = options
      this.report({ token, id, position, rate, phase: paused ? 'paused' : 'preparing' })
      // A normal start therefore sends two events, `preparing` and then `playing`, and raises the
      // revision by two; a paused start sends one.
      if (!paused && this.startsPlaying) this.report({ phase: 'playing' })
    })
  controlPlayback = (options: Options<'controlPlayback'>) =>
    this.answer('controlPlayback', options, () => {
      const { action, value } = options
      // The action picks its change from the table. `value` is the position for a seek and the
      // speed for a rate, and a pause ignores it.
      this.report(
        ({ pause: { phase: 'paused' }, seek: { position: value }, rate: { rate: value } } as const)[action],
      )
    })
  /**
   * Token, position and duration stay in the closed state; the phase and the id are what change.
   */
  revokePlayback = (options: Options<'revokePlayback'>) =>
    this.answer('revokePlayback', options, () => this.report({ phase: 'closed', id: null }))
  setPlaybackBusy = (options: Options<'setPlaybackBusy'>) =>
    this.answer('setPlaybackBusy', options, () => {
      const { kind, busy, operation } = options
      // Replaces the state without report, so no event is sent and the revision stays; the page
      // sees the operation through getPlaybackState or with the next report.
      this.playback = {
        ...this.playback,
        busyOperations: { ...this.playback.busyOperations, [kind]: operation },
      }
      // A set, so marking one kind busy twice needs one release, while two different kinds must
      // both be released before play works.
      if (busy) this.busyKinds.add(kind)
      else this.busyKinds.delete(kind)
    })
  getPlaybackState = () => this.answer('getPlaybackState', undefined, () => this.playback)

  private act(call: Options<'execute'>): unknown {
    const rows = this.rowsOf(call.scope)
    const change = (isMeant: (row: RecordingListRow) => boolean, fields: Partial<RecordingListRow>): void =>
      rows.filter(isMeant).forEach((row) => Object.assign(row, fields))
    switch (call.action) {
      case 'list':
        return rows
      case 'listWithStatus':
        return { rows, invalidIndexCount: 0 }
      case 'info':
        return this.describe(rows)
      case 'setAutoSave':
        return (this.autoSaveEnabled = call.enabled)
      case 'begin':
        return this.begin(rows, call)
      case 'clear':
        // The copy matters: remove shortens `rows` and afterwards counts the skipped ones from
        // `asked`. With three rows, one still recording, it deletes two and skips 3 - 2 = 1; with
        // the same array passed twice it would get 1 - 2 = -1.
        return remove(rows, [...rows])
      case 'delete':
        // Ids that the library does not hold are dropped here, so they count neither as deleted
        // nor as skipped.
        return remove(
          rows,
          rows.filter(({ id }) => call.ids.includes(id)),
        )
      case 'deleteReviewed':
        return remove(
          rows,
          rows.filter(({ id }) => id === call.id),
          call.pcmBytes,
        )
      case 'peaks':
        return [0, 128, 255, 64]
      case 'taskEnded':
        return change(({ taskId }) => taskId === call.taskId, { taskEndedAt: Date.now() })
      case 'updateTitle':
        return change(({ id }) => id === call.id, { title: call.title, titleFinal: call.final })
    }
  }

  private begin(rows: RecordingListRow[], { taskId, metadata }: Options<'execute'> & { action: 'begin' }) {
    const { title = '', workspaceId = null, resuming, operationId = crypto.randomUUID() } = metadata
    const known = rows.find((row) => row.taskId === taskId)
    // A known task goes on even with saving switched off. An unknown one gets null if it claims to
    // resume or if saving is off, and no row is made.
    if (!known && (resuming || !this.autoSaveEnabled)) return null
    // The undefined end time overrides the helper's default, which describes a task that has
    // ended.
    const row = known ?? recordingRow(taskId, { title, workspaceId, taskEndedAt: undefined })
    // Put in front to keep the newest first; a known row keeps its place.
    if (!known) rows.unshift(row)
    row.state = 'recording'
    this.openRows.set(operationId, row)
    return operationId
  }

  private describe(rows: RecordingListRow[]) {
    // Three default rows with one still recording give 5,760,000 used and 3,840,000 completed
    // bytes, and an activeCount of 1.
    const completed = rows.filter(({ state }) => state !== 'recording')
    return {
      usedBytes: bytesOf(rows),
      completedBytes: bytesOf(completed),
      fileCount: rows.length,
      activeCount: rows.length - completed.length,
      autoSaveEnabled: this.autoSaveEnabled,
      invalidIndexCount: 0,
      lastError: false,
    }
  }
}

const bytesOf = (rows: RecordingListRow[]): number => rows.reduce((sum, { bytes }) => sum + bytes, 0)

function remove(
  rows: RecordingListRow[],
  asked: RecordingListRow[],
  reviewedBytes?: number,
): RecordingDeleteResult {
  // A row being recorded is never removed. A given size must equal the row's: 1,000,000 against
  // 1,920,000 skips it. Without one, the row is compared with itself and passes.
  const gone = asked.filter(({ state, bytes }) => state !== 'recording' && bytes === (reviewedBytes ?? bytes))
  for (const row of gone) rows.splice(rows.indexOf(row), 1)
  return {
    deletedCount: gone.length,
    skippedCount: asked.length - gone.length,
    failedCount: 0,
    freedBytes: bytesOf(gone),
  }
}
