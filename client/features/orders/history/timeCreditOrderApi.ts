/*
 * Binds the order calls to callService, sorting plain arguments into query or path. As members of
 * one object they can be spied on in tests.
 */
import * as calls from '@shared/service/orders'
import { callService, type ServiceCallOptions } from '@/core/http'

export const timeCreditOrderApi = {
  getOrderList: (page: number, size: number, payStatus: number, options?: ServiceCallOptions) =>
    callService(calls.getOrderList, { query: { page, size, payStatus } }, options),

  getStripeInvoiceUrl: (orderNo: string, options?: ServiceCallOptions) =>
    callService(calls.getStripeInvoiceUrl, { path: { orderNo } }, options),
}
