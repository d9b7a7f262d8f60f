import { computed, ref, shallowRef, watch } from 'vue'
import type { BuyerKind } from '@shared/service/invoices'
import { useAuthStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { invoiceApi } from './invoiceApi'
import type { InvoiceSession } from './session'
import { type KeptTitle, openTitleDraft } from './titleDraft'
import {
  BLANK_INVOICE_TITLE,
  buyerFields,
  findTitleFaults,
  type InvoiceTitleEntry,
  isTitleComplete,
  rebaseTitle,
  tidyTitle,
  type TitleDraft,
  type TitleFaults,
  toTitleEntry,
  withHeaderType,
} from './titleRules'
import type { Titles } from './titles'

/** The inputs that the service may refuse, and what they hold. */
const REFUSABLE = { bankAccount: 'bankAccount', companyPhone: 'phone' } as const
export type TitleInputName = keyof typeof REFUSABLE

/** The working copy of a new or a saved title. */
export function createTitleEditor(session: InvoiceSession, titles: Titles) {
  const { view } = session
  const draft = ref<TitleDraft>({ ...BLANK_INVOICE_TITLE })
  const edited = shallowRef<InvoiceTitleEntry | null>(null)
  /** When the entries were typed that an earlier visit left unsaved. */
  const resumedFrom = ref<number | null>(null)
  const returnsTo = ref<'form' | 'headerPicker'>('headerPicker')
  /** The input that the service has refused; it takes the focus. */
  const refusedInput = ref<TitleInputName>()
  const saving = ref(false)
  const faults = computed(() => ({ ...findRefusal(), ...findTitleFaults(draft.value) }))
  const isComplete = computed(() => isTitleComplete(draft.value))

  let blank: TitleDraft = draft.value
  let kept: KeptTitle | undefined

  /** What the service has refused is wrong until it is changed, though our own rules take it. */
  function findRefusal(): TitleFaults {
    const input = refusedInput.value
    const field = input && REFUSABLE[input]
    return field && draft.value[field] === blank[field]
      ? { [field]: `invoice.selfService.${input}Invalid` }
      : {}
  }

  function fill(title: TitleDraft): void {
    blank = title
    const thing = edited.value?.id ?? `new-${title.headerType}`
    kept = openTitleDraft(`${session.owner()}:${thing}`, title)
    resumedFrom.value = kept.earlier?.changedAt ?? null
    draft.value = { ...(kept.earlier?.title ?? title) }
  }

  function discard(): void {
    resumedFrom.value = null
    draft.value = { ...blank }
  }
  // At once: the dialog may be left before anything else runs.
  watch(draft, (title) => kept?.keep(title), { deep: true, flush: 'sync' })

  function edit(title: InvoiceTitleEntry, back: typeof returnsTo.value, input?: TitleInputName): void {
    edited.value = title
    returnsTo.value = back
    refusedInput.value = input
    const { id: _id, ...fields } = title
    fill(fields)
    view.value = 'editHeader'
  }

  watch(
    view,
    (shown) => {
      if (shown !== 'addHeader') return
      const { headerType, invoiceType } = titles.types
      edited.value = null
      fill({ ...withHeaderType(BLANK_INVOICE_TITLE, headerType), invoiceType })
      refusedInput.value = undefined
      returnsTo.value = 'form'
    },
    { flush: 'sync' },
  )

  const whose = (): string => [useAuthStore().identityKey, session.owner()].join(':')

  async function readNewest(old: InvoiceTitleEntry): Promise<InvoiceTitleEntry> {
    const all = await invoiceApi.getTitles(session.accountType())
    const newest = all.find(({ id }) => id === old.id)
    // The service says best why one that is gone can't be saved.
    return newest ? toTitleEntry(newest) : old
  }

  async function send(
    title: TitleDraft,
    buyerKind: BuyerKind,
    id?: InvoiceTitleEntry['id'],
  ): Promise<InvoiceTitleEntry> {
    const body = {
      ...buyerFields(title, buyerKind),
      accountType: session.accountType(),
      defaultFlag: title.isDefault,
    }
    const saved = await (id === undefined ? invoiceApi.createTitle(body) : invoiceApi.updateTitle(id, body))
    return toTitleEntry({ ...saved, buyerKind: saved.buyerKind ?? buyerKind })
  }

  async function save(): Promise<void> {
    if (saving.value || !isComplete.value) return
    const [isCurrent, owner, typed] = [session.hold(), whose(), kept]
    const [old, from, to] = [edited.value, blank, { ...draft.value }]
    saving.value = true
    try {
      const newest = old && (await readNewest(old))
      if (whose() !== owner) return
      const title = tidyTitle(newest ? rebaseTitle(newest, from, to) : to)
      if (!title.buyerKind || !isTitleComplete(title)) {
        // Somebody else has taken out what this title needs now. The form shows what is missing.
        if (newest && isCurrent() && kept === typed) edit(newest, returnsTo.value)
        return
      }
      const saved = await send(title, title.buyerKind, newest?.id)
      typed?.clear()
      if (!isCurrent()) return
      kept = undefined
      titles.adopt(saved)
      toast.success(t('invoice.selfService.titleSaved'))
      view.value = returnsTo.value
    } catch (error) {
      // The shared client has told the user.
      console.warn('[Invoice] the title was not saved:', error)
    } finally {
      if (isCurrent()) saving.value = false
    }
  }

  return {
    draft,
    edited,
    resumedFrom,
    returnsTo,
    refusedInput,
    saving,
    faults,
    isComplete,
    edit,
    discard,
    save,
  }
}

export type TitleEditor = ReturnType<typeof createTitleEditor>
