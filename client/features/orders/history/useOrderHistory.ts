/** The paid orders of the signed-in user, page by page, and their Stripe invoices. */
import { type MaybeRefOrGetter, onScopeDispose, ref, shallowRef, toValue, watch } from 'vue'
import { OrderPayStatus, type OrderRecord, STRIPE_ORDER_SOURCE } from '@shared/service/orders'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { useAuthStore } from '@/core/account'
import type { ServiceCallOptions } from '@/core/http'
import { getCurrentRegion } from '@/core/region'
import { openUrlInOtherBrowser } from '@/core/versions'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { appendNew } from '../appendNew'
import { isSafeInvoiceFileUrl } from '../fileUrl'
import { timeCreditOrderApi } from './timeCreditOrderApi'

const PAGE_SIZE = 20

/** `legacy` is the page of its own, `settings` the section of the settings. */
export type OrderLayout = 'legacy' | 'settings'

/** The settings show the user's own orders in any workspace, and word failures themselves. */
const PERSONAL_AND_QUIET: ServiceCallOptions = { accountContextSnapshot: null, showError: false }

/**
 * Decides whether an invoice can be shown, and viewInvoice asks it again before fetching a link.
 */
const canViewInvoice = (order: OrderRecord): boolean =>
  getCurrentRegion() !== 'cn' &&
  order.orderSource === STRIPE_ORDER_SOURCE &&
  order.payStatus === OrderPayStatus.SUCCESS &&
  order.outerOrderNo !== ''

/**
 * Handles its own failures and tells them in either layout, whereas viewInvoice tells a failed
 * fetch only in the settings.
 */
async function openInvoice(address: string, isCurrent: IsCurrent): Promise<void> {
  if (!address) return void toast.warning(t('order.stripeInvoiceUnavailable'))
  try {
    // Thrown into the catch below, so a refused address and a failed opening end in the same
    // message.
    if (!isSafeInvoiceFileUrl(address)) throw new Error('address_refused')
    await openUrlInOtherBrowser(address)
  } catch (error) {
    console.warn('[Orders] the invoice was not opened:', error)
    if (isCurrent()) toast.error(t('order.stripeInvoiceOpenFailed'))
  }
}

export function useOrderHistory(layout: MaybeRefOrGetter<OrderLayout>) {
  const auth = useAuthStore()
  // Shared by page loads and invoice fetches, so one cancel outdates both.
  const latest = createLatest()
  const orders = shallowRef<OrderRecord[]>([])
  const loading = ref(false)
  const failed = ref(false)
  const hasMore = ref(true)
  /** The number of the order whose link is being fetched. */
  const invoiceLoading = ref<string | null>(null)
  let nextPage = 1

  const isInSettings = (): boolean => toValue(layout) === 'settings'

  async function loadMore(): Promise<void> {
    // One page at a time: a second call during a load returns at once, and the same page isn't
    // added by two requests.
    if (loading.value || !hasMore.value || !auth.isAuthenticated) return
    const isCurrent = latest.hold()
    const options = isInSettings() ? { ...PERSONAL_AND_QUIET, auxiliaryRequest: true } : {}
    loading.value = true
    failed.value = false
    try {
      const page = await timeCreditOrderApi.getOrderList(nextPage, PAGE_SIZE, OrderPayStatus.SUCCESS, options)
      // By now the list may belong to another user, whose own load sets these values.
      if (!isCurrent()) return
      // A new array is assigned because a shallowRef reacts only to replacement. Orders 1, 2
      // followed by a page of 2, 3 give 1, 2, 3.
      orders.value = appendNew(orders.value, page.records)
      // An answer without a current page counts as the one asked for. Page 1 of 2 leaves more to
      // load, page 2 of 2 doesn't.
      hasMore.value = (page.current ?? nextPage) < page.pages
      // Reached only on success, so calling loadMore after a failure asks for the same page again.
      nextPage += 1
    } catch (error) {
      console.warn('[Orders] a page was not loaded:', error)
      if (isCurrent()) failed.value = true
    }
    if (isCurrent()) loading.value = false
  }

  async function viewInvoice(order: OrderRecord): Promise<void> {
    // The lock covers all orders, not just the pressed one.
    if (invoiceLoading.value !== null || !canViewInvoice(order)) return
    const isCurrent = latest.hold()
    invoiceLoading.value = order.orderNo
    try {
      const options = isInSettings() ? PERSONAL_AND_QUIET : {}
      const address = await timeCreditOrderApi.getStripeInvoiceUrl(order.orderNo, options)
      // Awaited, so the lock holds until the opening has settled as well.
      if (isCurrent()) await openInvoice(address, isCurrent)
    } catch (error) {
      console.warn('[Orders] the invoice link was not fetched:', error)
      // The settings asked the call to stay quiet, so the failure has to be told here.
      if (isCurrent() && isInSettings()) toast.error(t('order.stripeInvoiceOpenFailed'))
    }
    if (isCurrent()) invoiceLoading.value = null
  }

  // Also makes the first load. The old requests are cancelled before the reset, and loading must
  // be cleared before loadMore, which would otherwise return at once. Without a signed-in user the
  // list just stays empty.
  watch(
    () => auth.identityKey,
    () => {
      latest.cancel()
      orders.value = []
      loading.value = false
      failed.value = false
      hasMore.value = true
      invoiceLoading.value = null
      nextPage = 1
      void loadMore()
    },
    { immediate: true },
  )
  // An answer that arrives after the scope has ended changes no state and shows no toast.
  onScopeDispose(latest.cancel)

  return { orders, loading, failed, hasMore, invoiceLoading, loadMore, canViewInvoice, viewInvoice }
}
