import { computed, ref, shallowRef, watch } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createSavedTitles } from './savedTitles'
import type { InvoiceSession } from './session'
import { type KeptTitle, openTitleDraft } from './titleDraft'
import {
  BLANK_INVOICE_TITLE,
  findTitleFaults,
  type InvoiceTitleEntry,
  isTitleComplete,
  layChangesOver,
  tidyTitle,
  type TitleDraft,
  type TitleFaults,
  type TitleTypes,
  withHeaderType,
} from './titleRules'
import type { Titles } from './titles'

/** The inputs that the service may refuse, and what they hold. */
const REFUSABLE = { bankAccount: 'bankAccount', companyPhone: 'phone' } as const
export type TitleInputName = keyof typeof REFUSABLE

/** The working copy of a new or a saved title. */
export function createTitleEditor(session: InvoiceSession, titles: Titles) {
  const { view } = session
  const saved = createSavedTitles(session)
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

  /** What the edits began from. */
  let saw: TitleDraft = draft.value
  /** The form as it was last filled in for a company. */
  let company: TitleDraft | null = null
  let kept: KeptTitle | undefined

  /** What the service has refused is wrong until it is changed, though our own rules take it. */
  function findRefusal(): TitleFaults {
    const input = refusedInput.value
    const field = input && REFUSABLE[input]
    return field && draft.value[field] === saw[field]
      ? { [field]: `invoice.selfService.${input}Invalid` }
      : {}
  }

  // At once: the dialog may be left before anything else runs.
  watch(draft, (title) => kept?.keep(saw, title), { deep: true, flush: 'sync' })

  function show(title: TitleDraft, stored: TitleDraft): void {
    saw = stored
    draft.value = { ...title }
  }

  /** Opens the form of a saved title or of a new one, with what was left unsaved in it. */
  function open(
    entry: InvoiceTitleEntry | null,
    stored: TitleDraft,
    back: typeof returnsTo.value,
    input?: TitleInputName,
  ): void {
    kept = openTitleDraft(`${session.owner()}:${entry?.id ?? `new-${stored.headerType}`}`, stored)
    edited.value = entry
    returnsTo.value = back
    refusedInput.value = input
    company = stored.headerType === 'enterprise' ? stored : null
    resumedFrom.value = kept.changedAt
    show(kept.filled, stored)
    view.value = entry ? 'editHeader' : 'addHeader'
  }

  function discard(): void {
    resumedFrom.value = null
    draft.value = { ...saw }
  }

  /** Whoever only looks at the other form finds the company's details again. */
  function setHeaderType(type: TitleTypes['headerType']): void {
    if (draft.value.headerType === 'enterprise') company = { ...draft.value }
    const title = withHeaderType(draft.value, type)
    if (type === 'enterprise' && company) {
      const { invoiceType, taxNumber, address, phone } = company
      Object.assign(title, { invoiceType, taxNumber, address, phone })
    }
    draft.value = title
  }

  const edit = (entry: InvoiceTitleEntry, back: typeof returnsTo.value, input?: TitleInputName): void =>
    open(entry, entry, back, input)

  function add(): void {
    const { headerType, invoiceType } = titles.types
    open(null, { ...withHeaderType(BLANK_INVOICE_TITLE, headerType), invoiceType }, 'form')
  }

  async function save(): Promise<void> {
    if (saving.value || !isComplete.value) return
    const [isCurrent, typed, old] = [session.hold(), kept, edited.value]
    saving.value = true
    try {
      const all = await saved.readAll()
      if (!isCurrent()) return
      // The service says best why one that is gone can't be saved.
      const newest = old && (all.find(({ id }) => id === old.id) ?? old)
      const title = tidyTitle(newest ? layChangesOver(newest, saw, draft.value) : draft.value)
      if (!title.buyerKind || !isTitleComplete(title)) {
        // Somebody else has taken out what this title needs now.
        edited.value = newest
        return show(title, newest ?? saw)
      }
      const answer = await (newest
        ? saved.update(title, title.buyerKind, newest.id)
        : saved.add(title, title.buyerKind, all))
      typed?.clear()
      if (!isCurrent()) return
      kept = undefined
      titles.adopt(answer)
      // Another one was the default until now.
      if (answer.isDefault) await titles.load()
      if (!isCurrent()) return
      toast.success(t('invoice.selfService.titleSaved'))
      view.value = returnsTo.value
    } catch (error) {
      // The user has been told.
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
    add,
    edit,
    setHeaderType,
    discard,
    save,
  }
}

export type TitleEditor = ReturnType<typeof createTitleEditor>
