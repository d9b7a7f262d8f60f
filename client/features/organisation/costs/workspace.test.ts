/*
 * Checks that the main range keeps to its limit and that inspecting a period replaces it only for
 * a while. Each test builds a real workspace on a small host whose member is a ref, so the
 * workspace's watchers react as they would to the page. They run in an effect scope that is
 * stopped after each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, shallowRef } from 'vue'
import { toast } from '@/kit/toast'
import type { UsageMemberSelection } from '../page/tabs'
import { lastDays, monthToDate } from './ranges'
import { createCostWorkspace } from './workspace'

/**
 * Replaced before each test and stopped after it, so no watcher outlives its test.
 */
let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  // A new store for each test, set before `open` builds the workspace.
  setActivePinia(createPinia())
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

/**
 * `scope.run` ties the workspace's computed values and watchers to the scope. Its result may be
 * undefined by type, hence the `!`.
 */
function open(first: UsageMemberSelection | null = null) {
  const member = shallowRef(first)
  return scope.run(() =>
    createCostWorkspace({
      enterpriseId: () => 7,
      usageMember: () => member.value,
      selectUsageMember: (chosen) => (member.value = chosen),
      clearMember: () => (member.value = null),
    }),
  )!
}

it('refuses a range that is too long, and returns to the month when it is cleared', () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close() {} })
  const { range } = open()
  // Exactly 180 days is still allowed. The 181 days on the next line are refused, so the range
  // keeps this value.
  range.value = lastDays(180)
  range.value = lastDays(181)
  expect([range.value, warning.mock.calls]).toEqual([lastDays(180), [['Date range cannot exceed 180 days']]])
  range.value = null
  expect(range.value).toEqual(monthToDate())
})

it("shows everyone's tasks of an inspected period, and brings the range back afterwards", async () => {
  const workspace = open({ accountId: 5, account: 'bo' })
  const week = lastDays(7)
  workspace.range.value = week
  workspace.creditSource.value = 2
  workspace.switchView('overview')
  // The period starts long before the week, so its start is clipped to the week's; its end lies
  // within the week and stays.
  workspace.inspectPeriod({ period: 'May', periodStartTime: 0, periodEndTime: week.startDate + 5 })
  // Clearing the member triggers a watcher that runs only after the current code, so the test
  // waits for it.
  await nextTick()
  expect([workspace.view.value, workspace.usageFilters.value]).toEqual([
    'usage',
    { ...week, endDate: week.startDate + 5 },
  ])
  // Leaving the usage view drops the inspected range, yet the period's name remains.
  workspace.switchView('overview')
  expect([workspace.range.value, workspace.inspectedPeriod.value]).toEqual([week, 'May'])
  workspace.range.value = null
  expect(workspace.inspectedPeriod.value).toBeNull()
})
