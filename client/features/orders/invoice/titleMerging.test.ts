/*
 * Checks how `mergeTitle` brings one person's edit together with what another has saved meanwhile.
 * The edit is given as the title it began from, `saw`, and the title it became, `mine`. In the
 * result, `mine` is the merged title and `newer` holds the other's texts that the user must be
 * asked about.
 */
import { expect, it } from 'vitest'
import { mergeTitle } from './titleMerging'
import { BLANK_INVOICE_TITLE, type TitleDraft, withHeaderType } from './titleRules'

const COMPANY: TitleDraft = { ...BLANK_INVOICE_TITLE, name: 'Harbour', taxNumber: '91310000MA1FL8XW2K' }

it('fits a title to its form when one person changes the type and another the fields', () => {
  const person: TitleDraft = { ...withHeaderType(COMPANY, 'personal'), buyerKind: 'individual' }
  const vat: TitleDraft = {
    ...COMPANY,
    invoiceType: 'vat',
    bank: 'Bank',
    bankAccount: '12345678',
    address: 'Quay 1',
    phone: '021555',
  }
  // The change of type wins whichever side made it. Bank and account come over from the other
  // title, while the remaining fields stay as `person` has them.
  const both = { mine: { ...person, bank: 'Bank', bankAccount: '12345678' }, newer: {} }
  expect(mergeTitle({ saw: COMPANY, mine: vat }, person)).toMatchObject(both)
  expect(mergeTitle({ saw: COMPANY, mine: person }, vat)).toMatchObject(both)
})

// The columns are the own change, the other's change and the expected `newer`. An emptied text
// counts as a new one, and a leading space makes no difference.
it.each<[string, Partial<TitleDraft>, Partial<TitleDraft>, object]>([
  ['both have changed it', { address: 'Quay 1' }, { address: 'Quay 2' }, { address: 'Quay 2' }],
  ['one has emptied it', { name: 'Port' }, { name: '' }, { name: '' }],
  ['both have written the same', { address: ' Quay 1' }, { address: 'Quay 1' }, {}],
  ['each has changed another', { address: 'Quay 1' }, { phone: '021555' }, {}],
])('asks about a text only where there are two new ones: %s', (_name, mine, theirs, newer) => {
  const edit = { saw: COMPANY, mine: { ...COMPANY, ...mine } }
  expect(mergeTitle(edit, { ...COMPANY, ...theirs }).newer).toEqual(newer)
})
