import { computed, ref, shallowRef, watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { createSavedTitles } from './savedTitles'
import type { InvoiceSession } from './session'
import { type KeptTitle, openTitleDraft } from './titleDraft'
import { type EditedTitle, type MergedTitle, mergeTitle, type TitleText } from './titleMerging'
import {
  BLANK_INVOICE_TITLE,
  findTitleFaults,
  type InvoiceTitleEntry,
  isTitleComplete,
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

const fieldsOf = ({ id: _id, ...fields }: InvoiceTitleEntry): TitleDraft => fields

/** The working copy of a new or a saved title. */
export function createTitleEditor(session: InvoiceSession, titles: Titles) {
  const { view } = session
  const saved = createSavedTitles(session)
  const draft = ref<TitleDraft>({ ...BLANK_INVOICE_TITLE })
  /** What somebody else has written since into texts that are being edited here too. */
  const newer = ref<MergedTitle['newer']>({})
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

  const keepDraft = (): void => kept?.keep({ saw, mine: draft.value })
  // At once: the dialog may be left before anything else runs.
  watch(draft, keepDraft, { deep: true, flush: 'sync' })

  function show(title: MergedTitle): void {
    saw = title.saw
    newer.value = title.newer
    draft.value = { ...title.mine }
  }
  const showStored = (title: TitleDraft): void => show({ saw: title, mine: title, newer: {} })

  /** Opens the form of a saved title or of a new one, with what was left unsaved in it. */
  async function open(
    entry: InvoiceTitleEntry | null,
    title: TitleDraft,
    back: typeof returnsTo.value,
    input?: TitleInputName,
  ): Promise<void> {
    const [isCurrent, shown] = [session.hold(), view.value]
    const thing = entry?.id ?? `new-${title.headerType}`
    const own = await openTitleDraft(`${session.owner()}:${thing}`, title)
    if (!isCurrent() || view.value !== shown) return
    kept = own
    edited.value = entry
    returnsTo.value = back
    refusedInput.value = input
    company = title.headerType === 'enterprise' ? title : null
    resumedFrom.value = own.earlier?.changedAt ?? null
    if (own.earlier) show(own.earlier)
    else showStored(title)
    view.value = entry ? 'editHeader' : 'addHeader'
  }

  function discard(): void {
    resumedFrom.value = null
    showStored({ ...saw, ...newer.value })
  }

  function decide(text: TitleText, choice: 'own' | 'newer'): void {
    const { [text]: other, ...undecided } = newer.value
    if (other === undefined) return
    newer.value = undecided
    saw = { ...saw, [text]: other }
    if (choice === 'newer') draft.value[text] = other
    keepDraft()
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

  const edit = (
    entry: InvoiceTitleEntry,
    back: typeof returnsTo.value,
    input?: TitleInputName,
  ): Promise<void> => open(entry, fieldsOf(entry), back, input)

  function add(): Promise<void> {
    const { headerType, invoiceType } = titles.types
    return open(null, { ...withHeaderType(BLANK_INVOICE_TITLE, headerType), invoiceType }, 'form')
  }

  const whose = (): string => [useAuthStore().identityKey, session.owner()].join(':')

  async function save(): Promise<void> {
    if (saving.value || !isComplete.value) return
    const [isCurrent, owner, typed, old] = [session.hold(), whose(), kept, edited.value]
    const isSameEdit = (): boolean => isCurrent() && kept === typed
    let changes: EditedTitle = { saw, mine: { ...draft.value } }
    saving.value = true
    try {
      const all = await saved.readAll()
      if (whose() !== owner) return
      // The service says best why one that is gone can't be saved.
      const newest = old && (all.find(({ id }) => id === old.id) ?? old)
      // The fields stay open meanwhile.
      if (isSameEdit()) changes = { saw, mine: { ...draft.value } }
      const merged = newest ? mergeTitle(changes, fieldsOf(newest)) : { ...changes, newer: {} }
      const title = tidyTitle(merged.mine)
      const isDisputed = Object.keys(merged.newer).length > 0
      if (isDisputed || !title.buyerKind || !isTitleComplete(title)) {
        // Somebody else has written one of these texts too, or taken out what this title needs now.
        if (isDisputed) toast.warning(t('drafts.changedMeanwhile'))
        if (!isSameEdit()) return
        edited.value = newest
        return show(merged)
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
    newer,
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
    decide,
    discard,
    save,
  }
}

export type TitleEditor = ReturnType<typeof createTitleEditor>
