import type { UsageRecord } from '@shared/service/usage'

/** 1.5, 2, 1.25; empty where the task was charged as long as it ran. */
export function multiplierText({ billingMultiplier }: UsageRecord): string {
  const multiplier = Number(billingMultiplier ?? 1)
  return Number.isFinite(multiplier) && multiplier > 1 ? String(Number(multiplier.toFixed(2))) : ''
}
