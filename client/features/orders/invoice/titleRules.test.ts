/*
 * Feeds tables of small changes to the pure functions of titleRules, each laid over one complete
 * company title, so that a row shows only what matters to it. First single drafts are judged and
 * tidied, then two edits that both began from COMPANY are laid over each other.
 */
import { expect, it } from 'vitest'
import {
  BLANK_INVOICE_TITLE,
  findTitleFaults,
  isTitleComplete,
  layChangesOver,
  tidyTitle,
  type TitleDraft,
  withHeaderType,
} from './titleRules'

/**
 * The number has the 18 characters that the format asks for and the buyer kind comes from the
 * blank title, so no case starts out incomplete.
 */
const COMPANY: TitleDraft = { ...BLANK_INVOICE_TITLE, name: 'Harbour', taxNumber: '91310000MA1FL8XW2K' }
const VAT = {
  invoiceType: 'vat',
  bank: 'Bank',
  bankAccount: '12345678',
  address: 'Quay 1',
  phone: '021555',
} as const

// A missing value only makes a title incomplete, a malformed one is a fault as well: the account
// of seven digits is one short of the minimum.
it.each<[string, Partial<TitleDraft>, string[], boolean]>([
  ['a tax number in lower case', { taxNumber: ' 91310000ma1fl8xw2k' }, [], true],
  ['no tax number', { taxNumber: '' }, [], false],
  ['a tax number with an O', { taxNumber: '9131OOOOMA1FL8XW2K' }, ['taxNumber'], false],
  ['a blank name', { name: ' ' }, [], false],
  [
    'a short account and a phone with a dash',
    { bankAccount: '1234567', phone: '021-555' },
    ['bankAccount', 'phone'],
    false,
  ],
  ['all that special VAT needs', VAT, [], true],
  ['special VAT without an address', { ...VAT, address: ' ' }, [], false],
  [
    'an agency’s own kind of number',
    { headerType: 'personal', buyerKind: 'government', taxNumber: 'G-1' },
    [],
    true,
  ],
  ['no buyer kind', { headerType: 'personal', buyerKind: null }, [], false],
])('judges a title with %s', (_name, change, faults, isComplete) => {
  const title = { ...COMPANY, ...change }
  expect([Object.keys(findTitleFaults(title)), isTitleComplete(title)]).toEqual([faults, isComplete])
})

it('saves nothing that a person’s form doesn’t show', () => {
  const person = withHeaderType({ ...COMPANY, ...VAT }, 'personal')
  expect(person).toMatchObject({ invoiceType: 'normal', address: '', phone: '', bankAccount: '12345678' })
  // Laid back over the person, these have to be dropped by tidyTitle itself, whatever the form did
  // before.
  const leftOver = { buyerKind: 'individual', taxNumber: 'G-1', invoiceType: 'vat' } as const
  expect(tidyTitle({ ...person, ...leftOver })).toMatchObject({ taxNumber: '', invoiceType: 'normal' })
})

const PERSON: TitleDraft = { ...withHeaderType(COMPANY, 'personal'), buyerKind: 'individual', name: 'Ada' }
const OTHER_NUMBER = { taxNumber: '91310000MA1FL8XW3K' }

// Name, buyer kind, header type and tax number move together: whoever changes the name also brings
// back the number they saw, even over a newer one.
it.each<[string, Partial<TitleDraft>, Partial<TitleDraft>, Partial<TitleDraft>]>([
  [
    'one text',
    { address: 'Quay 1' },
    { address: 'Quay 2', phone: '021555' },
    { address: 'Quay 1', phone: '021555' },
  ],
  [
    'a name over another number',
    { name: 'Port' },
    OTHER_NUMBER,
    { name: 'Port', taxNumber: COMPANY.taxNumber },
  ],
  ['a bank over another buyer', { bank: 'Bank' }, PERSON, { ...PERSON, bank: 'Bank' }],
  ['a person over another number', PERSON, { ...OTHER_NUMBER, bank: 'Bank' }, { ...PERSON, bank: 'Bank' }],
  [
    'a company that becomes a person while its address is added',
    withHeaderType(COMPANY, 'personal'),
    { address: 'Quay 9' },
    withHeaderType(COMPANY, 'personal'),
  ],
])('lets the later change stand and mixes no two buyers: %s', (_name, mine, theirs, result) => {
  const newest = { ...COMPANY, ...theirs }
  expect(layChangesOver(newest, COMPANY, { ...COMPANY, ...mine })).toEqual({ ...newest, ...result })
})
