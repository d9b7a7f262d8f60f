/*
 * Makes recordings and library totals for the storage tests and the bench. A row starts as one
 * that can be cleared, and the given fields are spread last, so even an explicit `undefined`
 * replaces a default.
 */
import type { RecordingLibraryInfo, RecordingListRow } from '@shared/desktop/recordings'

/** A finished recording, as the shell lists it. */
export const recordingRow = (id: string, fields: Partial<RecordingListRow> = {}): RecordingListRow => ({
  schemaVersion: 1,
  id,
  taskId: 1001,
  workspaceId: null,
  title: `Site meeting ${id.slice(0, 4)}`,
  titleFinal: true,
  titleCheckedAt: 1_798_000_700_000,
  startedAt: 1_798_000_000_000,
  endedAt: 1_798_000_600_000,
  taskEndedAt: 1_798_000_600_000,
  durationMs: 600_000,
  audioFile: `${id}.m4a`,
  mimeType: 'audio/mp4',
  sampleRate: 16_000,
  channels: 1,
  bytes: 19_200_000,
  fileBytes: 2_400_000,
  totalBytes: 2_500_000,
  state: 'ready',
  empty: false,
  transcode: 'done',
  transcodeAttempts: 1,
  ...fields,
})

/**
 * Each file counts with the default `totalBytes` of a row, so three recordings give 7,500,000 in
 * both totals.
 */
export const libraryInfo = (fileCount: number): RecordingLibraryInfo => ({
  fileCount,
  usedBytes: fileCount * 2_500_000,
  completedBytes: fileCount * 2_500_000,
  invalidIndexCount: 0,
  activeCount: 0,
  autoSaveEnabled: false,
  lastError: false,
})
