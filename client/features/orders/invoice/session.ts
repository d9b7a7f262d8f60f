import type { Ref } from 'vue'
import type { InvoiceAccountType } from '@shared/service/invoices'
import type { IsCurrent } from '@shared/util/latest'

export type InvoiceView =
  | 'select'
  | 'form'
  | 'headerPicker'
  | 'addHeader'
  | 'editHeader'
  | 'success'
  | 'history'

/** What all parts of the invoice dialog share. */
export interface InvoiceSession {
  view: Ref<InvoiceView>
  accountType(): InvoiceAccountType
  /** Names whose invoices these are, among those of one account. */
  owner(): string
  /** Turns false once the dialog opens, closes, or belongs to somebody else. */
  hold(): IsCurrent
}
