/*
 * Drives `useReport` through `loadWhenChanged` on a fake clock. Each question is stored with its
 * resolver, so the test decides when and in which order the answers come.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { loadWhenChanged, useReport } from './useReport'

it('asks once for fast typing, at once for a new filter, and keeps only the last answer', async () => {
  vi.useFakeTimers()
  const [search, source] = [ref(''), ref(1)]
  const asked = new Map<string, () => void>()
  const scope = effectScope()
  onTestFinished(() => {
    scope.stop()
    vi.useRealTimers()
  })
  const report = scope.run(() => {
    const made = useReport('Failed:', () => {
      const question = `${search.value}/${source.value}`
      return new Promise<string>((resolve) => asked.set(question, () => resolve(question)))
    })
    loadWhenChanged(made, [source], search)
    return made
  })!
  // The first text is replaced after 299 ms and never asked; the second rests for 300 and is. The
  // third is still waiting when the filter changes.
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
  // The latest question is answered first, so the older answers come late and must be dropped.
  for (const answer of [...asked.values()].toReversed()) answer()
  await vi.runAllTimersAsync()
  expect([report.data.value, report.state.value]).toEqual(['bob/2', 'ready'])
})
