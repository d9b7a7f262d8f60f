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

export function buildParagraphDrafts({
  paragraphs,
  translations,
}: RecordTranscript): Map<string, ParagraphDraft> {
  const drafts = new Map<string, ParagraphDraft>()
  function add(paragraph: TransTaskParagraph, side: DraftSide): void {
    const { paragraphOrder } = paragraph
    const [language = '', original, storedText = ''] =
      side === 'source'
        ? [paragraph.sourceLang, paragraph.sourceTextOriginal, paragraph.sourceText]
        : [paragraph.targetLang, paragraph.targetTextOriginal, paragraph.targetText]
    if (paragraphOrder === undefined) return
    const key = draftKey(paragraph, side)
    const maxLength = paragraphMaxLength(language, original, storedText)
    drafts.set(key, { key, side, paragraphOrder, displayLang: language.trim(), storedText, maxLength })
  }
  for (const paragraph of paragraphs) {
    add(paragraph, 'source')
    if (translations.length === 0) add(paragraph, 'target')
  }
  for (const translation of translations) add(translation, 'translation')
  return drafts
}
