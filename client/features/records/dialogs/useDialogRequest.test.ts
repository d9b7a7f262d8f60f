/*
 * Runs requests that the test settles by hand or lets fail, and checks what becomes of the
 * dialog's open state and of the messages. A request belongs to the opening in which it began: its
 * outcome may close that one, but not a later one.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { toast } from '@/kit/toast'
import { useDialogRequest } from './useDialogRequest'

const TOLD = { done: 'delete.success', failed: 'delete.failed' } as const

vi.spyOn(toast, 'success').mockReturnValue(undefined as never)
const error = vi.spyOn(toast, 'error').mockReturnValue(undefined as never)
beforeEach(() => void error.mockClear())

it('leaves a dialog open that was closed while it waited, and opened for something else', async () => {
  const isOpen = ref(true)
  const { isBusy, run } = useDialogRequest(isOpen)
  // `run` calls the request at once and a promise runs its executor at once, so `answer` is set
  // before the next line.
  let answer!: () => void
  const first = run(() => new Promise<void>((resolve) => (answer = resolve)), TOLD)
  expect([isBusy.value, await run(async () => {}, TOLD)]).toEqual([true, false])

  // The value ends as it began, so a watcher that waits for the next flush would see no change;
  // both writes have to be noticed as they happen.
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

it('tells of a failure until it is read when its dialog has gone', async () => {
  const isOpen = ref(true)
  const { run } = useDialogRequest(isOpen)
  await run(() => Promise.reject(new Error('offline')), TOLD)
  const late = run(() => Promise.reject(new Error('offline')), TOLD)
  isOpen.value = false
  await late
  // The first failure is told as plain text, which has no `duration`. The second comes after
  // closing, and its 0 keeps the message up until it is dismissed.
  expect(error.mock.calls.map(([content]) => (content as { duration?: number }).duration)).toEqual([
    undefined,
    0,
  ])
})
