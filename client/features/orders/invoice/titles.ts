/*
 * Holds the loaded titles in one list and derives the rest from it: the types narrow the list to
 * the fitting titles, and one of those is chosen. A watcher writes the chosen id back, so a choice
 * made by default holds like one made by hand.
 */
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { invoiceApi } from './invoiceApi'
import type { InvoiceSession } from './session'
import { type InvoiceTitleEntry, type TitleTypes, toTitleEntry } from './titleRules'

/** The saved titles, the types that the form asks for, and the title chosen among those that fit them. */
export function createTitles(session: InvoiceSession) {
  // Only a new array is noticed here, so the list is replaced and not changed in place.
  const all = shallowRef<InvoiceTitleEntry[]>([])
  const failed = ref(false)
  const types = reactive<TitleTypes>({ invoiceType: 'normal', headerType: 'enterprise' })
  const chosenId = ref<InvoiceTitleEntry['id']>()

  const fitting = computed(() =>
    all.value.filter(
      (title) => title.headerType === types.headerType && title.invoiceType === types.invoiceType,
    ),
  )
  const chosen = computed(
    (): InvoiceTitleEntry | undefined =>
      fitting.value.find(({ id }) => id === chosenId.value) ??
      fitting.value.find(({ isDefault }) => isDefault) ??
      fitting.value[0],
  )
  // A title that was picked for the user stays, too, when the list changes around it.
  watch(chosen, (title) => (chosenId.value = title?.id))

  async function load(): Promise<void> {
    // Taken before the request: an answer that arrives after the session has moved on is dropped,
    // and so is its failure.
    const isCurrent = session.hold()
    failed.value = false
    try {
      const titles = await invoiceApi.getTitles(session.accountType())
      if (isCurrent()) all.value = titles.map(toTitleEntry)
    } catch (error) {
      console.warn('[Invoice] the titles were not loaded:', error)
      if (isCurrent()) failed.value = true
    }
  }

  function choose({ id, invoiceType, headerType }: InvoiceTitleEntry): void {
    // The types go along with the id, since chosen looks for it among the fitting titles only and
    // would otherwise fall back to another.
    Object.assign(types, { invoiceType, headerType })
    chosenId.value = id
  }

  return {
    types,
    fitting,
    chosen,
    failed,
    load,
    choose,
    /** Only a company gets a special VAT invoice. */
    setInvoiceType(type: TitleTypes['invoiceType']): void {
      types.invoiceType = type
      if (type === 'vat') types.headerType = 'enterprise'
    },
    setHeaderType(type: TitleTypes['headerType']): void {
      if (types.invoiceType !== 'vat') types.headerType = type
    },
    adopt(saved: InvoiceTitleEntry): void {
      // An older entry with the same id gives way, so an edited title isn't listed twice.
      all.value = [saved, ...all.value.filter(({ id }) => id !== saved.id)]
      choose(saved)
    },
    clear(): void {
      all.value = []
      chosenId.value = undefined
    },
  }
}

export type Titles = ReturnType<typeof createTitles>
