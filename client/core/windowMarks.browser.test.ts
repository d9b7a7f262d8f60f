/*
 * Checks against the browser's own locks that marks come and go with the scopes and calls that
 * hold them. Locks are granted and released asynchronously, so the held state is polled rather
 * than read once.
 */
import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { holdMark, holdMarkOf, isMarkHeld } from './windowMarks'

const areHeld = (...names: string[]): Promise<boolean[]> => Promise.all(names.map(isMarkHeld))

it('holds the mark that is named now, until the work or its scope ends', async () => {
  const name = ref<string | null>(null)
  const page = effectScope()
  page.run(() => holdMarkOf(() => name.value))
  const other = effectScope()
  other.run(() => holdMarkOf(() => 'one'))
  await expect.poll(() => areHeld('one', 'two')).toEqual([true, false])
  // 'one' stays held after this, because the other scope has its own shared lock on it.
  name.value = 'two'
  await expect.poll(() => areHeld('one', 'two')).toEqual([true, true])
  other.stop()
  name.value = 'one'
  await expect.poll(() => areHeld('one', 'two')).toEqual([true, false])
  page.stop()
  await expect.poll(() => areHeld('one', 'two')).toEqual([false, false])
})

it('tells a holder that another has taken the mark over', async () => {
  const onLost = vi.fn<(error: DOMException) => void>()
  const steal = (): (() => void) => holdMark('call', { steal: true }, onLost)
  steal()
  await expect.poll(() => areHeld('call')).toEqual([true])
  const letGo = steal()
  await expect.poll(() => onLost.mock.calls.map(([{ name }]) => name)).toEqual(['AbortError'])
  letGo()
  await expect.poll(() => areHeld('call')).toEqual([false])
  // The second holder ends through its own `letGo`, which resolves its promise, so only the stolen
  // lock reports a loss.
  expect(onLost).toHaveBeenCalledOnce()
})
