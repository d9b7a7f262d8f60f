/**
 * The revision log of a sentence list. One number is reactive; readers remember the revision that they
 * last saw and look only at the changes since, so a result costs the same in minute one and hour ten.
 */
import { shallowRef, toRaw } from 'vue'
import { realtimeObservation } from '@/core/diagnostics'
import type { SentenceRecord } from './records'

export interface SentenceChange {
  /** The revision that this change created. */
  readonly revision: number
  /** Position of the changed record. */
  readonly index: number
  /** The change may move paragraph boundaries or the record's place; else only text changed. */
  readonly segmentation: boolean
}

export interface SentenceRevisionIndex {
  /** Reading it in a computed value or an effect follows the list. */
  readonly revision: number
  /** Record key to position. */
  readonly positions: ReadonlyMap<string, number>
  /** Number of list entries indexed so far. */
  readonly length: number
  /** Oldest first. A reader whose revision lies before the oldest one minus 1 has to rebuild. */
  readonly changes: readonly SentenceChange[]
}

export const CHANGE_LOG_LIMIT = 4096
const CHANGE_LOG_CUT = 2048

class RevisionIndex implements SentenceRevisionIndex {
  readonly positions = new Map<string, number>()
  readonly changes: SentenceChange[] = []
  length = 0
  private readonly counter = shallowRef(0)
  /** The counter without its reactivity, so that catching up doesn't subscribe whoever asks. */
  private current = 0

  get revision(): number {
    return this.counter.value
  }

  catchUp(list: readonly SentenceRecord[]): void {
    if (list.length < this.length) {
      this.positions.clear()
      this.changes.length = 0
      this.length = 0
      // Two steps, so that even a reader who saw the last change finds itself behind the empty log.
      this.moveTo(this.current + 2)
    }
    for (; this.length < list.length; this.length++) this.positions.set(list[this.length]!.key, this.length)
  }

  record(index: number, segmentation: boolean): void {
    const revision = this.current + 1
    this.changes.push({ revision, index, segmentation })
    if (this.changes.length > CHANGE_LOG_LIMIT) this.changes.splice(0, CHANGE_LOG_CUT)
    this.moveTo(revision)
  }

  private moveTo(revision: number): void {
    this.current = revision
    this.counter.value = revision
  }
}

/** A list that is replaced by another object takes its log with it. */
const indexes = new WeakMap<readonly SentenceRecord[], RevisionIndex>()

function indexOf(list: readonly SentenceRecord[]): RevisionIndex {
  const records = toRaw(list)
  let index = indexes.get(records)
  if (!index) indexes.set(records, (index = new RevisionIndex()))
  index.catchUp(records)
  return index
}

export function getSentenceRevisionIndex(list: readonly SentenceRecord[]): SentenceRevisionIndex {
  return indexOf(list)
}

export function findSentenceByKey(list: readonly SentenceRecord[], key: string): SentenceRecord | undefined {
  const position = indexOf(list).positions.get(key)
  return position === undefined ? undefined : toRaw(list)[position]
}

/** Announces a change of the record with that key. Call it when the record is complete. */
export function markSentenceChanged(list: readonly SentenceRecord[], key: string, segmentation = true): void {
  if (logChange(list, key, segmentation)) realtimeObservation.progress('applied')
}

/** The same for lists that only mirror another one, whose changes have been counted there. */
export function logChange(list: readonly SentenceRecord[], key: string, segmentation: boolean): boolean {
  const index = indexOf(list)
  const position = index.positions.get(key)
  if (position === undefined) return false
  index.record(position, segmentation)
  return true
}

/** What decides about paragraphs: equal signatures mean that a change moved no boundary. */
export function sentenceSegmentationSignature(record: SentenceRecord): string {
  return JSON.stringify([
    record.transType ?? null,
    record.startTime ?? null,
    record.endTime ?? null,
    record.speaker ?? null,
    record.source?.lang ?? null,
    record.source?.speaker ?? null,
    record.forceSegmentByLang ?? null,
    record.isAfterLangSwitch ?? null,
  ])
}

/**
 * The connection that spoke them has ended, so nobody will finish these sentences. Marked as finished, they stay
 * where they are read; one that is still open gives way to the next.
 */
export function finishSentences(list: readonly SentenceRecord[]): void {
  for (const { key, source } of list) {
    if (!source || source.sentenceEnd) continue
    source.sentenceEnd = true
    markSentenceChanged(list, key)
  }
}
