/*
 * Makes the invoice calls to the service and settles for each one which account it is made for.
 * Every method hands a call description, its parameters and its options to `callService`; the
 * account comes from the store through `invoiceContextOptions`. The methods differ in who reports
 * a failure: where `showError` is false, telling the user is left to the caller.
 */
import * as calls from '@shared/service/invoices'
import type { InvoiceAccountType, InvoiceApplyRequest, InvoiceTitleBody } from '@shared/service/invoices'
import type { QueryOf } from '@shared/service/contract'
import { useAccountContextStore } from '@/core/account'
import { callService, type ServiceCallOptions } from '@/core/http'

type Id = string | number
export type InvoicePageQuery = QueryOf<typeof calls.getRequests>

/** Fixed when the call is made. A personal invoice never carries the organisation, whatever the workspace. */
function invoiceContextOptions(accountType?: InvoiceAccountType): ServiceCallOptions {
  const { currentContextType, currentEnterpriseAccountId } = useAccountContextStore()
  // Without an `accountType`, as in `setDefaultTitle`, the workspace alone decides: null in a
  // personal one, otherwise the id of the current enterprise.
  const isPersonal = accountType === 'personal' || currentContextType === 'personal'
  return { accountContextSnapshot: isPersonal ? null : currentEnterpriseAccountId }
}

export const invoiceApi = {
  // The caller's options are spread last and win. `findTaken` uses this to search without error
  // messages.
  getEligibleOrders: (query: InvoicePageQuery, options?: ServiceCallOptions) =>
    callService(
      calls.getEligibleOrders,
      { query },
      { ...invoiceContextOptions(query.accountType), ...options },
    ),

  apply: (body: InvoiceApplyRequest) =>
    callService(
      calls.apply,
      { body },
      { ...invoiceContextOptions(body.accountType), showError: false, showLoading: true },
    ),

  getRequests: (query: InvoicePageQuery) =>
    callService(calls.getRequests, { query }, invoiceContextOptions(query.accountType)),

  getRequestDetail: (requestId: Id, accountType: InvoiceAccountType) =>
    callService(
      calls.getRequestDetail,
      { path: { requestId } },
      { ...invoiceContextOptions(accountType), showError: false },
    ),

  getFiles: (requestId: Id, accountType: InvoiceAccountType) =>
    callService(
      calls.getFiles,
      { path: { requestId } },
      { ...invoiceContextOptions(accountType), showError: false },
    ),

  getTitles: (accountType: InvoiceAccountType, options?: ServiceCallOptions) =>
    callService(
      calls.getTitles,
      { query: { accountType } },
      { ...invoiceContextOptions(accountType), ...options },
    ),

  // Kept quiet because a create that fails may still have arrived: `add` in the saved titles looks
  // for the title before it shows an error.
  createTitle: (body: InvoiceTitleBody) =>
    callService(
      calls.createTitle,
      { body },
      { ...invoiceContextOptions(body.accountType), showError: false },
    ),

  // Leaves `showError` unset, unlike `createTitle`, as the saved titles show no message of their
  // own for an update.
  updateTitle: (titleId: Id, body: InvoiceTitleBody) =>
    callService(calls.updateTitle, { path: { titleId }, body }, invoiceContextOptions(body.accountType)),

  setDefaultTitle: (titleId: Id) =>
    callService(calls.setDefaultTitle, { path: { titleId } }, invoiceContextOptions()),
}
