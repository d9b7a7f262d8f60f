/*
 * Runs `useTaskText` inside a drawn component and plays a task's life by assigning to a fake,
 * reactive task store. The order of the steps is the point: the text vanishes and the route moves
 * on while the account's contexts are still being fetched. Only then is the answer let through,
 * after which the text must be kept and the route be back at home.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { useKeptTextStore } from '@/core/keptText'
import { RouteName } from '@/core/routes'
import { draw, settle } from '../testing/screen'
import { useTaskText } from './useTaskText'

/**
 * There is no `targets` here, so the single `target` is used and the text becomes 'Good
 * morning\nGuten Morgen'.
 */
const SPOKEN = [{ source: { text: 'Good morning' }, target: { text: 'Guten Morgen' } }]
const task = reactive({ taskStatus: 'idle', currentTaskId: 55, sentenceList: [] as unknown[] })
const page = { render: () => null }
const router = createRouter({
  history: createMemoryHistory(),
  routes: [
    { name: RouteName.HOME, path: '/:region', component: page },
    { name: RouteName.TRANS_TASK, path: '/:region/records', component: page },
  ],
})
// The mocks are hoisted above `task` and `router`, so both are read inside functions that run
// later.
vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => task) as never,
}))
vi.mock(import('vue-router'), async (original) => ({ ...(await original()), useRouter: () => router }))

it('keeps what was said in an organisation that the person has left, and leaves its record for it', async () => {
  const screen = await draw({ setup: () => (useTaskText(), () => null) })
  onTestFinished(screen.close)
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  // The switch comes after drawing, yet it counts: the origin is read anew whenever the status
  // leaves idle.
  account.switchToEnterprise(1)
  // Set only once the fetch has begun, so `answer()` below also needs the keeping to have started.
  let answer!: () => void
  const fetching = vi.spyOn(account, 'fetchAccountContexts').mockImplementation(async () => {
    await new Promise<void>((resolve) => (answer = resolve))
    return { contexts: (account.contexts = [{ contextType: 'personal' }]) } as never
  })

  // A start that failed has said nothing, and its dead line is asked nothing.
  task.taskStatus = 'starting'
  task.taskStatus = 'idle'
  expect(fetching).not.toHaveBeenCalled()

  task.taskStatus = 'running'
  task.sentenceList = SPOKEN
  task.taskStatus = 'idle'
  // The watcher runs synchronously, so it already holds the old list when this one replaces it.
  task.sentenceList = []
  await router.push('/global/records?from=translation-end')
  answer()
  await settle()
  // The way back is not awaited by `keepText`, hence the polling.
  await expect.poll(() => router.currentRoute.value.name).toBe(RouteName.HOME)
  expect(useKeptTextStore().kept).toMatchObject({ text: 'Good morning\nGuten Morgen', isOnlyCopy: true })
})
