/** The table of keywords that people fill in and hand back, and the reader for all lists of this kind. */
import type { KeywordEntry } from '../api/aiConfigApi'
import { keywordContainsComma } from './keywords'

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

/** Each names a message under `structuredKeywords.rowErrorReasons`. */
export type KeywordRowFailure =
  | 'invalidColumnCount'
  | 'missingHotWord'
  | 'containsComma'
  | 'invalidCharacters'

export interface KeywordsCsvResult {
  entries: KeywordEntry[]
  /** Rows count records, not lines; the header is row 1. */
  errors: { row: number; reason: KeywordRowFailure }[]
  skippedEmptyRows: number
}

const LETTER_OR_NUMBER = /[\p{L}\p{N}]/u

function findRowFailure(cells: readonly string[]): KeywordRowFailure | undefined {
  if (cells.length !== KEYWORDS_CSV_HEADER.length) return 'invalidColumnCount'
  if (!cells[0]) return 'missingHotWord'
  if (cells.some(keywordContainsComma)) return 'containsComma'
  return cells.every((cell) => !cell || LETTER_OR_NUMBER.test(cell)) ? undefined : 'invalidCharacters'
}

const isHeader = (cells: readonly string[]): boolean =>
  cells.length === KEYWORDS_CSV_HEADER.length && KEYWORDS_CSV_HEADER.every((name, at) => cells[at] === name)

/** Duplicates stay in. Throws `KeywordsCsvFileError` for a text that is no table of keywords. */
export function parseKeywordsCsv(text: string): KeywordsCsvResult {
  const content = text.replace(/^\uFEFF/, '')
  const [header, ...rows] = content.trim() ? splitCsvRows(content) : []
  if (!header) throw new KeywordsCsvFileError('emptyFile')
  if (!isHeader(header)) throw new KeywordsCsvFileError('invalidHeader')

  const result: KeywordsCsvResult = { entries: [], errors: [], skippedEmptyRows: 0 }
  for (const [index, row] of rows.entries()) {
    const cells = row.map((cell) => cell.trim())
    const [hotWord = '', targetWord] = cells
    const reason = findRowFailure(cells)
    if (!cells.some(Boolean)) result.skippedEmptyRows += 1
    else if (reason) result.errors.push({ row: index + 2, reason })
    else result.entries.push(targetWord ? { hotWord, targetWord } : { hotWord })
  }
  return result
}
