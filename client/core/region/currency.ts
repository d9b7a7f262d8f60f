import type { Region } from './endpoints'

/** What a region's orders, balances and prices are in. */
export const REGION_CURRENCY: Record<Region, string> = { cn: 'CNY', global: 'USD' }
