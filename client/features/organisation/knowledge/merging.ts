/** Two people may edit one knowledge base: what each of them changed stands. */
import { formatKeywordEntry, mergeKeywordEntries, parseKeywordList } from '@/features/assistant'

export interface Knowledge {
  keywords: string
  context: string
}

/** What a person `saw`, and what they have made of it. */
export interface EditedKnowledge {
  saw: Knowledge
  mine: Knowledge
}

const termsOf = (keywords: string) =>
  new Map(parseKeywordList(keywords).map((entry) => [entry.hotWord.toLowerCase(), entry]))

/** The newest list with what somebody made of the one they `saw`: keywords added, removed and translated anew. */
function mergeKeywords(saw: string, mine: string, newest: string): string {
  if (mine === saw || mine === newest) return newest
  if (newest === saw) return mine
  const [before, after] = [termsOf(saw), termsOf(mine)]
  const isChanged = (term: string): boolean => {
    const [old, own] = [before.get(term), after.get(term)]
    return !old || !own || formatKeywordEntry(old) !== formatKeywordEntry(own)
  }
  const changed = new Set([...before.keys(), ...after.keys()].filter(isChanged))
  const others = parseKeywordList(newest).map((entry) => {
    const term = entry.hotWord.toLowerCase()
    return changed.has(term) ? after.get(term) : entry
  })
  const own = [...after].flatMap(([term, entry]) => (changed.has(term) ? entry : []))
  return mergeKeywordEntries(
    others.flatMap((entry) => entry ?? []),
    own,
  ).value
}

export interface MergedKnowledge extends EditedKnowledge {
  /** The other text, where both have written their own context. */
  newerContext: string | null
}

/** The same edit as if it had begun from what the service has now. */
export function mergeKnowledge({ saw, mine }: EditedKnowledge, newest: Knowledge): MergedKnowledge {
  const isOwn = mine.context !== saw.context && mine.context !== newest.context
  const isDisputed = isOwn && newest.context !== saw.context
  return {
    saw: { keywords: newest.keywords, context: isDisputed ? saw.context : newest.context },
    mine: {
      keywords: mergeKeywords(saw.keywords, mine.keywords, newest.keywords),
      context: isOwn ? mine.context : newest.context,
    },
    newerContext: isDisputed ? newest.context : null,
  }
}
