/*
 * Checks the way from pasted text or a CSV file to sorted recipients. Parsing yields raw entries,
 * or null where the column is unclear; classifying strips what surrounds an address and sorts the
 * entries into accepted, duplicate and invalid. The last test picks from the invalid ones those
 * worth correcting.
 */
import { expect, it } from 'vitest'
import {
  classifyInviteRecipients,
  isMistypedRecipient,
  isValidInviteRecipient,
  parseInviteRecipients,
} from './recipients'

// Empty strings are kept at this stage: the row "Bo" has no second cell and gives one. Classifying
// drops them later.
it.each([
  ['one line of addresses', 'paste', 'a@b.co, c@d.co；e@f.co', ['a@b.co', ' c@d.co', 'e@f.co']],
  ['the same as a file', 'csv', 'a@b.co,c@d.co', null],
  ['names beside addresses, without a header', 'paste', 'a@b.co,Ann\nc@d.co,Cy', null],
  ['the column with the header', 'csv', '\uFEFFName, E-Mail\r\n"Lee, Ann",a@b.co\rBo', ['a@b.co', '']],
  ['two such columns', 'csv', 'Email,Phone\na@b.co,1', null],
  ['semicolons', 'csv', '姓名;邮箱\nAnn;a@b.co', ['a@b.co']],
  ['commas before semicolons', 'csv', 'x;y,Email\n1;2,a@b.co', ['a@b.co']],
  ['cells copied from a sheet', 'paste', 'Name, first\tEmail\nLee, Ann\ta@b.co', ['a@b.co']],
  [
    'what a mail program copies',
    'paste',
    '"Lee, Ann" <ann@b.co>, bo@b.co; Cy, Di <di@b.co>\n13800138000, Ed <ed@b.co>;',
    ['ann@b.co', '', ' bo@b.co', 'di@b.co', '', '13800138000', 'ed@b.co', '', ''],
  ],
  ['a picture', 'csv', '\x89PNG\r\n\x1A\n\0\0\0\rIHDR', null],
  ['blanks', 'csv', ' \n ', []],
] as const)('reads %s', (_name, mode, text, entries) => {
  expect(parseInviteRecipients(text, mode)).toEqual(entries)
})

// A dot counts just inside the domain, so "b." and ".b" both fail. A phone number needs a second
// digit from 3 to 9.
it.each([
  ['名@例.中国', false, true],
  ['a@b.', false, false],
  ['a@.b', false, false],
  ['a@b@c.d', false, false],
  ['a\u3000b@c.d', false, false],
  ['13800138000', false, false],
  ['13800138000', true, true],
  ['12800138000', true, false],
])('judges %s (phone numbers: %s)', (text, allowPhone, isValid) => {
  expect(isValidInviteRecipient(text, allowPhone)).toBe(isValid)
})

// An entry is split at spaces if every word, once stripped, is valid by itself; otherwise it stays
// whole.
it.each([
  ['Bo <bo@b.co>', 'bo@b.co'],
  [' <bo@b.co> ', 'bo@b.co'],
  ['mailto:bo@b.co', 'bo@b.co'],
  ['13800138000', '13800138000'],
  ["'bo@b.co' <bo@b.co>", 'bo@b.co'],
  ['"Ann@old.co, Ann" <ann@b.co>', 'ann@b.co'],
  ['ann@b.co Bo Lind <bo@b.co>', 'ann@b.co', 'bo@b.co'],
  ['Bo <bo@b.co> ann@b.co', 'bo@b.co', 'ann@b.co'],
  ['ann@b.co 13800138000', 'ann@b.co', '13800138000'],
  ['13800138000 Bo <bo@b.co>', '13800138000', 'bo@b.co'],
  ['"bo@b.co"', 'bo@b.co'],
  ['“bo@b.co”', 'bo@b.co'],
  ['["bo@b.co"', 'bo@b.co'],
  ['(bo@b.co).', 'bo@b.co'],
  ['• _bo+1@b.co', '_bo+1@b.co'],
  ['{bo}@b.co', '{bo}@b.co'],
  ["'bo'@b.co", "'bo'@b.co"],
  ["['bo@b.co']", 'bo@b.co'],
  ['**bo@b.co**', 'bo@b.co'],
  ['\u202Abo@b\u200B.co\u202C', 'bo@b.co'],
  ['"ann@b.co" "bo@b.co"', 'ann@b.co', 'bo@b.co'],
])('takes %j as %s', (entry, ...recipients) => {
  expect(classifyInviteRecipients([entry], [], true)).toEqual({
    accepted: recipients,
    duplicates: [],
    invalid: [],
  })
})

it('makes no address of a part of one', () => {
  const entries = [
    'bo lind@b.co',
    'ann@b.co bo@b',
    'ann@b.c o',
    'Lee, Ann',
    'bo@',
    '{"to":"bo@b.co"}',
    'bo@b.co?subject=Hi',
    'j\uFFFDrg@b.co',
    '田中（bo@b.co）',
    '田中「bo@b.co」',
    '邮箱：bo@b.co',
    '@',
  ]
  expect(classifyInviteRecipients(entries, [], false)).toEqual({
    accepted: [],
    duplicates: [],
    invalid: entries,
  })
})

it('sorts entries whatever their case, and is not held up by a hostile one', () => {
  // Long enough that a pattern taking quadratic time on dots would run into the test's time limit.
  const dots = '.'.repeat(400_000)
  const hostile = [`a@${dots}@`, dots, `a${dots} b`]
  expect(
    classifyInviteRecipients([' New@b.co', 'OLD@b.co', 'new@B.co', '', ...hostile], ['old@B.co'], false),
  ).toEqual({
    accepted: ['New@b.co'],
    duplicates: ['OLD@b.co', 'new@B.co'],
    invalid: hostile,
  })
})

// An @ or a dot before a word character suggests an address, five digits in near succession a
// number. The single digit in "2nd" is too little.
it.each([
  ['an address', false, ['bo@b', 'cy.b.co']],
  ['an address or a number', true, ['bo@b', 'cy.b.co', '1380013800', '+86 138-0013 8001']],
])('keeps for correction what was meant as %s, and drops the rest of a list', (_what, allowPhone, kept) => {
  const invalid = [
    'Cy Young',
    'bo@b',
    'E-Mail',
    'cy.b.co',
    '1380013800',
    '+86 138-0013 8001',
    'Sales, 2nd floor',
  ]
  expect(invalid.filter((entry) => isMistypedRecipient(entry, allowPhone))).toEqual(kept)
})
