/*
 * Checks the wording of the discount's progress with plain figures, then mounts the whole
 * dashboard tab to see that a change of organisation leaves nothing behind. The second test holds
 * back one answer of the first organisation and releases it after the switch.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, h, ref } from 'vue'
import { type FakeAnswer, fakeService, ok } from '@/core/http/testing/fakeService'
import { buildDiscountProgress } from '../money/discountProgress'
import DashboardTab from './DashboardTab.vue'
import { discountBar, outlookOf } from './discount/discountFigures'

// Fixes the region, on which the expected '¥22.00' depends.
vi.mock(import('@/core/region'), async (original) => ({
  ...(await original()),
  getCurrentRegion: () => 'cn' as const,
}))
afterEach(() => vi.restoreAllMocks())

/**
 * The last tier has no upper end and the same discount as the second, so an organisation in tier 2
 * has a discount to keep rather than a better one to reach.
 */
const TIERS = [
  { tierLevel: 1, startAmount: 0, endAmount: 5000, discountPercent: 0 },
  { tierLevel: 2, startAmount: 5000, endAmount: 8000, discountPercent: 15 },
  { tierLevel: 3, startAmount: 8000, endAmount: null, discountPercent: 15 },
]

// Tier 1 shows 3000 of 5000, or 60 percent. Tier 2 is measured against the start of tier 3: 6000
// of 8000 is 75 percent, with 2000 left. At 9000 the bar is full and has no target.
it.each([
  [1, 3000, 2000, [60, 5000], 'Remaining for tier 2 2000'],
  [2, 6000, 0, [75, 8000], 'Remaining to keep this discount next year 2000'],
  [3, 9000, 0, [100, null], 'Highest spending threshold reached this cycle 15% off'],
])(
  'says what comes after tier %i with %i spent',
  (currentTierLevel, cycleSpendingAmount, amountToNextTier, bar, outlook) => {
    const statistics = { currentTierLevel, cycleSpendingAmount, amountToNextTier }
    const { percent, targetAmount } = discountBar(statistics, TIERS)
    const { label, value } = outlookOf(buildDiscountProgress(statistics, TIERS), String)!
    expect([[percent, targetAmount], `${label} ${value}`]).toEqual([bar, outlook])
  },
)

it('shows nothing of the former organisation, and does not offer its alert for saving', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const enterpriseId = ref(1)
  let answerLate!: (answer: FakeAnswer) => void
  fakeService(({ url }) => {
    const isFormer = enterpriseId.value === 1
    if (url!.endsWith('balance_alert')) return ok({ enabled: isFormer, threshold: 900 })
    if (!url!.endsWith('statistics')) return ok({})
    // The former organisation's statistics stay pending until the test answers them; the new one's
    // arrive at once.
    return isFormer ? new Promise((resolve) => (answerLate = resolve)) : ok({ prepaidBalance: 22 })
  })
  const pinia = createPinia()
  setActivePinia(pinia)
  const app = createApp(() => h(DashboardTab, { enterpriseId: enterpriseId.value })).use(pinia)
  app.mount(document.body.appendChild(document.createElement('div')))
  const shown = () => document.body.textContent

  await expect.poll(shown).toContain('Balance Alert is set')
  document.querySelector<HTMLElement>('.balance-alert button')!.click()
  await expect.poll(shown).toContain('Enable Balance Alert')
  enterpriseId.value = 2
  await expect.poll(shown).toContain('Balance alert not set')
  answerLate(ok({ prepaidBalance: 11 }))
  // Gives the late answer a turn to be processed, without which the checks below could pass too
  // early.
  await new Promise((resolve) => setTimeout(resolve))
  expect(shown()).toContain('¥22.00')
  expect(shown()).not.toContain('Enable Balance Alert')
  app.unmount()
})
