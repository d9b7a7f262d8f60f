/** Record keys, and the lists of them that speech audio names its sentences by. */
import { buildRealtimeSentenceRefKey, normalizeRealtimeSegmentIndex } from '../speakers/sentenceRefs'
import type { SentenceRef } from '../speakers/types'

/** Stands in a list for the message's own reference. */
const OWN_REF = '$.data.sentenceRef'

export function buildSentenceKey(sentenceId: number, segmentIndex: number): string {
  return `sentence:${buildRealtimeSentenceRefKey(sentenceId, segmentIndex)}`
}

/** The service's sentence number, which some messages carry as text. */
export function parseSentenceId(value: unknown): number | undefined {
  const id = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof id === 'number' && Number.isInteger(id) && id >= 0 ? id : undefined
}

export function parseSentenceRef(value: unknown): SentenceRef | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const ref = value as Readonly<Partial<Record<'sentenceId' | 'segmentIndex', unknown>>>
  const sentenceId = parseSentenceId(ref.sentenceId)
  return sentenceId === undefined
    ? undefined
    : { sentenceId, segmentIndex: normalizeRealtimeSegmentIndex(ref.segmentIndex) }
}

function refKeys(refs: unknown, ownRef: unknown): string[] {
  const listed: readonly unknown[] = Array.isArray(refs) && refs.length > 0 ? refs : [ownRef]
  const resolved = listed.map((ref) => parseSentenceRef(pointsToOwn(ref) ? ownRef : ref))
  const keys = resolved.flatMap((ref) =>
    ref ? [buildRealtimeSentenceRefKey(ref.sentenceId, ref.segmentIndex)] : [],
  )
  return [...new Set(keys)]
}

const pointsToOwn = (ref: unknown): boolean =>
  typeof ref === 'object' && ref !== null && '$ref' in ref && ref.$ref === OWN_REF

export function sentenceKeysFromRefs(refs: unknown, ownRef: unknown): string[] {
  return refKeys(refs, ownRef).map((key) => `sentence:${key}`)
}

/** The keys of records that a viewer builds for a share of its own prefix. */
export function buildPrefixedSentenceKeys(prefix: string, refs: unknown, ownRef: unknown): string[] {
  return refKeys(refs, ownRef).map((key) => `${prefix}_${key}`)
}
