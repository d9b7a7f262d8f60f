import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, ref, shallowRef } from 'vue'
import { toast } from '@/kit/toast'
import type { UsageMemberSelection } from '../page/tabs'
import { lastDays, monthToDate } from './ranges'
import { loadWhenChanged, useReport } from './report/useReport'
import { createCostWorkspace } from './workspace'

let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  setActivePinia(createPinia())
  scope = effectScope()
})
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
  vi.useRealTimers()
})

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
  workspace.inspectPeriod({ period: 'May', periodStartTime: 0, periodEndTime: week.startDate + 5 })
  await nextTick()
  expect([workspace.view.value, workspace.usageFilters.value]).toEqual([
    'usage',
    { ...week, endDate: week.startDate + 5 },
  ])
  workspace.switchView('overview')
  expect([workspace.range.value, workspace.inspectedPeriod.value]).toEqual([week, 'May'])
  workspace.range.value = null
  expect(workspace.inspectedPeriod.value).toBeNull()
})

it('asks once for fast typing, at once for a new filter, and keeps only the last answer', async () => {
  vi.useFakeTimers()
  const [search, source] = [ref(''), ref(1)]
  const asked = new Map<string, () => void>()
  const report = scope.run(() => {
    const made = useReport('Failed:', () => {
      const question = `${search.value}/${source.value}`
      return new Promise<string>((resolve) => asked.set(question, () => resolve(question)))
    })
    loadWhenChanged(made, [source], search)
    return made
  })!
  for (const [text, waitMs] of [
    ['b', 299],
    ['bo', 300],
    ['bob', 1],
  ] as const) {
    search.value = text
    await nextTick()
    await vi.advanceTimersByTimeAsync(waitMs)
  }
  source.value = 2
  await nextTick()
  expect([...asked.keys()]).toEqual(['/1', 'bo/1', 'bob/2'])
  for (const answer of [...asked.values()].toReversed()) answer()
  await vi.runAllTimersAsync()
  expect([report.data.value, report.state.value]).toEqual(['bob/2', 'ready'])
})
