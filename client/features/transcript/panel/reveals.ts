/** Counts how often the final text of a sentence grew, so that new text can be shown to be new. */
import { useDocumentVisibility } from '@vueuse/core'
import { inject, type InjectionKey, provide, watch } from 'vue'
import { isUiForeground } from '@/core/platform'
import { getSentenceRevisionIndex, type SentenceRecord } from '@/realtime/results'
import { oncePerFrame } from './oncePerFrame'

export interface RevealedText {
  readonly id: string
  readonly text: string
  readonly isFinal: boolean
  readonly sentence: SentenceRecord
}

/** Long enough for the view to draw the row that a change has called for. */
const JUST_CHANGED_MS = 300

/** More at once were made up for after a lost connection. */
const MOST_CHANGES = 20

const HAS_JUST_CHANGED: InjectionKey<(sentence: SentenceRecord) => boolean> = Symbol('hasJustChanged')

/** Lets a paragraph tell new text from text that was scrolled to, or that came while nobody could see it. */
export function provideSentenceChanges(sentenceList: () => readonly SentenceRecord[]): void {
  const changedAt = new WeakMap<SentenceRecord, number>()
  const newestRevision = (): number => getSentenceRevisionIndex(sentenceList()).revision
  const revision = oncePerFrame(newestRevision)

  /** The next picture also shows what came while there were none. */
  let isLate = false
  watch([useDocumentVisibility(), isUiForeground], () => (isLate = newestRevision() !== revision.value), {
    flush: 'sync',
  })
  watch([sentenceList, revision], ([list], [listBefore, seen]) => {
    const wasLate = isLate
    isLate = false
    if (list !== listBefore || wasLate || !isUiForeground.value) return
    const { changes } = getSentenceRevisionIndex(list)
    const firstNew = changes.findLastIndex(({ revision }) => revision <= seen) + 1
    if (changes.length - firstNew > MOST_CHANGES) return
    for (const { index } of changes.slice(firstNew)) changedAt.set(list[index]!, performance.now())
  })
  provide(
    HAS_JUST_CHANGED,
    (sentence) => performance.now() - (changedAt.get(sentence) ?? -Infinity) < JUST_CHANGED_MS,
  )
}

/** Answers the count of each text, in their order. */
export function useReveals(): (texts: readonly RevealedText[]) => number[] {
  let known = new Map<string, { text: string; count: number }>()
  const hasJustChanged = inject(HAS_JUST_CHANGED, () => false)

  return (texts) => {
    const next = new Map<string, { text: string; count: number }>()
    const counts = texts.map(({ id, text, isFinal, sentence }) => {
      const before = known.get(id) ?? { text: '', count: 0 }
      const now = isFinal ? text : ''
      const hasGrown = now.length > before.text.length && hasJustChanged(sentence)
      next.set(id, { text: now, count: before.count + (hasGrown ? 1 : 0) })
      return next.get(id)!.count
    })
    known = next
    return counts
  }
}
