/** What was typed into a title's form and is not saved yet. */
import * as v from 'valibot'
import { type Change, openDraft } from '@/core/drafts'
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

type StoredTitle = v.InferOutput<typeof storedTitle>

function read(text?: string): StoredTitle | null {
  const stored = v.safeParse(storedTitle, text)
  return stored.success ? stored.output : null
}

/** The fields that were changed. Somebody else may have corrected the others since. */
function readTyped(change?: Change): Partial<StoredTitle> | null {
  const [from, to] = [read(change?.from), read(change?.to)]
  if (!from || !to) return null
  return Object.fromEntries(
    Object.entries(to).filter(([field, value]) => value !== from[field as keyof StoredTitle]),
  )
}

/** `blank` is the form as it is now without anything typed. */
export function openTitleDraft(thing: string, blank: TitleDraft) {
  const draft = openDraft(`invoice-title:${thing}`)
  const from = JSON.stringify(blank)
  const typed = readTyped(draft.earlier?.changes.title)
  return {
    earlier: typed && draft.earlier ? { ...draft.earlier, title: { ...blank, ...typed } } : null,
    keep(title: TitleDraft): void {
      const to = JSON.stringify(title)
      draft.keep(to === from ? {} : { title: { from, to } })
    },
    clear: draft.clear,
  }
}

export type KeptTitle = ReturnType<typeof openTitleDraft>
