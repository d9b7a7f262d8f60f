import { afterEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { toast } from '@/kit/toast'
import { useDialogRequest } from './useDialogRequest'

const TOLD = { done: 'delete.success', failed: 'delete.failed' } as const

afterEach(() => vi.restoreAllMocks())

it('leaves a dialog open that was closed while it waited, and opened for something else', async () => {
  for (const type of ['success', 'error'] as const) vi.spyOn(toast, type).mockReturnValue(undefined as never)
  const isOpen = ref(true)
  const { isBusy, run } = useDialogRequest(isOpen)
  let answer!: () => void
  const first = run(() => new Promise<void>((resolve) => (answer = resolve)), TOLD)
  expect([isBusy.value, await run(async () => {}, TOLD)]).toEqual([true, false])

  isOpen.value = false
  isOpen.value = true
  expect(isBusy.value).toBe(false)
  answer()
  expect([await first, isOpen.value]).toEqual([true, true])

  await run(() => Promise.reject(new Error('offline')), TOLD)
  expect(isOpen.value).toBe(true)
  await run(async () => {}, TOLD)
  expect(isOpen.value).toBe(false)
})
