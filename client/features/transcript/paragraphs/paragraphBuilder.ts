/**
 * Keeps the paragraphs of a live transcript up to date. Speech changes the end of a transcript, so only
 * its last two paragraphs are grouped again; what happens further up is a matter of text.
 */
import {
  buildTranscriptParagraphs,
  getSentenceRevisionIndex,
  getSentencesForTransType,
  type ParagraphOptions,
  type SentenceRecord,
  type TranscriptParagraph,
} from '@/realtime/results'

export interface ParagraphBuildOptions extends ParagraphOptions {
  readonly paragraphIdMap: Map<string, string>
}

export interface ParagraphBuildResult {
  /**
   * Oldest first. The list stays the same object and is changed in place until everything is grouped
   * afresh; a paragraph that changed in any way is a new object.
   */
  readonly paragraphs: readonly TranscriptParagraph[]
  /** Grows with every new result. */
  readonly version: number
  /** Grows when everything was grouped afresh: positions of older generations mean nothing. */
  readonly generation: number
  /** The first paragraph that was grouped again; the number of paragraphs when there was none. */
  readonly changedFrom: number
  /** Sentences that were grouped for this result. */
  readonly visited: number
  /** Earlier paragraphs of which only text changed. Absent when everything was grouped afresh. */
  readonly changedParagraphs?: readonly number[]
}

export interface IncrementalParagraphBuilder {
  (options: ParagraphBuildOptions): ParagraphBuildResult
  /** To be called as soon as the transcript's list is replaced by another one. */
  reset(): void
}

const TAIL_PARAGRAPHS = 2

const sortable = (time: number): number => (Number.isFinite(time) ? time : Number.MAX_SAFE_INTEGER)

const compareSentences = (a: SentenceRecord, b: SentenceRecord): number =>
  sortable(a.startTime) - sortable(b.startTime) ||
  sortable(a.endTime) - sortable(b.endTime) ||
  a.key.localeCompare(b.key)

function selectSentences(options: ParagraphBuildOptions): readonly SentenceRecord[] {
  const { sentenceList, langPair, isSingleChannel, scope } = options
  return !isSingleChannel && scope !== 'single-panel-mixed' && langPair
    ? getSentencesForTransType(sentenceList, langPair)
    : sentenceList
}

const describeOptions = (options: ParagraphBuildOptions): string =>
  JSON.stringify([
    options.langPair,
    options.isSingleChannel,
    options.scope,
    options.segmentationMode,
    options.diarizationEnabled,
    options.segmentationPolicy,
  ])

