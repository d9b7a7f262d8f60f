/*
 * Checks the path of keywords from text to entries: stored lists, typed and pasted lists, CSV
 * tables and the bytes of a CSV file. The functions are called directly, without a store or a
 * page. Most tests are tables of input and expected result, so a new edge case is usually one more
 * row.
 */
import { expect, it } from 'vitest'
import { decodeCsv } from './decodeCsv'
import { formatKeywordEntry, mergeKeywordEntries, parseKeywordList, parseStructuredKeyword } from './keywords'
import { explainKeywordFaults, splitKeywords } from './keywordLists'
import { buildKeywordsCsvTemplate, KEYWORDS_CSV_HEADER, parseKeywordsCsv, splitCsvRows } from './keywordsCsv'

it('reads stored keywords back as they were written', () => {
  // Only an equals sign with spaces around it parts a stored pair, and the first one counts: `a=b`
  // stays one hot word, and the target word keeps its own ` = `.
  const entries = [{ hotWord: 'CRM' }, { hotWord: 'ERP', targetWord: '系统 = 1' }, { hotWord: 'a=b' }]
  expect(parseKeywordList(` ${entries.map(formatKeywordEntry).join(' ,, ')},`)).toEqual(entries)
  // With one side missing there is no pair, so the whole text is the hot word.
  expect(parseKeywordList('= x, y =')).toEqual([{ hotWord: '= x' }, { hotWord: 'y =' }])
  expect(parseKeywordList(null)).toEqual([])
})

it.each([
  ['  ', {}],
  [' CRM ', { entry: { hotWord: 'CRM' } }],
  ['CRM= 系统', { entry: { hotWord: 'CRM', targetWord: '系统' } }],
  ['a=b=c', { error: 'invalidFormatMultipleEquals' }],
  ['=', { error: 'invalidFormatMissingLeft' }],
  ['CRM = ', { error: 'invalidFormatMissingRight' }],
])('reads the typed keyword %j', (text, parsed) => {
  expect(parseStructuredKeyword(text)).toEqual(parsed)
})

// Typed text is cut only at commas, so `AC; DC、x` stays one keyword, while the same signs cut a
// pasted list. The paste goes on from the last typed piece: `half` and ` word` become `half word`.
it.each([
  ['', 'a; b；c\td、e, f，g', ['a', 'b', 'c', 'd', 'e', 'f', 'g']],
  ['CRM', '＝系统\r\n\r\n ERP ', ['CRM=系统', 'ERP']],
  ['AC; DC、x, y，half', ' word;z', ['AC; DC、x', 'y', 'half word', 'z']],
])('cuts what was typed, %j, and the pasted list %j', (typed, pasted, pieces) => {
  expect(splitKeywords(typed, pasted)).toEqual(pieces)
})

it('says which keywords of a list are wrong, once for each kind of fault', () => {
  expect(explainKeywordFaults(['a=b', 'c=d=e', '=f', 'g=h=i'])).toEqual([
    expect.stringMatching(/^c=d=e, g=h=i: .*multiple equal signs/),
    expect.stringMatching(/^=f: .*left side/),
  ])
  // A keyword on its own needs no naming, so the reason comes without a label.
  expect(explainKeywordFaults(['=f'])).toEqual([expect.stringMatching(/^Invalid .*left side/)])
})

// Inside quotes, delimiters and line breaks belong to the cell, and a doubled quote stands for
// one. A blank line is a row with one empty cell, an unclosed quote runs to the end, and an empty
// text has no rows.
it.each([
  ['a,"b, ""c""\n",\r\n\nd"e,f"', ',', [['a', 'b, "c"\n', ''], [''], ['de,f']]],
  [
    'a;b\n;\n;',
    ';',
    [
      ['a', 'b'],
      ['', ''],
    ],
  ],
  ['"open,\r', ',', [['open,\r']]],
  ['', ',', []],
])('cuts the table %j into cells', (text, delimiter, rows) => {
  expect(splitCsvRows(text, delimiter)).toEqual(rows)
})

it('hands out a table that it reads itself', () => {
  expect(splitCsvRows(buildKeywordsCsvTemplate().replace('\uFEFF', ''))).toEqual([[...KEYWORDS_CSV_HEADER]])
})

it('merges by the hot word in any case: the first spelling and place stay, the last target word counts', () => {
  // `crm` brings no target word and leaves `kept` alone. ` erp ` brings one, which replaces `old`
  // after trimming. The blank adds nothing, and `sla` adds no second entry beside `SLA`.
  const additions = [
    { hotWord: 'crm' },
    { hotWord: ' erp ', targetWord: ' new ' },
    { hotWord: ' ' },
    { hotWord: 'SLA' },
    { hotWord: 'sla' },
  ]
  expect(mergeKeywordEntries('CRM = kept,ERP = old,crm', additions)).toMatchObject({
    value: 'CRM = kept,ERP = new,SLA',
    duplicateCount: 3,
    updatedCount: 1,
    skippedCount: 2,
  })
})

it.each([
  ['\uFEFF \r\n', 'emptyFile'],
  ['hot word,target word\nCRM,', 'invalidHeader'],
  ['Hot word,Target word,\n', 'invalidHeader'],
  ['PK\u0003\u0004\u0000"\u0000', 'invalidHeader'],
])('refuses the file %j', (text, reason) => {
  expect(() => parseKeywordsCsv(text)).toThrow(reason)
})

it('takes the sound rows of a table, and numbers the others by record', () => {
  // The header is record 1, so these are 2 to 10. The line break inside the first one doesn't
  // shift the numbers, and the empty record 3 still counts. ` , ,` has a cell too many but is
  // blank, so it is skipped and not reported.
  const rows = ['"two\nlines",', '', 'a,b,', ',b', '"a,b",', '?!,', '宁波,…', '+1(800),=42', ' , ,']
  const { entries, errors, skippedEmptyRows } = parseKeywordsCsv(
    buildKeywordsCsvTemplate() + rows.join('\r\n'),
  )
  expect(entries).toEqual([{ hotWord: 'two\nlines' }, { hotWord: '+1(800)', targetWord: '=42' }])
  expect(errors.map(({ row, reason }) => `${row} ${reason}`)).toEqual([
    '4 invalidColumnCount',
    '5 missingHotWord',
    '6 containsComma',
    ...[7, 8].map((row) => `${row} invalidCharacters`),
  ])
  expect(skippedEmptyRows).toBe(2)
})

// UTF-8 is tried first in every language, then the locale's own encodings. The last byte of `café`
// is valid Windows-1252, but in Shift_JIS it lacks its second byte, so `ja-JP` ends with a
// replacement character. A UTF-16 byte order mark decides before the locale does.
it.each([
  ['zh-TW', [0xe4, 0xb8, 0xad], '中'],
  ['zh-TW', [0xa4, 0xa4, 0xa4, 0xe5], '中文'],
  ['zh-CN', [0xd6, 0xd0, 0xce, 0xc4], '中文'],
  ['ru-RU', [0xe4, 0xe0], 'да'],
  ['ja-JP', [0x93, 0xfa, 0x96, 0x7b], '日本'],
  ['en-US', [0x63, 0x61, 0x66, 0xe9], 'café'],
  ['ja-JP', [0x63, 0x61, 0x66, 0xe9], 'caf\uFFFD'],
  ['en-US', [0xff, 0xfe, 0x2d, 0x4e], '中'],
  ['en-US', [0xfe, 0xff, 0x4e, 0x2d], '中'],
])('in %s reads the bytes %j as %s', (locale, bytes, text) => {
  expect(decodeCsv(new Uint8Array(bytes), locale)).toBe(text)
})
