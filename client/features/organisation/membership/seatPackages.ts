/** What a seat in an organisation costs for each term. */
import { getSeatPackages } from '@shared/service/seats'
import { callService } from '@/core/http'

export type { SeatPackage } from '@shared/service/seats'

/** Asks in the name of that organisation, whatever workspace is current by then. */
export const getEnterpriseSubscriptionPackages = (enterpriseAccountId: number | string) =>
  callService(getSeatPackages, {}, { accountContextSnapshot: enterpriseAccountId })
