/*
 * Checks how a choice of script follows the current task: before the task exists, while it's being
 * saved, and after the task has changed. The save is a mock whose promise stays open until the
 * test settles it, so each test decides what happens between request and answer.
 */
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { useTaskChineseScriptOverride } from './chineseScript'

function setUp(taskId: number | null) {
  const currentTaskId = ref(taskId)
  let settle: { resolve(answer: unknown): void; reject(error: Error): void }
  // `settle` belongs to the latest save, and is set once `save` was called.
  const save = vi.fn(() => new Promise<unknown>((resolve, reject) => (settle = { resolve, reject })))
  const script = useTaskChineseScriptOverride(currentTaskId, ref('org'), save)
  return { ...script, currentTaskId, save, settle: () => settle }
}

it('keeps a choice made before the task for its first id, and drops it with the task', async () => {
  const { setScript, override, currentTaskId, save } = setUp(null)
  expect(await setScript('traditional')).toBe(true)
  currentTaskId.value = 1
  expect(override.value).toBe('traditional')
  currentTaskId.value = null
  expect(override.value).toBeNull()
  expect(save).not.toHaveBeenCalled()
})

it('saves one choice at a time with the running task', async () => {
  const { setScript, override, saving, save, settle } = setUp(1)
  const first = setScript('traditional')
  expect(saving.value).toBe(true)
  // Refused at once, without a second request, because the first is still open.
  expect(await setScript('simplified')).toBe(false)
  settle().resolve(true)
  expect(await first).toBe(true)
  expect([override.value, saving.value]).toEqual(['traditional', false])
  expect(save).toHaveBeenCalledExactlyOnceWith(1, 'traditional', 'org')

  // A falsy answer counts as a refusal: it throws, and the earlier choice stays.
  const refused = setScript('simplified')
  settle().resolve(null)
  await expect(refused).rejects.toThrow('Task script update failed')
  expect(override.value).toBe('traditional')
})

it('leaves the next task alone when an answer comes late', async () => {
  const { setScript, override, currentTaskId, settle } = setUp(1)
  const late = setScript('traditional')
  currentTaskId.value = 2
  // The failure belongs to task 1, so it gives false instead of an error.
  settle().reject(new Error('offline'))
  expect(await late).toBe(false)
  expect(override.value).toBeNull()
})
