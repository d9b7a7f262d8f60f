/** Puts the parts of the invoice dialog together, and starts them anew at each opening and for each owner. */
import { computed, inject, type InjectionKey, onScopeDispose, ref, watch } from 'vue'
import type { InvoiceAccountType } from '@shared/service/invoices'
import { createLatest } from '@shared/util/latest'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { loadOnReturn } from '@/core/http'
import { createApplication } from './application'
import { invoiceApi } from './invoiceApi'
import { createPagedList } from './pagedList'
import { toOrderRow, toRequestRow } from './rows'
import { createSelection } from './selection'
import type { InvoiceSession, InvoiceView } from './session'
import { createTitleEditor } from './titleEditor'
import { createTitles } from './titles'

export interface InvoiceApplyProps {
  modelValue: boolean
  accountType: InvoiceAccountType
  initialView: InvoiceView
}

export function useInvoiceApply(props: Readonly<InvoiceApplyProps>) {
  const auth = useAuthStore()
  const context = useAccountContextStore()
  const generation = createLatest()
  const view = ref(props.initialView)
  const session: InvoiceSession = {
    view,
    accountType: () => props.accountType,
    owner: () => [props.accountType, context.currentEnterpriseAccountId].join(':'),
    hold: generation.hold,
  }
  const invoiceScopeKey = computed(() => [auth.userId, session.owner()].join(':'))

  const orders = createPagedList(session, { fetch: invoiceApi.getEligibleOrders, toRow: toOrderRow })
  const requests = createPagedList(session, { fetch: invoiceApi.getRequests, toRow: toRequestRow })
  const selection = createSelection(orders.rows)
  const titles = createTitles(session)
  const editor = createTitleEditor(session, titles)
  const application = createApplication(session, {
    titles,
    editor,
    orders: () => selection.orders.value,
    onAccepted() {
      selection.clear()
      view.value = 'success'
      void reloadAll()
    },
    onTaken(taken) {
      orders.update(taken)
      selection.drop(taken)
    },
  })
  /** What comes of it would be told to nobody if the view were left now. */
  const isBusy = computed(() => application.submitting.value || editor.saving.value)
  const hasFailed = computed(() => [orders, requests, titles].some(({ failed }) => failed.value))

  /** The ticks go with the list that they were set in. */
  async function reloadAll(): Promise<void> {
    void titles.load()
    void requests.reload()
    if (await orders.reload()) selection.clear()
  }

  function restart(): void {
    generation.cancel()
    for (const flag of [orders.loading, requests.loading, application.submitting, editor.saving])
      flag.value = false
    application.suggestion.value = ''
    if (!props.modelValue) return
    view.value = props.initialView
    application.isEmailWrong.value = false
    // What could be ticked the last time may be invoiced by now.
    orders.clear()
    selection.clear()
    void reloadAll()
  }

  // There is nothing to apply for without orders, also for somebody who comes back from the titles.
  watch([view, selection.orders], ([shown, picked]) => {
    if (shown === 'form' && picked.length === 0) view.value = 'select'
  })

  // Without orders nothing can have been begun that would be lost. Otherwise the person says when.
  loadOnReturn(() => props.modelValue && hasFailed.value && orders.rows.value.length === 0, reloadAll)

  watch(() => props.modelValue, restart, { immediate: true })
  watch(
    invoiceScopeKey,
    () => {
      for (const part of [orders, requests, titles, selection]) part.clear()
      application.resumeEmail()
      restart()
    },
    { flush: 'sync' },
  )
  onScopeDispose(generation.cancel)

  return {
    ...session,
    invoiceScopeKey,
    orders,
    requests,
    selection,
    titles,
    editor,
    application,
    isBusy,
    hasFailed,
    refresh: reloadAll,
  }
}

export type InvoiceApply = ReturnType<typeof useInvoiceApply>

export const INVOICE_APPLY_KEY: InjectionKey<InvoiceApply> = Symbol('invoiceApply')

/** For the views of the dialog. */
export const injectInvoiceApply = (): InvoiceApply => inject(INVOICE_APPLY_KEY)!
