/** The records of one language pair, kept as a list of their own that follows the whole list's log. */
import { toRaw } from 'vue'
import type { SentenceRecord } from './records'
import { getSentenceRevisionIndex, logChange, type SentenceChange } from './revision'

interface PairView {
  readonly list: SentenceRecord[]
  /** Revision and length of the whole list when the view was last brought up to date. */
  seen: number
  length: number
}

const viewsByList = new WeakMap<readonly SentenceRecord[], Map<string, PairView>>()

/** The view keeps its identity while it can be continued; a rebuilt one is a new list with a new log. */
export function getSentencesForTransType(
  list: readonly SentenceRecord[],
  transType: string,
): readonly SentenceRecord[] {
  const records = toRaw(list)
  const index = getSentenceRevisionIndex(records)
  const { revision, changes } = index
  let views = viewsByList.get(records)
  if (!views) viewsByList.set(records, (views = new Map()))

  const cached = views.get(transType)
  const oldest = changes[0]?.revision ?? revision
  if (cached && records.length >= cached.length && cached.seen >= oldest - 1) {
    if (continueView(cached, records, transType, changes)) {
      cached.seen = revision
      cached.length = records.length
      return cached.list
    }
  }
  const rebuilt = records.filter((record) => record.transType === transType)
  views.set(transType, { list: rebuilt, seen: revision, length: records.length })
  return rebuilt
}

/** False when a record joined or left the pair, which moves everything behind it. */
function continueView(
  view: PairView,
  records: readonly SentenceRecord[],
  transType: string,
  changes: readonly SentenceChange[],
): boolean {
  const changed = new Map<number, boolean>()
  for (let at = changes.length - 1; at >= 0 && changes[at]!.revision > view.seen; at--) {
    const { index, segmentation } = changes[at]!
    if (index < view.length) changed.set(index, segmentation || (changed.get(index) ?? false))
  }
  const { positions } = getSentenceRevisionIndex(view.list)
  for (const index of changed.keys()) {
    const record = records[index]!
    if (positions.has(record.key) !== (record.transType === transType)) return false
  }
  const added = records.slice(view.length).filter((record) => record.transType === transType)
  view.list.push(...added)
  for (const [index, segmentation] of changed) {
    const record = records[index]!
    if (record.transType === transType) logChange(view.list, record.key, segmentation)
  }
  for (const record of added) logChange(view.list, record.key, true)
  return true
}
