/** What was typed into a title's form and is not saved yet, a bank account maybe. */
import * as v from 'valibot'
import { openDraft } from '@/core/drafts'
import { isSameTitle, layChangesOver, type TitleDraft } from './titleRules'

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

/** `stored` is the form as it is now without anything typed. */
export function openTitleDraft(thing: string, stored: TitleDraft) {
  const draft = openDraft(`invoice-title:${thing}`, { isForTab: true })
  const change = draft.earlier?.changes.title
  const [saw, mine] = [read(change?.from), read(change?.to)]
  const filled = saw && mine ? layChangesOver(stored, saw, mine) : stored
  return {
    /** With what was typed. */
    filled,
    /** When that was, unless it has been saved since. */
    changedAt: isSameTitle(filled, stored) ? null : (draft.earlier?.changedAt ?? null),
    keep(from: TitleDraft, to: TitleDraft): void {
      const title = { from: JSON.stringify(from), to: JSON.stringify(to) }
      draft.keep(isSameTitle(from, to) ? {} : { title })
    },
    clear: draft.clear,
  }
}

export type KeptTitle = ReturnType<typeof openTitleDraft>
