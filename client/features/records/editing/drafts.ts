/** The texts of a record that can be corrected, and how long each may become. */
import type { TransTaskParagraph } from '@shared/service/records'
import type { RecordTranscript } from '../detail/paragraphs'

const LONGEST_PARAGRAPH = 10_000

/** `translation` is one of several target languages, `target` the only one. */
export type DraftSide = 'source' | 'target' | 'translation'

export interface ParagraphDraft {
  key: string
  side: DraftSide
  paragraphOrder: number
  displayLang: string
  /** As the service has it, which may be another Chinese script than the one shown. */
  storedText: string
  maxLength: number
}

export function paragraphMaxLength(language = '', originalText = '', currentText = ''): number {
  const [floor, extra] = /^(?:zh|ja|ko)/i.test(language.trim()) ? [150, 50] : [450, 150]
  const base = originalText.trim() ? originalText : currentText
  return Math.min(LONGEST_PARAGRAPH, Math.max(floor, base.length + extra, currentText.length))
}

export function draftKey({ paragraphOrder, targetLang }: TransTaskParagraph, side: DraftSide): string {
  return side === 'translation'
    ? `target:${paragraphOrder}:${targetLang?.trim()}`
    : `${side}:${paragraphOrder}`
}

/** None for a paragraph that an edit cannot name. */
export function draftOf(paragraph: TransTaskParagraph, side: DraftSide): ParagraphDraft | undefined {
  const { paragraphOrder } = paragraph
  if (paragraphOrder === undefined) return undefined
  const [language = '', original, storedText = ''] =
    side === 'source'
      ? [paragraph.sourceLang, paragraph.sourceTextOriginal, paragraph.sourceText]
      : [paragraph.targetLang, paragraph.targetTextOriginal, paragraph.targetText]
  const key = draftKey(paragraph, side)
  const maxLength = paragraphMaxLength(language, original, storedText)
  return { key, side, paragraphOrder, displayLang: language.trim(), storedText, maxLength }
}

/** Of the whole record, for saving. The rows in view make their own, so that Edit opens at once. */
export function buildParagraphDrafts({
  paragraphs,
  translations,
}: RecordTranscript): Map<string, ParagraphDraft> {
  const drafts = new Map<string, ParagraphDraft>()
  function add(paragraph: TransTaskParagraph, side: DraftSide): void {
    const draft = draftOf(paragraph, side)
    if (draft) drafts.set(draft.key, draft)
  }
  for (const paragraph of paragraphs) {
    add(paragraph, 'source')
    if (translations.length === 0) add(paragraph, 'target')
  }
  for (const translation of translations) add(translation, 'translation')
  return drafts
}
