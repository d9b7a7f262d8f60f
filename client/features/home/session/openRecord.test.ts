/*
 * Follows a task from its end to its record, with a real router in memory and a record page whose
 * arrival the tests control. That makes it possible to start the next task, change the workspace
 * or go elsewhere before, during or after the fetch. The last test takes the other way, where the
 * record can't be had and the text is kept instead. The closing checks poll the current route,
 * because some navigations are started without being awaited.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { useTextWithoutRecordStore } from '@/core/ending'
import { tokenOf } from '@/core/http/testing/fakeService'
import { RouteName } from '@/core/routes'
import { fakeTask, moveTo, resetTask } from '../testing/fakeTask'
import { draw, settle } from '../testing/screen'
import { keepTextWithoutRecord, useRecordAfterTask } from './openRecord'

vi.mock(import('@/realtime/task'), async (original) => ({
  ...(await original()),
  useTransRecordStore: (() => fakeTask) as never,
}))
// The router is read when a component calls useRouter, so setUpRouter must have run before the
// drawing.
vi.mock(import('vue-router'), async (original) => ({ ...(await original()), useRouter: () => router }))

const blank = { render: () => null }
let router: Router
/** Resolves when the record's page is being fetched, with the arrival of that page. */
let whenAsked: Promise<() => void>

function setUpRouter(): void {
  let ask: (arrive: () => void) => void
  // The executor runs at once, so ask is set before any route can call it.
  whenAsked = new Promise((resolve) => (ask = resolve))
  router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { name: RouteName.HOME, path: '/:region', component: blank },
      { name: RouteName.USAGE, path: '/:region/usage', component: blank },
      {
        name: RouteName.TRANS_TASK,
        path: '/:region/records',
        // The navigation stays pending until the test calls the function that it gets through
        // whenAsked.
        component: () => new Promise((resolve) => ask(() => resolve(blank))),
      },
    ],
  })
}
const arrive = async (): Promise<void> => (await whenAsked)()
const shown = () => router.currentRoute.value.name

async function openHome(): Promise<ReturnType<typeof useRecordAfterTask>> {
  resetTask()
  setUpRouter()
  await router.push('/global')
  let follow!: ReturnType<typeof useRecordAfterTask>
  // The composable needs a component's setup, so an empty one is drawn just to call it there.
  const screen = await draw({
    setup() {
      follow = useRecordAfterTask()
      return () => null
    },
  })
  onTestFinished(screen.close)
  return follow
}

// Each row acts while the way to the record is under way, and names the route where the person
// must end up.
it.each<[string, (following: Promise<void>) => unknown, string]>([
  ['opens the record', arrive, RouteName.TRANS_TASK],
  [
    'stays where a call doesn’t let the workspace change',
    () => {
      const account = useAccountContextStore()
      // The way to the record waits a tick before it compares workspaces, so this still comes in
      // time. The task ran in the personal workspace, the blocker refuses the switch back there,
      // and no record is opened.
      account.switchToEnterprise(5)
      account.registerSwitchBlocker(() => true)
    },
    RouteName.HOME,
  ],
  ['stays for a task that started at once', () => moveTo('starting'), RouteName.HOME],
  [
    'stays for a task that starts while the record’s page is fetched',
    async () => {
      const open = await whenAsked
      // The start comes before the page does, so the return to the home screen replaces the
      // navigation that is still pending.
      moveTo('starting')
      open()
    },
    RouteName.HOME,
  ],
  [
    'comes back for a task whose start was slower than the record’s page',
    async (following) => {
      await arrive()
      // The mark in the query stays, so this navigation doesn't count as leaving the record, and a
      // late start still leads back.
      await following
      // As the page does with what it has read.
      await router.replace({ query: { from: 'translation-end' } })
      expect(shown()).toBe(RouteName.TRANS_TASK)
      moveTo('starting')
    },
    RouteName.HOME,
  ],
  [
    'leaves somebody alone who has gone elsewhere since',
    async (following) => {
      await arrive()
      await following
      // Leaving the record's page ends the watch for the next task, so the start below moves
      // nobody.
      await router.push('/global/usage')
      moveTo('starting')
    },
    RouteName.USAGE,
  ],
])('%s', async (_, happen, expected) => {
  const follow = await openHome()
  // Not awaited yet: it can't finish before the page arrives, and the row has to act in between.
  const following = follow(7, null)
  await happen(following)
  await following
  await expect.poll(shown).toBe(expected)
})

it('keeps the workspace of a record that can’t be left yet, whatever another window chooses', async () => {
  const follow = await openHome()
  const following = follow(7, null)
  await arrive()
  await following
  // The guard refuses the way out, as a page with unsaved edits may. The router reports that
  // attempt too, but the route is still the record's, so the workspace stays kept until the second
  // attempt succeeds.
  const letGo = router.beforeEach(() => false)
  await router.push('/global')
  expect([shown(), useAccountContextStore().isKept]).toEqual([RouteName.TRANS_TASK, true])
  letGo()
  await router.push('/global')
  expect([shown(), useAccountContextStore().isKept]).toEqual([RouteName.HOME, false])
})

it('keeps what was said in an organisation that the person has left, and leaves its record for it', async () => {
  resetTask()
  setUpRouter()
  let hasRecord!: ReturnType<typeof keepTextWithoutRecord>
  const screen = await draw({ setup: () => ((hasRecord = keepTextWithoutRecord()), () => null) })
  onTestFinished(screen.close)
  useAuthStore().syncCredentials({ version: 1, token: tokenOf({ id: 7 }), userId: '7', region: 'global' })
  const account = useAccountContextStore()
  account.switchToEnterprise(1)
  let answer!: () => void
  // The answer waits until the test gives it, and then lists only the personal workspace, so
  // organisation 1 is gone.
  const fetching = vi.spyOn(account, 'fetchAccountContexts').mockImplementation(async () => {
    await new Promise<void>((resolve) => (answer = resolve))
    return { contexts: (account.contexts = [{ contextType: 'personal' }]) } as never
  })

  // A start that failed has said nothing, and its dead line is asked nothing.
  moveTo('starting')
  // Without sentences, keepText ends before it would ask the service.
  moveTo('idle')
  expect(fetching).not.toHaveBeenCalled()

  moveTo('running')
  fakeTask.sentenceList = [{ source: { text: 'Good morning' }, target: { text: 'Guten Morgen' } }]
  moveTo('idle')
  // The text is taken from the list as it was at the end of the task, so emptying it now loses
  // nothing.
  fakeTask.sentenceList = []
  // Still false, because the service has not answered yet whether the organisation is open.
  expect(hasRecord.value).toBe(false)
  const opening = router.push('/global/records?from=translation-end')
  await arrive()
  await opening
  // The record's page is already open when the answer comes, so the mark in its query is what
  // brings the person back home.
  answer()
  await settle()
  await expect.poll(shown).toBe(RouteName.HOME)
  expect(useTextWithoutRecordStore().kept).toMatchObject({
    text: 'Good morning\nGuten Morgen',
    isOnlyCopy: true,
  })
  expect(hasRecord.value).toBe(false)

  account.switchToPersonal()
  moveTo('running')
  fakeTask.sentenceList = [{ source: { text: 'Good evening' } }]
  moveTo('idle')
  await settle()
  // A task in the personal workspace has its record, so its text is not kept and the answer turns
  // true.
  expect(hasRecord.value).toBe(true)
})
