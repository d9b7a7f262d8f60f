/** The paragraphs that one pane shows, kept up to date as incrementally as the paragraphs themselves. */
import type { TranscriptParagraph } from '@/realtime/results'
import type { ParagraphBuildResult } from './paragraphBuilder'

export interface RevealFilterResult {
  /** Oldest first; one list that is changed in place until everything is filtered afresh. */
  readonly paragraphs: readonly TranscriptParagraph[]
  readonly version: number
  readonly generation: number
  /** Where older text came into view with this version, such as a late translation. */
  readonly revealedAt?: number
}

export interface ParagraphRevealFilter {
  /** `key` names all that `isShown` depends on. */
  (
    build: ParagraphBuildResult,
    key: string,
    isShown: (paragraph: TranscriptParagraph) => boolean,
  ): RevealFilterResult
  reset(): void
}

export function createParagraphRevealFilter(): ParagraphRevealFilter {
  let kept: TranscriptParagraph[] = []
  /** For each paragraph how many were kept before it; the last entry is the total. */
  let offsets = [0]
  let seenGeneration = -1
  let seenVersion = -1
  let seenKey = ''
  let generation = 0
  let version = 0
  let result: RevealFilterResult | undefined

  const filter: ParagraphRevealFilter = (build, key, isShown) => {
    const isFull =
      !result ||
      build.generation !== seenGeneration ||
      key !== seenKey ||
      build.version > seenVersion + 1 ||
      build.version < seenVersion
    if (!isFull && build.version === seenVersion) return result!

    let from = isFull ? 0 : build.changedFrom
    let revealedAt: number | undefined
    for (const place of isFull ? [] : (build.changedParagraphs ?? [])) {
      const paragraph = build.paragraphs[place]!
      const position = offsets[place]!
      const wasShown = offsets[place + 1]! > position
      if (isShown(paragraph) !== wasShown) {
        from = Math.min(from, place)
        if (!wasShown) revealedAt = Math.min(revealedAt ?? position, position)
      } else if (wasShown) kept[position] = paragraph
    }

    if (isFull) {
      kept = []
      offsets = [0]
      generation += 1
    }
    kept.length = offsets[from] ?? kept.length
    offsets.length = from
    for (let place = from; place < build.paragraphs.length; place++) {
      offsets.push(kept.length)
      const paragraph = build.paragraphs[place]!
      if (isShown(paragraph)) kept.push(paragraph)
    }
    offsets.push(kept.length)

    seenGeneration = build.generation
    seenVersion = build.version
    seenKey = key
    version += 1
    result = { paragraphs: kept, version, generation, revealedAt }
    return result
  }

  filter.reset = () => {
    kept = []
    offsets = [0]
    result = undefined
    seenGeneration = -1
    seenVersion = -1
  }
  return filter
}
