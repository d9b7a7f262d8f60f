/** The newest paragraphs as the floating subtitle window and the phone's small picture show them. */
import { formatPlaybackTime } from '@/core/platform'
import { getCurrentLocale } from '@/locales'
import { langMatches } from '@/realtime/catalogue'
import {
  buildTranscriptParagraphs,
  type SentenceRecord,
  type SentenceSide,
  type TranscriptParagraph,
} from '@/realtime/results'
import type { RealtimeSpeaker } from '@/realtime/speakers'
import type { PipEntry, TextRange } from '@shared/desktop/floatingWindow'
import { type ChineseScript, convertChineseScript, resolveChineseScript } from '../text/chineseScript'
import { getSentenceGap } from '../text/sentenceGap'
import { foldTranscriptText } from './foldText'
import { createIncrementalParagraphBuilder, type ParagraphBuildOptions } from './paragraphBuilder'

/** One text of an entry, and what of it may still change. */
interface EntryText {
  readonly text: string
  /**
   * Offsets into the folded text, the end exclusive, in the order of the sentences.
   */
  readonly interim: readonly TextRange[]
}

/**
 * Picks the side of a sentence to write and the language that decides its gap and script, so that
 * one routine serves the source and every translation.
 */
type ReadSide = (
  sentence: SentenceRecord,
) => readonly [side: SentenceSide | null | undefined, language: string]

export interface PipEntriesOptions extends Pick<
  ParagraphBuildOptions,
  'sentenceList' | 'paragraphIdMap' | 'segmentationMode' | 'diarizationEnabled' | 'segmentationPolicy'
> {
  readonly chineseScriptOverride?: ChineseScript | null
  /**
   * One line for each, in this order; when none is left, each sentence's own target is used.
   */
  readonly targetLangs?: readonly string[]
  /** Characters; no limit unless positive. */
  readonly maxTextLength?: number
  /**
   * Has an effect only together with `diarizationEnabled`.
   */
  readonly speakerLabelsEnabled?: boolean
  readonly speakers?: readonly RealtimeSpeaker[]
  readonly resolveSpeakerId?: (sentence: SentenceRecord) => string | null | undefined
}

/**
 * Counted before entries without text are dropped, so fewer may be shown.
 */
const SHOWN_PARAGRAPHS = 10

/**
 * Without a language on the side itself `transType` decides: `en-zh` gives `en` here and `zh` for
 * the target.
 */
const sourceLanguage = ({ source, transType }: SentenceRecord): string =>
  source?.lang || transType.split('-', 1)[0]!

/**
 * Cuts at the first hyphen only, so `en-zh-TW` gives `zh-TW`.
 */
const targetLanguage = ({ target, transType }: SentenceRecord): string =>
  target?.lang || transType.slice(transType.indexOf('-') + 1)

/**
 * Keeps the order of the codes; of those that match each other the first one stays.
 */
function distinctLanguages(codes: readonly string[] | undefined): string[] {
  const languages: string[] = []
  for (const code of codes ?? []) {
    const language = code.trim()
    if (language && !languages.some((taken) => langMatches(taken, language))) languages.push(language)
  }
  return languages
}

function translationInto(sentence: SentenceRecord, language: string): SentenceSide | null | undefined {
  // What was spoken in this language needs no translation, even if one is stored.
  if (langMatches(sourceLanguage(sentence), language)) return null
  const targets = sentence.targets ?? {}
  // An exact code wins over a looser match that may stand earlier in the object.
  if (Object.hasOwn(targets, language)) return targets[language]
  const match = Object.entries(targets).find(
    ([code, side]) => langMatches(code, language) || langMatches(side.lang, language),
  )
  // The main target comes last, and only if it is in the wanted language.
  return match?.[1] ?? (langMatches(sentence.target?.lang, language) ? sentence.target : null)
}

