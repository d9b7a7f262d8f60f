/** The table of keywords that people fill in and hand back, and the reader for all lists of this kind. */

export const KEYWORDS_CSV_HEADER = ['Hot word', 'Target word'] as const

/** The mark in front tells spreadsheets that the text is UTF-8. */
export const buildKeywordsCsvTemplate = (): string => `\uFEFF${KEYWORDS_CSV_HEADER.join(',')}\r\n`

/** Each names a message under `structuredKeywords.fileErrorReasons`. */
export type KeywordsCsvFailure = 'emptyFile' | 'invalidHeader'

export class KeywordsCsvFileError extends Error {
  override readonly name = 'KeywordsCsvFileError'

  constructor(readonly reason: KeywordsCsvFailure) {
    super(reason)
  }
}

/** Never fails: quotes may begin anywhere in a cell, and one that isn't closed runs to the end. */
export function splitCsvRows(text: string, delimiter = ','): string[][] {
  const rows: string[][] = []
  let row: string[] = []
  let cell = ''
  let isQuoted = false
  const endCell = (): void => {
    row.push(cell)
    cell = ''
  }
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!
    if (character === '"') {
      if (isQuoted && text[at + 1] === '"') {
        cell += character
        at++
      } else isQuoted = !isQuoted
    } else if (isQuoted) cell += character
    else if (character === delimiter) endCell()
    else if (character === '\n') {
      endCell()
      rows.push(row)
      row = []
    } else if (character !== '\r') cell += character
  }
  endCell()
  if (row.some(Boolean)) rows.push(row)
  return rows
}
