/** Keywords stay when the trial goes on with other languages, but their translations are into the former ones. */
import { shallowRef } from 'vue'
import type { Fields } from '@shared/util/record'
import { type OnboardingKnowledge, termOf } from '../knowledge/keywords'

export interface KnowledgeOptions {
  source: () => string
  target: () => string
  knowledge: () => OnboardingKnowledge
}

export function createTrialKnowledge({ source, target, knowledge }: KnowledgeOptions) {
  /** With which pair each entry was reviewed. It is kept in the draft. */
  const reviewedPairs = shallowRef<Fields>({})
  const pair = (): string => `${source()}-${target()}`

  return {
    reviewedPairs,
    /** To be called whenever the person comes from their review. */
    noteReviewed(): void {
      const before = reviewedPairs.value
      reviewedPairs.value = Object.fromEntries(
        knowledge().keywords.map((entry) => [entry, before[entry] ?? pair()]),
      )
    },
    /** What holds for the present pair. */
    read(): OnboardingKnowledge {
      const { keywords, context } = knowledge()
      return {
        keywords: keywords.map((entry) =>
          (reviewedPairs.value[entry] ?? pair()) === pair() ? entry : termOf(entry),
        ),
        context,
      }
    },
  }
}
