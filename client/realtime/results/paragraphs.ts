/** Groups the sentences of a transcript into the paragraphs that people read. */
import { langMatches } from '../catalogue/languageCodes'
import { sentenceLanguage } from './languages'
import type { MissedSpeech, SegmentationMode, SentenceRecord } from './records'
import { DEFAULT_PARAGRAPH_SEGMENTATION_POLICY, type ParagraphSegmentationPolicy } from './paragraphPolicy'

export interface TranscriptParagraph {
  /** "p-" and the key of the first sentence. */
  id: string
  startTime: number
  endTime: number
  speaker?: string
  sentences: SentenceRecord[]
  /** Characters of all source texts. */
  totalSourceLength: number
  /** Between the paragraph before and this one. */
  missed?: MissedSpeech | undefined
}

/** Whether one panel shows both directions, or each panel its own pair. */
export type ParagraphScope = 'current-panel' | 'single-panel-mixed'

export interface ParagraphOptions {
  readonly sentenceList: readonly SentenceRecord[]
  /** Of the paragraphs so far, where only what follows is grouped. */
  readonly lastParagraph?: TranscriptParagraph | undefined
  readonly langPair?: string | null
  readonly isSingleChannel?: boolean
  /** Sentence key to paragraph id, filled here and kept by the caller. */
  readonly paragraphIdMap?: Map<string, string>
  readonly scope?: ParagraphScope
  readonly segmentationMode?: SegmentationMode
  readonly diarizationEnabled?: boolean
  readonly segmentationPolicy?: ParagraphSegmentationPolicy
}

interface Rules {
  readonly mixed: boolean
  readonly mode: SegmentationMode
  readonly diarization: boolean
  readonly policy: ParagraphSegmentationPolicy
}

type BoundaryRule = (paragraph: TranscriptParagraph, sentence: SentenceRecord, rules: Rules) => boolean

/** The first rule that holds starts a new paragraph. */
const BOUNDARY_RULES: readonly BoundaryRule[] = [
  speakerChanges,
  isForcedApart,
  isFull,
  languageChanges,
  (paragraph, sentence) => missedBetween(paragraph, sentence) !== undefined,
  (_, sentence, { mixed }) => !mixed && sentence.isAfterLangSwitch === true,
  (paragraph, sentence, { policy }) => sentence.startTime - paragraph.endTime > policy.timeGapMs,
]

export function buildTranscriptParagraphs(options: ParagraphOptions): TranscriptParagraph[] {
  const rules: Rules = {
    mixed: options.scope === 'single-panel-mixed' || options.isSingleChannel === true,
    mode: options.segmentationMode ?? 'pair',
    diarization: options.diarizationEnabled === true,
    policy: options.segmentationPolicy ?? DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  }
  const pair = rules.mixed ? null : options.langPair
  const shown = pair
    ? options.sentenceList.filter((sentence) => sentence.transType === pair)
    : options.sentenceList
  const sentences = sortByTime(shown)
  const paragraphs: TranscriptParagraph[] = []
  for (const [index, sentence] of sentences.entries()) {
    // Only the newest sentence may still be growing; an older unfinished one waits for its end.
    if (sentence.source && !sentence.source.sentenceEnd && index < sentences.length - 1) continue
    const current = paragraphs.at(-1)
    const paragraph =
      current && !BOUNDARY_RULES.some((rule) => rule(current, sentence, rules))
        ? join(current, sentence)
        : open(paragraphs, sentence, current ?? options.lastParagraph)
    options.paragraphIdMap?.set(sentence.key, paragraph.id)
  }
  return paragraphs
}

const sortable = (time: number): number => (Number.isFinite(time) ? time : Number.MAX_SAFE_INTEGER)

/** Sorting is stable, so equal sentences keep the order in which they came. */
function sortByTime(sentences: readonly SentenceRecord[]): SentenceRecord[] {
  return sentences.toSorted(
    (a, b) =>
      sortable(a.startTime) - sortable(b.startTime) ||
      sortable(a.endTime) - sortable(b.endTime) ||
      a.key.localeCompare(b.key),
  )
}

