/** What a seat in an organisation costs for each term. */
import { request } from '@/core/http'

export interface SeatPackage {
  readonly id: number | string
  /** 1 for one that can be bought. */
  readonly status: number
  /** Length of the term in months. */
  readonly creditMonth: number
  /** For the whole term. */
  readonly discountedPrice: number
  /** Three letters, or a currency sign. */
  readonly currency: string
}

/** Asks in the name of that organisation, whatever workspace is current by then. */
export const getEnterpriseSubscriptionPackages = (
  enterpriseAccountId: number | string,
): Promise<SeatPackage[]> =>
  request.get('/enterprise/subscription_packages', { accountContextSnapshot: enterpriseAccountId })
