/** What was typed into a title's form and is not saved yet. */
import * as v from 'valibot'
import { openWholeDraft } from '@/core/drafts'
import { type EditedTitle, mergeTitle } from './titleMerging'
import { isSameTitle, type TitleDraft } from './titleRules'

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
export async function openTitleDraft(thing: string, stored: TitleDraft) {
  const draft = await openWholeDraft(`invoice-title:${thing}`)
  const change = draft.earlier?.changes.title
  const [saw, mine] = [read(change?.from), read(change?.to)]
  const merged = saw && mine && mergeTitle({ saw, mine }, stored)
  return {
    /** What was typed, over the title as it is now. It may have been saved since. */
    earlier:
      draft.earlier && merged && !isSameTitle(merged.mine, stored)
        ? { ...merged, changedAt: draft.earlier.changedAt }
        : null,
    keep(edit: EditedTitle): void {
      const [from, to] = [JSON.stringify(edit.saw), JSON.stringify(edit.mine)]
      draft.keep(to === from ? {} : { title: { from, to } })
    },
    clear: draft.clear,
  }
}

export type KeptTitle = Awaited<ReturnType<typeof openTitleDraft>>
