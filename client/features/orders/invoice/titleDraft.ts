/** What was typed into a title's form and is not saved yet. */
import * as v from 'valibot'
import { openDraft } from '@/core/drafts'
import type { TitleDraft } from './titleRules'

const storedTitle = v.pipe(
  v.string(),
  v.parseJson(),
  v.object({
    buyerKind: v.nullable(v.picklist(['individual', 'enterprise', 'government'])),
    headerType: v.picklist(['personal', 'enterprise']),
    invoiceType: v.picklist(['normal', 'vat']),
    name: v.string(),
    taxNumber: v.string(),
    bank: v.string(),
    bankAccount: v.string(),
    address: v.string(),
    phone: v.string(),
    isDefault: v.boolean(),
  }),
)

/** `blank` is the form as it was before anybody typed. */
export function openTitleDraft(thing: string, blank: TitleDraft) {
  const draft = openDraft(`invoice-title:${thing}`)
  const from = JSON.stringify(blank)
  const stored = v.safeParse(storedTitle, draft.earlier?.changes.title?.to)
  return {
    earlier: stored.success && draft.earlier ? { ...draft.earlier, title: stored.output } : null,
    keep(title: TitleDraft): void {
      const to = JSON.stringify(title)
      draft.keep(to === from ? {} : { title: { from, to } })
    },
    clear: draft.clear,
  }
}

export type KeptTitle = ReturnType<typeof openTitleDraft>