export function buildPipEntries(
  options: PipEntriesOptions & { readonly paragraphs?: readonly TranscriptParagraph[] },
): { entries: PipEntry[] } {
  const { maxTextLength = -1, speakers = [] } = options
  // The incremental builder passes its paragraphs in; a direct call segments the whole list under
  // the same scope.
  const paragraphs =
    options.paragraphs ?? buildTranscriptParagraphs({ ...options, scope: 'single-panel-mixed' })
  const script = resolveChineseScript(options.chineseScriptOverride, getCurrentLocale())
  const languages = distinctLanguages(options.targetLangs)

  function textOf({ sentences }: TranscriptParagraph, read: ReadSide): EntryText {
    const interim: TextRange[] = []
    let whole = ''
    for (const sentence of sentences) {
      const [side, language] = read(sentence)
      const before = whole
      whole += getSentenceGap(language) + convertChineseScript(side?.text, language, script)
      if (side?.sentenceEnd === false) {
        // Both ends are measured on the folded text so far, because folding also shrinks white
        // space where sentences meet. After "Good morning." (13 characters), " We can" gets [13,
        // 20], its gap included.
        interim.push([foldTranscriptText(before).length, foldTranscriptText(whole).length])
      }
    }
    return { text: foldTranscriptText(whole, { maxTextLength }), interim }
  }

  function translationOf(paragraph: TranscriptParagraph): EntryText {
    if (languages.length === 0) {
      return textOf(paragraph, (sentence) => [sentence.target, targetLanguage(sentence)])
    }
    const interim: TextRange[] = []
    const lines: string[] = []
    let lineStart = 0
    for (const language of languages) {
      const line = textOf(paragraph, (sentence) => [translationInto(sentence, language), language])
      // A language without any text takes no line and must not move `lineStart`.
      if (!line.text) continue
      for (const [start, end] of line.interim) interim.push([lineStart + start, lineStart + end])
      lines.push(line.text)
      // The one is for the line break: after "こんにちは。" with 6 characters the next line starts at 7.
      lineStart += line.text.length + 1
    }
    // `keepLines` spares the breaks between languages, which folding would otherwise remove. The
    // limit now holds for all lines together.
    return { text: foldTranscriptText(lines.join('\n'), { maxTextLength, keepLines: true }), interim }
  }

  function speakerOf({ sentences: [first] }: TranscriptParagraph) {
    // The first sentence speaks for the whole paragraph; a paragraph without sentences has no
    // speaker.
    const isLabelled = options.diarizationEnabled && options.speakerLabelsEnabled && first
    const speakerId = (isLabelled && options.resolveSpeakerId?.(first)?.trim()) || ''
    const speaker = speakers.find(({ id }) => id === speakerId)
    // A speaker missing from the list is shown by the bare id, without a colour.
    return { speakerId, speakerName: speaker?.name || speakerId, speakerColor: speaker?.color ?? '' }
  }

  const entries = paragraphs.slice(-SHOWN_PARAGRAPHS).map((paragraph): PipEntry => {
    const source = textOf(paragraph, (sentence) => [sentence.source, sourceLanguage(sentence)])
    const target = translationOf(paragraph)
    return {
      timestampText: paragraph.startTime ? formatPlaybackTime(paragraph.startTime) : '',
      sourceText: source.text,
      targetText: target.text,
      ...speakerOf(paragraph),
      sourceInterim: source.interim,
      targetInterim: target.interim,
    }
  })
  return { entries: entries.filter(({ sourceText, targetText }) => sourceText || targetText) }
}

export interface PipEntriesBuilder {
  (options: PipEntriesOptions): { entries: PipEntry[] }
  reset(): void
}

/**
 * The builder keeps state between calls, so the same one should be used for as long as a
 * transcript is followed.
 */
export function createPipEntriesBuilder(): PipEntriesBuilder {
  const buildParagraphs = createIncrementalParagraphBuilder()
  const build: PipEntriesBuilder = (options) => {
    const { sentenceList, paragraphIdMap, segmentationMode, diarizationEnabled, segmentationPolicy } = options
    const { paragraphs } = buildParagraphs({
      sentenceList,
      paragraphIdMap,
      segmentationMode,
      diarizationEnabled,
      segmentationPolicy,
      scope: 'single-panel-mixed',
    })
    // Display options such as languages or speakers act only here, so changing them doesn't
    // disturb the paragraphs kept by the incremental builder.
    return buildPipEntries({ ...options, paragraphs })
  }
  build.reset = buildParagraphs.reset
  return build
}
