/** One paragraph as its lines of text: what was said, and each translation that the panel shows. */
import type { TextDisplayMode } from '@/core/deviceSettings'
import { langMatches } from '@/realtime/catalogue'
import type { SentenceRecord, SentenceSide, TranscriptParagraph } from '@/realtime/results'
import { type ChineseScript, convertChineseScript } from '../text/chineseScript'
import { getTextDirection, type TextDirection, toLanguageTag } from '../text/direction'
import { getSentenceGap } from '../text/sentenceGap'

export interface TextPiece {
  /** Unique in the transcript, and the same as long as the sentence lives. */
  readonly id: string
  readonly text: string
  readonly language: string
  readonly isFinal: boolean
  readonly sentence: SentenceRecord
}

export interface TextLine {
  readonly kind: 'source' | 'target'
  readonly language: string
  readonly tag: string | undefined
  readonly direction: TextDirection
  /** Between two sentences, in scripts that have spaces. */
  readonly gap: '' | ' '
  readonly pieces: readonly TextPiece[]
}

/** What a pane shows of the paragraphs. */
export interface TextSelection {
  readonly mode: Exclude<TextDisplayMode, 'split'>
  /** In multilingual tasks a line for each of these languages. */
  readonly audienceLangs: readonly string[] | null
  /** The audience language that a sentence's own translation is in. */
  readonly mainLang: string
}

const hasText = (side: SentenceSide | null | undefined): side is SentenceSide => Boolean(side?.text.trim())

export const sourceLanguage = ({ source, transType }: SentenceRecord): string =>
  source?.lang || transType.split('-', 1)[0]!

export const targetLanguage = ({ target, transType }: SentenceRecord): string =>
  target?.lang || transType.slice(transType.indexOf('-') + 1)

/** A sentence's translation for one language of the audience; none into the language that was spoken. */
function translationInto(sentence: SentenceRecord, language: string, mainLang: string): SentenceSide | null {
  if (langMatches(language, sourceLanguage(sentence))) return null
  const { target, targets } = sentence
  if (targets && Object.hasOwn(targets, language)) return targets[language]!
  return language === mainLang || target?.lang === language ? target : null
}

const hasSourceText = ({ sentences }: TranscriptParagraph): boolean =>
  sentences.some(({ source }) => hasText(source))

function hasTargetText({ sentences }: TranscriptParagraph, selection: TextSelection): boolean {
  const { audienceLangs, mainLang } = selection
  return sentences.some((sentence) =>
    audienceLangs
      ? audienceLangs.some((language) => hasText(translationInto(sentence, language, mainLang)))
      : hasText(sentence.target),
  )
}

export const hasShownText = (paragraph: TranscriptParagraph, selection: TextSelection): boolean =>
  (selection.mode !== 'translation-only' && hasSourceText(paragraph)) ||
  (selection.mode !== 'original-only' && hasTargetText(paragraph, selection))

type ReadSide = (sentence: SentenceRecord) => readonly [side: SentenceSide | null, language: string]

function buildLine(
  { sentences }: Pick<TranscriptParagraph, 'sentences'>,
  kind: TextLine['kind'],
  name: string,
  script: ChineseScript,
  read: ReadSide,
): TextLine | null {
  const pieces: TextPiece[] = []
  for (const sentence of sentences) {
    const [side, language] = read(sentence)
    const text = convertChineseScript(side?.text, language, script)
    if (text)
      pieces.push({ id: `${name}:${sentence.key}`, text, language, isFinal: side!.sentenceEnd, sentence })
  }
  const language = pieces[0]?.language
  if (language === undefined) return null
  const tag = toLanguageTag(language, script)
  return {
    kind,
    language,
    tag,
    // Where the language is known it decides: one Arabic name doesn't turn an English line around.
    direction: getTextDirection(language, tag ? '' : pieces[0]!.text),
    gap: getSentenceGap(language),
    pieces,
  }
}

export function buildTextLines(
  paragraph: Pick<TranscriptParagraph, 'sentences'>,
  selection: TextSelection,
  script: ChineseScript,
): TextLine[] {
  const { mode, audienceLangs, mainLang } = selection
  const lines: (TextLine | null)[] = []
  /** Whoever reads the language that is spoken gets the same words as their translation. */
  const isRepeated = (one: SentenceRecord): boolean =>
    mode === 'mixed' && hasText(one.source) && langMatches(sourceLanguage(one), targetLanguage(one))
  if (mode !== 'translation-only') {
    lines.push(buildLine(paragraph, 'source', 'source', script, (one) => [one.source, sourceLanguage(one)]))
  }
  if (mode !== 'original-only' && audienceLangs) {
    for (const language of audienceLangs) {
      const read: ReadSide = (one) => [translationInto(one, language, mainLang), language]
      lines.push(buildLine(paragraph, 'target', language, script, read))
    }
  } else if (mode !== 'original-only') {
    const read: ReadSide = (one) => [isRepeated(one) ? null : one.target, targetLanguage(one)]
    lines.push(buildLine(paragraph, 'target', 'target', script, read))
  }
  return lines.filter((line) => line !== null)
}