const speakerOf = (sentence: SentenceRecord): string | undefined =>
  (sentence.source?.speaker || sentence.speaker)?.trim() || undefined

const sourceLength = (sentence: SentenceRecord): number => sentence.source?.text.length ?? 0

/** Each panel looks at its own sentences, so a loss is told in all of them. */
function missedBetween(before: TranscriptParagraph | undefined, { missed }: SentenceRecord) {
  return missed === before?.sentences.at(-1)!.missed ? undefined : missed
}

function open(
  paragraphs: TranscriptParagraph[],
  sentence: SentenceRecord,
  before: TranscriptParagraph | undefined,
): TranscriptParagraph {
  const paragraph: TranscriptParagraph = {
    id: `p-${sentence.key}`,
    startTime: sentence.startTime,
    endTime: sentence.endTime,
    speaker: speakerOf(sentence),
    sentences: [sentence],
    totalSourceLength: sourceLength(sentence),
    missed: missedBetween(before, sentence),
  }
  paragraphs.push(paragraph)
  return paragraph
}

function join(paragraph: TranscriptParagraph, sentence: SentenceRecord): TranscriptParagraph {
  paragraph.sentences.push(sentence)
  paragraph.speaker ??= speakerOf(sentence)
  paragraph.totalSourceLength += sourceLength(sentence)
  paragraph.endTime = Math.max(paragraph.endTime, sentence.endTime)
  return paragraph
}

function speakerChanges(paragraph: TranscriptParagraph, sentence: SentenceRecord, rules: Rules): boolean {
  const speaker = speakerOf(sentence)
  return rules.diarization && Boolean(paragraph.speaker && speaker && paragraph.speaker !== speaker)
}

/** Two letters are too few to tell a language by. */
function isShortUnfinished({ source }: SentenceRecord): boolean {
  if (!source || source.sentenceEnd) return false
  return (source.text.match(/[\p{L}\p{N}]/gu)?.length ?? 0) < 3
}

function speaksOtherLanguage(paragraph: TranscriptParagraph, sentence: SentenceRecord): boolean {
  if (isShortUnfinished(sentence)) return false
  const last = sentenceLanguage(paragraph.sentences.at(-1)!)
  const next = sentenceLanguage(sentence)
  return last !== '' && next !== '' && !langMatches(last, next)
}

function isForcedApart(paragraph: TranscriptParagraph, sentence: SentenceRecord, { mode }: Rules): boolean {
  return sentence.forceSegmentByLang === true && (mode === 'pair' || speaksOtherLanguage(paragraph, sentence))
}

function languageChanges(paragraph: TranscriptParagraph, sentence: SentenceRecord, { mode }: Rules): boolean {
  return mode === 'pair'
    ? paragraph.sentences.at(-1)!.transType !== sentence.transType
    : speaksOtherLanguage(paragraph, sentence)
}

const EAST_ASIAN = /^(?:zh|ja|ko)/i

function isFull(paragraph: TranscriptParagraph, _: SentenceRecord, { policy }: Rules): boolean {
  const { source } = paragraph.sentences.at(-1)!
  if (!source?.sentenceEnd) return false
  const ended = endsSentence(source.text)
  const limit = EAST_ASIAN.test(source.lang)
    ? ended
      ? policy.eastAsianStrongEndLength
      : policy.eastAsianRelaxedLength
    : ended
      ? policy.defaultStrongEndLength
      : policy.defaultRelaxedLength
  return paragraph.totalSourceLength >= limit
}

/** U+037E is the Greek question mark, which looks like the semicolon beside it. */
const SENTENCE_ENDS: ReadonlySet<string> = new Set('…。！？!?.؟۔՞;\u037E՜։।')
/** Quotation marks and brackets that may close after the end of a sentence. */
const CLOSERS: ReadonlySet<string> = new Set('"\'“”‘’)）]】》」』')

function endsSentence(text: string): boolean {
  let last = text.length - 1
  while (last >= 0 && CLOSERS.has(text[last]!)) last--
  return last >= 0 && SENTENCE_ENDS.has(text[last]!)
}
