import { expect, it } from 'vitest'
import {
  BLANK_INVOICE_TITLE,
  findTitleFaults,
  isTitleComplete,
  tidyTitle,
  type TitleDraft,
  withHeaderType,
} from './titleRules'

const COMPANY: TitleDraft = { ...BLANK_INVOICE_TITLE, name: 'Harbour', taxNumber: '91310000MA1FL8XW2K' }
const VAT = {
  invoiceType: 'vat',
  bank: 'Bank',
  bankAccount: '12345678',
  address: 'Quay 1',
  phone: '021555',
} as const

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
  expect(tidyTitle({ ...person, buyerKind: 'individual', taxNumber: 'G-1' }).taxNumber).toBe('')
})
