/** What was typed into a title's form and is not saved yet. */
import * as v from 'valibot'
import { type Change, openDraft } from '@/core/drafts'
import { rebaseTitle, type TitleDraft } from './titleRules'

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

function read(text?: string): TitleDraft | null {
  const stored = v.safeParse(storedTitle, text)
  return stored.success ? stored.output : null
}

/** What was typed, over the title as it is now. */
function resume(blank: TitleDraft, change?: Change): TitleDraft | null {
  const [from, to] = [read(change?.from), read(change?.to)]
  return from && to && rebaseTitle(blank, from, to)
}

/** `blank` is the form as it is now without anything typed. */
export function openTitleDraft(thing: string, blank: TitleDraft) {
  const draft = openDraft(`invoice-title:${thing}`)
  const from = JSON.stringify(blank)
  const title = resume(blank, draft.earlier?.changes.title)
  return {
    earlier: title && draft.earlier ? { ...draft.earlier, title } : null,
    keep(title: TitleDraft): void {
      const to = JSON.stringify(title)
      draft.keep(to === from ? {} : { title: { from, to } })
    },
    clear: draft.clear,
  }
}

export type KeptTitle = ReturnType<typeof openTitleDraft>
