/** Rules about the stored paragraphs of a record: their languages, and how translations join their original. */
import type { TransTaskParagraph } from '@shared/service/records'

export interface RecordTranscript {
  paragraphs: readonly TransTaskParagraph[]
  /** One entry for each paragraph and language, in records with several target languages. */
  translations: readonly TransTaskParagraph[]
  targetLangList: readonly string[]
}

/** A paragraph as it is shown; with several target languages it holds its translations by language. */
export interface DisplayParagraph extends TransTaskParagraph {
  translations?: Map<string, TransTaskParagraph>
  /** The stored paragraph whose original such a group shows. */
  source?: TransTaskParagraph | undefined
}

const baseLanguage = (code = ''): string => code.trim().toLowerCase().split('-', 1)[0]!

export const languagesMatch = (one?: string, other?: string): boolean =>
  baseLanguage(one) !== '' && baseLanguage(one) === baseLanguage(other)

export function knownTargetLanguages({
  paragraphs,
  translations,
  targetLangList,
}: RecordTranscript): string[] {
  const codes = new Set<string | undefined>()
  for (const { targetLang } of paragraphs) codes.add(targetLang)
  for (const code of targetLangList) codes.add(code)
  for (const { targetLang } of translations) codes.add(targetLang)
  return [...new Set(Array.from(codes, (code) => code?.trim() ?? ''))].filter(Boolean)
}

export const resolveTargetLanguage = (known: readonly string[], code = ''): string | undefined =>
  known.includes(code) ? code : known.find((one) => languagesMatch(one, code))

/** Edits name a paragraph by its order, and a translation also by its language. */
export function isAddressable({ paragraphs, translations }: RecordTranscript): boolean {
  return (
    paragraphs.length > 0 &&
    paragraphs.every(({ paragraphOrder }) => paragraphOrder !== undefined) &&
    translations.every(({ paragraphOrder, targetLang }) => paragraphOrder !== undefined && targetLang?.trim())
  )
}

const groupKey = (entry: TransTaskParagraph, source = entry): string =>
  [
    source.startTime ?? entry.startTime ?? 0,
    source.endTime ?? entry.endTime ?? 0,
    source.sourceLang ?? entry.sourceLang,
    source.sourceText ?? entry.sourceText,
    entry.startTime ?? 0,
    entry.endTime ?? 0,
    entry.speakerId,
    entry.sourceLang,
    entry.sourceText,
  ].join('|')

const startGroup = (entry: TransTaskParagraph, source = entry): DisplayParagraph => ({
  paragraphOrder: entry.paragraphOrder,
  speakerId: entry.speakerId,
  sourceLang: source.sourceLang ?? entry.sourceLang,
  sourceText: source.sourceText ?? entry.sourceText,
  startTime: source.startTime ?? entry.startTime,
  endTime: source.endTime ?? entry.endTime,
  translations: new Map(),
})

/** Paragraphs that have no translation at all form no group. */
export function groupMultiTargetParagraphs({
  paragraphs,
  translations,
}: RecordTranscript): DisplayParagraph[] {
  const sources = new Map(paragraphs.map((one) => [one.paragraphOrder, one]))
  sources.delete(undefined)
  const groups = new Map<string, DisplayParagraph>()
  for (const entry of translations) {
    const source = sources.get(entry.paragraphOrder)
    const key = groupKey(entry, source)
    const group = groups.get(key) ?? { ...startGroup(entry, source), source }
    groups.set(key, group)
    const language = entry.targetLang?.trim()
    if (language && entry.paragraphOrder !== undefined) group.translations!.set(language, entry)
  }
  return [...groups.values()].sort(
    (a, b) => (a.startTime ?? 0) - (b.startTime ?? 0) || (a.endTime ?? 0) - (b.endTime ?? 0),
  )
}
