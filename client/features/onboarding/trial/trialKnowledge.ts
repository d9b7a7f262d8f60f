/** Keywords stay when the trial goes on with other languages, but their translations are into the former ones. */
import { type OnboardingKnowledge, termOf } from '../knowledge/keywords'

export interface KnowledgeOptions {
  source: () => string
  target: () => string
  knowledge: () => OnboardingKnowledge
}

export function createTrialKnowledge({ source, target, knowledge }: KnowledgeOptions) {
  /** With which pair each entry was reviewed. */
  const pairs = new Map<string, string>()
  const pair = (): string => `${source()}-${target()}`

  return {
    /** To be called whenever the person comes from their review. */
    noteReviewed(): void {
      for (const entry of knowledge().keywords) if (!pairs.has(entry)) pairs.set(entry, pair())
    },
    /** What holds for the present pair. */
    read(): OnboardingKnowledge {
      const { keywords, context } = knowledge()
      return {
        keywords: keywords.map((entry) => (pairs.get(entry) === pair() ? entry : termOf(entry))),
        context,
      }
    },
  }
}