export function createIncrementalParagraphBuilder(): IncrementalParagraphBuilder {
  let paragraphs: TranscriptParagraph[] = []
  /** Sentence key to the position of its paragraph. */
  const places = new Map<string, number>()
  let generation = 0
  let version = 0
  let result: ParagraphBuildResult | undefined
  let seenList: readonly SentenceRecord[] | undefined
  let seenIds: Map<string, string> | undefined
  let seenOptions = ''
  let seenRevision = -1
  let seenLength = -1

  /** Changed positions since the last call, and whether the change may move a paragraph's border. */
  function collectChanges(list: readonly SentenceRecord[]): Map<number, boolean> {
    const changed = new Map<number, boolean>()
    const { changes } = getSentenceRevisionIndex(list)
    for (let at = changes.length - 1; at >= 0 && changes[at]!.revision > seenRevision; at--) {
      const { index, segmentation } = changes[at]!
      changed.set(index, segmentation || changed.get(index) === true)
    }
    for (let index = seenLength; index < list.length; index++) changed.set(index, true)
    return changed
  }

  /** Whether a paragraph and those beside it come out the same when they are grouped again. */
  function keepsBorders(place: number, options: ParagraphBuildOptions): boolean {
    const from = Math.max(0, place - 1)
    const around = paragraphs.slice(from, place + 2)
    const sentenceList = around.flatMap(({ sentences }) => sentences)
    const lastParagraph = paragraphs[from - 1]
    const again = buildTranscriptParagraphs({
      ...options,
      sentenceList,
      lastParagraph,
      paragraphIdMap: undefined,
    })
    const isSame = again.length === around.length && again.every((one, at) => isAlike(one, around[at]!))
    if (isSame) paragraphs[place] = again[place - from]!
    return isSame
  }

  /** A sentence that is recognised anew long after might move a border, but hardly ever does. */
  function findUnmovedBorders(
    list: readonly SentenceRecord[],
    changed: Map<number, boolean>,
    options: ParagraphBuildOptions,
  ): void {
    const checked = new Map<number, boolean>()
    const newest = paragraphs.at(-1)?.sentences.at(-1)
    for (const [index, movesBorder] of changed) {
      if (!movesBorder || index >= seenLength) continue
      const sentence = list[index]!
      const place = places.get(sentence.key)
      if (place === undefined) {
        // It waits for its end behind later ones, and isn't shown before.
        const isWaiting = sentence.source?.sentenceEnd === false
        if (isWaiting && newest && compareSentences(sentence, newest) < 0) changed.set(index, false)
      } else if (place < paragraphs.length - TAIL_PARAGRAPHS) {
        if (!checked.has(place)) checked.set(place, keepsBorders(place, options))
        if (!checked.get(place)) return
        changed.set(index, false)
      }
    }
  }

  /** The sentences to be grouped again, or null when the change reaches further back than the tail. */
  function collectTail(
    list: readonly SentenceRecord[],
    changed: ReadonlyMap<number, boolean>,
    from: number,
  ): Map<string, SentenceRecord> | null {
    const tail = new Map<string, SentenceRecord>()
    for (let at = from; at < paragraphs.length; at++) {
      for (const sentence of paragraphs[at]!.sentences) tail.set(sentence.key, sentence)
    }
    const border = paragraphs[from - 1]?.sentences.at(-1)
    for (const [index, movesBorder] of changed) {
      const sentence = list[index]!
      if (index < seenLength && !movesBorder) continue
      // A sentence without a paragraph was waiting for its end behind a later one: it belongs here too.
      if ((places.get(sentence.key) ?? from) < from) return null
      if (border && compareSentences(sentence, border) <= 0) return null
      tail.set(sentence.key, sentence)
    }
    return tail
  }

  /** Paragraphs of earlier text whose sentences changed, each as a new object. */
  function renewChangedText(
    list: readonly SentenceRecord[],
    changed: ReadonlyMap<number, boolean>,
    before: number,
  ): number[] {
    const touched = new Set<number>()
    for (const [index, movesBorder] of changed) {
      const place = index < seenLength && !movesBorder ? places.get(list[index]!.key) : undefined
      if (place !== undefined && place < before) touched.add(place)
    }
    for (const place of touched) paragraphs[place] = { ...paragraphs[place]! }
    return [...touched]
  }

  function group(
    sentences: readonly SentenceRecord[],
    options: ParagraphBuildOptions,
    from: number,
    isUntouched: (paragraph: TranscriptParagraph) => boolean,
  ): void {
    const before = new Map(paragraphs.slice(from).map((paragraph) => [paragraph.id, paragraph]))
    paragraphs.length = from
    const lastParagraph = paragraphs.at(-1)
    for (const paragraph of buildTranscriptParagraphs({
      ...options,
      sentenceList: sentences,
      lastParagraph,
    })) {
      const known = before.get(paragraph.id)
      const isSame = known && isUntouched(known) && isAlike(known, paragraph)
      for (const { key } of paragraph.sentences) places.set(key, paragraphs.length)
      paragraphs.push(isSame ? known : paragraph)
    }
  }

  const build: IncrementalParagraphBuilder = (options) => {
    const list = selectSentences(options)
    const { revision, changes } = getSentenceRevisionIndex(list)
    const signature = describeOptions(options)
    let isFull =
      !result ||
      list !== seenList ||
      signature !== seenOptions ||
      options.paragraphIdMap !== seenIds ||
      list.length < seenLength ||
      seenRevision < (changes[0]?.revision ?? revision) - 1
    if (!isFull && revision === seenRevision && list.length === seenLength) return result!

    const changed = isFull ? new Map<number, boolean>() : collectChanges(list)
    findUnmovedBorders(list, changed, options)
    const isTextOnly = !isFull && list.length === seenLength && ![...changed.values()].includes(true)
    let from = isTextOnly ? paragraphs.length : Math.max(0, paragraphs.length - TAIL_PARAGRAPHS)
    const tail = isFull || isTextOnly ? null : collectTail(list, changed, from)
    isFull ||= !isTextOnly && !tail

    let changedParagraphs: number[] | undefined
    let visited = 0
    if (isFull) {
      paragraphs = []
      places.clear()
      options.paragraphIdMap.clear()
      from = 0
      generation += 1
      visited = list.length
      group(list, options, 0, () => false)
    } else {
      changedParagraphs = renewChangedText(list, changed, from)
      if (tail) {
        visited = tail.size
        const changedKeys = new Set([...changed.keys()].map((index) => list[index]!.key))
        const isUntouched = ({ sentences }: TranscriptParagraph): boolean =>
          !sentences.some(({ key }) => changedKeys.has(key))
        group([...tail.values()], options, from, isUntouched)
        // Only what has lost its paragraph: a key that is deleted and set again and again slows a large map.
        for (const { sentences } of paragraphs.slice(from)) for (const { key } of sentences) tail.delete(key)
        for (const key of tail.keys()) {
          options.paragraphIdMap.delete(key)
          places.delete(key)
        }
      }
    }

    seenList = list
    seenIds = options.paragraphIdMap
    seenOptions = signature
    seenRevision = revision
    seenLength = list.length
    version += 1
    result = { paragraphs, version, generation, changedFrom: from, visited, changedParagraphs }
    return result
  }

  build.reset = () => {
    paragraphs = []
    places.clear()
    result = undefined
    seenList = undefined
    seenIds = undefined
    seenRevision = -1
    seenLength = -1
  }
  return build
}

const isAlike = (a: TranscriptParagraph, b: TranscriptParagraph): boolean =>
  a.missed === b.missed &&
  a.sentences.length === b.sentences.length &&
  a.sentences.every((sentence, at) => sentence === b.sentences[at])
