/** Counts how often the final text of a sentence grew, so that new text can be shown to be new. */
import { watch } from 'vue'
import { isUiForeground } from '@/core/platform'

export interface RevealedText {
  readonly id: string
  readonly text: string
  readonly isFinal: boolean
}

/**
 * Answers the count of each text, in their order. What stood there at the first call, or came while the
 * interface was in the background, isn't new.
 */
export function useReveals(): (texts: readonly RevealedText[]) => number[] {
  let known = new Map<string, { text: string; count: number }>()
  let isBaseline = true
  watch(isUiForeground, () => (isBaseline = true), { flush: 'sync' })

  return (texts) => {
    const next = new Map<string, { text: string; count: number }>()
    const counts = texts.map(({ id, text, isFinal }) => {
      const before = known.get(id) ?? { text: '', count: 0 }
      const now = isFinal ? text : ''
      const hasGrown = !isBaseline && now.length > before.text.length
      next.set(id, { text: now, count: before.count + (hasGrown ? 1 : 0) })
      return next.get(id)!.count
    })
    known = next
    isBaseline = false
    return counts
  }
}
