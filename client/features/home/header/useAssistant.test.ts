/*
 * Checks when the assistant is shown, active and ready to open, by crossing a model that supports
 * it or not with the status of a faked task. The task store, the catalogue's answer and the router
 * are replaced by objects that the tests set directly. Each test sets these first, then calls the
 * composable and reads its refs.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import type { TaskStatus } from '@/realtime/task'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { createStores } from '../testing/screen'
import { useAssistant } from './useAssistant'

/**
 * Hoisted together with the mocks, so both objects exist before a mock factory can run.
 */
const { knows, replace } = vi.hoisted(() => ({
  knows: { assistant: true },
  replace: vi.fn<(to: object) => Promise<void>>(),
}))
const route = reactive<{ query: Record<string, string> }>({ query: {} })

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))
vi.mock(import('@/realtime/catalogue'), async (original) => ({
  ...(await original()),
  modelSupportsAiAssistant: () => knows.assistant,
}))
vi.mock(import('vue-router'), async (original) => ({
  ...(await original()),
  useRoute: (() => route) as never,
  useRouter: (() => ({ replace })) as never,
}))

let stores: ReturnType<typeof createStores>
const scope = effectScope()
/**
 * The scope owns the computed values and watchers, as no component is there to do so. `run` gives
 * undefined only for a stopped scope, and this one is not stopped.
 */
const open = () => scope.run(() => useAssistant(true))!

beforeEach(() => {
  resetTask()
  route.query = {}
  stores = createStores()
  const token = tokenOf({ id: 7, region: 'global' })
  // The control is hidden from anyone signed out, so without this no case could expect `shown`.
  useAuthStore().syncCredentials({ version: 1, token, userId: '7', region: 'global' })
})
afterEach(() => stores.dispose())

it.each<[boolean, TaskStatus, string]>([
  [true, 'idle', 'shown normal opens'],
  [true, 'running', 'shown activated opens'],
  [true, 'paused', 'shown normal opens'],
  [false, 'idle', 'shown normal opens'],
  [false, 'running', 'hidden normal refuses'],
  [false, 'paused', 'hidden normal opens'],
])('with a model that knows it (%s) while %s: %s', (isKnown, status, expected) => {
  knows.assistant = isKnown
  fakeTask.aiAssistantEnabled = true
  moveTo(status)
  const { displayState, isEditorOpen, isShown, press } = open()
  press()
  expect(
    [isShown.value ? 'shown' : 'hidden', displayState.value, isEditorOpen.value ? 'opens' : 'refuses'].join(
      ' ',
    ),
  ).toBe(expected)
})

// The composable hands its `press` to `useWidgetPanel`, so the wish opens the editor without a
// press in the test. The ticks let the reactions to the address run first.
it('grants the wish that a widget left in the address, and takes it out', async () => {
  knows.assistant = true
  route.query = { widgetPanel: 'assistants', other: '1' }
  const { isEditorOpen } = open()
  await nextTick()
  await nextTick()
  expect(isEditorOpen.value).toBe(true)
  expect(replace).toHaveBeenCalledWith({ query: { other: '1' } })
})
