/** Lists of keywords as people type and paste them. */
import { t } from '@/locales'
import { type KeywordFormatError, parseStructuredKeyword } from './keywords'

/** While somebody types, a comma of either width ends a keyword. */
export const TYPED_KEYWORD_BREAK = /[,，]/
/** A list from another program has its keywords in lines or cells, or one of these signs between them. */
const PASTED_KEYWORD_BREAK = /[,，、;；\t\r\n]/
const SHOWN_FAULTS_LENGTH = 80

export const isKeywordList = (text: string): boolean => PASTED_KEYWORD_BREAK.test(text.trim())

/** Chinese and Japanese keyboards type a wide equals sign. */
export function splitKeywords(text: string, isPasted = false): string[] {
  return text
    .replaceAll('＝', '=')
    .split(isPasted ? PASTED_KEYWORD_BREAK : TYPED_KEYWORD_BREAK)
    .map((piece) => piece.trim())
    .filter(Boolean)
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
    if (pieces.length === 1) return reason
    const list = texts.join(', ')
    const label = list.length > SHOWN_FAULTS_LENGTH ? `${list.slice(0, SHOWN_FAULTS_LENGTH)}…` : list
    return t('common.labelled', { label, value: reason })
  })
}
