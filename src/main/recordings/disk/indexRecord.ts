/*
 * Makes and checks index records, and keeps fields that depend on each other in step. The audio
 * file's name and MIME type come as a pair derived from the id, so archiving swaps both at once. A
 * new record starts as an empty WAV, its length is later changed in place, and a value of unknown
 * origin is checked against the same derived pair.
 */
import { randomUUID } from 'node:crypto'
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import { fieldsOf } from '@shared/util/record'
import { isCount } from './layout'
import { BYTES_PER_MS, SAMPLE_RATE } from './wav'

const TITLE_LIMIT = 500

type AudioFields = Pick<RecordingIndexEntry, 'audioFile' | 'mimeType'>

export const asWav = (id: string): AudioFields => ({ audioFile: `${id}.wav`, mimeType: 'audio/wav' })
export const asM4a = (id: string): AudioFields => ({ audioFile: `${id}.m4a`, mimeType: 'audio/mp4' })
export const isWav = ({ mimeType }: Pick<AudioFields, 'mimeType'>): boolean => mimeType === 'audio/wav'

export const titleOf = (title: unknown): string => String(title ?? '').slice(0, TITLE_LIMIT)

/**
 * `bytes` counts sound without the WAV header, and keeps that meaning after archiving: it is not
 * the size of the M4A. Validation relies on this when it takes `bytes / 2` as the sample count.
 */
export function setLength(row: RecordingIndexEntry, bytes: number): void {
  row.bytes = bytes
  row.durationMs = bytes / BYTES_PER_MS
  row.empty = bytes === 0
}

export function createIndexRecord(
  taskId: number,
  metadata: unknown,
  id: string = randomUUID(),
): RecordingIndexEntry {
  const { title, workspaceId } = fieldsOf(metadata)
  return {
    schemaVersion: 1,
    id,
    taskId,
    workspaceId: typeof workspaceId === 'string' || typeof workspaceId === 'number' ? workspaceId : null,
    title: titleOf(title),
    titleFinal: false,
    titleCheckedAt: 0,
    startedAt: Date.now(),
    durationMs: 0,
    ...asWav(id),
    sampleRate: SAMPLE_RATE,
    channels: 1,
    bytes: 0,
    state: 'recording',
    empty: true,
    transcode: 'none',
    transcodeAttempts: 0,
  }
}

/**
 * Rules out NaN, the infinities and numbers beyond the range of Date.
 */
export const isTime = (value: unknown): value is number =>
  typeof value === 'number' && !Number.isNaN(new Date(value).getTime())

/** Above all, the audio file that it names is its own. */
export function isIndexRecord(value: unknown, id: string): value is RecordingIndexEntry {
  const record = fieldsOf(value)
  // An unknown MIME type is measured against the M4A pair and fails there. A WAV record that names
  // another id's file fails on `audioFile`.
  const audio = record.mimeType === 'audio/wav' ? asWav(id) : asM4a(id)
  return (
    record.schemaVersion === 1 &&
    record.id === id &&
    // 0 where a lost record has taken its task with it.
    isCount(record.taskId) &&
    record.mimeType === audio.mimeType &&
    record.audioFile === audio.audioFile &&
    isTime(record.startedAt) &&
    typeof record.title === 'string' &&
    Number.isFinite(record.durationMs)
  )
}
