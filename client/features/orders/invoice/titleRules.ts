/** An invoice title is the buyer as the invoice names them: its shape, its checks and what is sent of it. */
import { type BuyerKind, type InvoiceTitle, InvoiceTitleType, InvoiceType } from '@shared/service/invoices'
import type { MessageKey } from '@/locales'

const TAX_NUMBER = /^[0-9A-HJ-NPQRTUWXY]{18}$/
const BANK_ACCOUNT = /^[0-9]{8,30}$/
const COMPANY_PHONE = /^[0-9]{3,50}$/

export interface TitleTypes {
  headerType: 'personal' | 'enterprise'
  invoiceType: 'normal' | 'vat'
}

export interface TitleDraft extends TitleTypes {
  buyerKind: BuyerKind | null
  name: string
  taxNumber: string
  bank: string
  bankAccount: string
  address: string
  phone: string
  isDefault: boolean
}

export interface InvoiceTitleEntry extends TitleDraft {
  id: InvoiceTitle['id']
}

export const BLANK_INVOICE_TITLE: Readonly<TitleDraft> = {
  buyerKind: 'enterprise',
  name: '',
  headerType: 'enterprise',
  invoiceType: 'normal',
  taxNumber: '',
  bank: '',
  bankAccount: '',
  address: '',
  phone: '',
  isDefault: false,
}

export const HEADER_TYPE_KEYS: Record<TitleTypes['headerType'], MessageKey> = {
  personal: 'invoice.selfService.personalTitle',
  enterprise: 'invoice.selfService.enterpriseTitle',
}
export const INVOICE_TYPE_KEYS: Record<TitleTypes['invoiceType'], MessageKey> = {
  normal: 'invoice.selfService.normalInvoice',
  vat: 'invoice.selfService.specialVatInvoice',
}

export const invoiceTypeOf = (code: number | undefined): TitleTypes['invoiceType'] =>
  code === InvoiceType.SPECIAL_VAT ? 'vat' : 'normal'

export const toTitleEntry = (title: InvoiceTitle): InvoiceTitleEntry => ({
  id: title.id,
  buyerKind: title.buyerKind ?? (title.titleType === InvoiceTitleType.ENTERPRISE ? 'enterprise' : null),
  name: title.invoiceTitle,
  headerType: title.titleType === InvoiceTitleType.PERSONAL ? 'personal' : 'enterprise',
  invoiceType: invoiceTypeOf(title.invoiceType),
  taxNumber: title.invoiceTaxNo ?? '',
  bank: title.bankName ?? '',
  bankAccount: title.bankAccount ?? '',
  address: title.companyAddress ?? '',
  phone: title.companyPhone ?? '',
  isDefault: title.defaultFlag,
})

/** The title in the service's words; an empty text is left out. */
export const buyerFields = (title: TitleDraft, buyerKind: BuyerKind) => ({
  buyerKind,
  invoiceType: title.invoiceType === 'vat' ? InvoiceType.SPECIAL_VAT : InvoiceType.NORMAL,
  titleType: title.headerType === 'enterprise' ? InvoiceTitleType.ENTERPRISE : InvoiceTitleType.PERSONAL,
  invoiceTitle: title.name,
  invoiceTaxNo: title.taxNumber || undefined,
  bankName: title.bank || undefined,
  bankAccount: title.bankAccount || undefined,
  companyAddress: title.address || undefined,
  companyPhone: title.phone || undefined,
})

export const isSpecialVat = (title: TitleTypes): boolean =>
  title.headerType === 'enterprise' && title.invoiceType === 'vat'

export const hasTaxNumber = (title: TitleDraft): boolean =>
  title.headerType === 'enterprise' || title.buyerKind === 'government'

/** A person's buyer kind has to be asked for, and what only a company has is dropped. */
export const withHeaderType = (title: TitleDraft, headerType: TitleTypes['headerType']): TitleDraft =>
  headerType === 'enterprise'
    ? { ...title, headerType, buyerKind: 'enterprise' }
    : { ...title, headerType, buyerKind: null, invoiceType: 'normal', taxNumber: '', address: '', phone: '' }

/** As it is saved. Bank account and phone stay as typed. */
export const tidyTitle = (title: TitleDraft): TitleDraft => ({
  ...title,
  invoiceType: isSpecialVat(title) ? 'vat' : 'normal',
  name: title.name.trim(),
  taxNumber: hasTaxNumber(title) ? title.taxNumber.trim().toUpperCase() : '',
  bank: title.bank.trim(),
  address: title.address.trim(),
})

const FIELDS = Object.keys(BLANK_INVOICE_TITLE) as (keyof TitleDraft)[]
/** They say together who the buyer is, so they count as one. */
const BUYER_FIELDS: typeof FIELDS = ['name', 'buyerKind', 'headerType', 'taxNumber']

export const isSameTitle = (one: TitleDraft, other: TitleDraft): boolean =>
  FIELDS.every((field) => one[field] === other[field])

/** What somebody has changed in the title that they `saw`, over the newest one. */
export function layChangesOver(newest: TitleDraft, saw: TitleDraft, mine: TitleDraft): TitleDraft {
  const isChanged = (field: keyof TitleDraft): boolean => mine[field] !== saw[field]
  const isOtherBuyer = BUYER_FIELDS.some(isChanged)
  const changed = FIELDS.filter((field) => (BUYER_FIELDS.includes(field) ? isOtherBuyer : isChanged(field)))
  // What only a company has may have been added meanwhile.
  const isOtherType = isOtherBuyer && mine.headerType !== newest.headerType
  const base = isOtherType ? withHeaderType(newest, mine.headerType) : newest
  return { ...base, ...Object.fromEntries(changed.map((field) => [field, mine[field]])) }
}

export type TitleFaults = Partial<Record<'taxNumber' | 'bankAccount' | 'phone', MessageKey>>

/** What breaks a format. A value that is merely missing is no fault. */
export function findTitleFaults(draft: TitleDraft): TitleFaults {
  const { headerType, taxNumber, bankAccount, phone } = tidyTitle(draft)
  const faults: TitleFaults = {}
  if (headerType === 'enterprise' && taxNumber && !TAX_NUMBER.test(taxNumber)) {
    faults.taxNumber = 'invoice.selfService.taxNoInvalid'
  }
  if (bankAccount && !BANK_ACCOUNT.test(bankAccount))
    faults.bankAccount = 'invoice.selfService.bankAccountInvalid'
  if (phone && !COMPANY_PHONE.test(phone)) faults.phone = 'invoice.selfService.companyPhoneInvalid'
  return faults
}

export function isTitleComplete(draft: TitleDraft): boolean {
  const title = tidyTitle(draft)
  const required = [title.buyerKind, title.name]
  if (title.headerType === 'enterprise') required.push(title.taxNumber)
  if (isSpecialVat(title)) required.push(title.bank, title.bankAccount, title.address, title.phone)
  return required.every(Boolean) && Object.keys(findTitleFaults(draft)).length === 0
}
