/** Lists of keywords as people type and paste them. */
import { TYPED_COMMA } from '@/kit/fields'
import { t } from '@/locales'
import { type KeywordFormatError, parseStructuredKeyword } from './keywords'

/** Between the keywords of a pasted list: other programs have them in lines and cells too. */
export const KEYWORD_SEPARATORS = /[,，、;；\t\r\n]/
const SHOWN_FAULTS_LENGTH = 80

/** A pasted list goes on from what was `typed`. Chinese and Japanese keyboards type a wide equals sign. */
export const splitKeywords = (typed: string, pasted = ''): string[] =>
  (typed + pasted.split(KEYWORD_SEPARATORS).join(','))
    .replaceAll('＝', '=')
    .split(TYPED_COMMA)
    .map((piece) => piece.trim())
    .filter(Boolean)

/** Says which texts of a list are meant. */
export function nameFaulty(texts: readonly string[], reason: string): string {
  const list = texts.join(', ')
  const label = list.length > SHOWN_FAULTS_LENGTH ? `${list.slice(0, SHOWN_FAULTS_LENGTH)}…` : list
  return t('common.labelled', { label, value: reason })
}

/** For each kind of fault, which keywords of the list have it. */
export function explainKeywordFaults(pieces: readonly string[]): string[] {
  const faulty = new Map<KeywordFormatError, string[]>()
  for (const piece of pieces) {
    const { error } = parseStructuredKeyword(piece)
    if (error) faulty.set(error, [...(faulty.get(error) ?? []), piece.trim()])
  }
  return [...faulty].map(([error, texts]) => {
    const reason = t(`aiAssistant.${error}`)
    return pieces.length === 1 ? reason : nameFaulty(texts, reason)
  })
}
