/** The account's used interpretation time. */
export type { CreditStatistics } from './accountUsage'
export { useUserTimeCreditStore, userTimeCreditApi } from './store'
