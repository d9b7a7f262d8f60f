/*
 * Runs the app's real router on the browser history and checks where addresses lead: how a missing
 * region is filled in, what happens to pages of the other region, during a meeting, and when a
 * page is slow to load. The router and its history are shared by all cases, so each one first goes
 * to its own starting page. The pages are empty components whose loaders can be held back, and
 * calling `addRoutes` again brings changed loaders into use.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { switchRegion } from '@/core/region'
import { addPage, RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { toast } from '@/kit/toast'
import { awaitedPage } from '@/kit/waiting/page'
import { addRoutes, router } from './router'

// The region is fixed at `cn` and switching is only recorded, so a case can tell a requested
// switch from a navigation.
vi.mock('@/core/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => 'cn',
  switchRegion: vi.fn(),
}))
vi.mock('@shared/util/time', async (original) => ({ ...(await original<object>()), sleep: async () => {} }))

const loadOrders = vi.fn(async () => ({ render: () => null }))
const here = (): string => router.currentRoute.value.fullPath

/**
 * vue-router counts its entries in `history.state.position`. A difference of 0 means that the
 * entry was replaced, 1 that one was added.
 */
async function entriesAddedBy(path: string): Promise<number> {
  const before = history.state.position
  await router.push(path)
  return history.state.position - before
}

beforeAll(async () => {
  setActivePinia(createPinia())
  const load = async () => ({ render: () => null })
  addPage({ name: RouteName.HOME, path: '', load })
  addPage({ name: RouteName.TRANS_TASK, path: 'trans-task', load })
  addPage({ name: RouteName.CALL_LINK_GUEST, path: 'call/:callCode', load })
  addPage({ name: RouteName.ORDER, path: 'order', load: loadOrders })
  addRoutes()
})
beforeEach(() => void vi.mocked(switchRegion).mockClear())

// Has to stay the first case: only the router's very first navigation shows the replacing.
it('adds the region to the first page in its place in the history, and to a later one as a new entry', async () => {
  expect([await entriesAddedBy('/trans-task?id=4'), here()]).toEqual([0, '/cn/trans-task?id=4'])
  expect([await entriesAddedBy('/call/abc'), here()]).toEqual([1, '/cn/call/abc'])
})

// The second row lands under `global` although the mocked region is `cn`, whereas the third, which
// starts from a call's page, lands under `cn`. An unknown region or page leads home, and the fifth
// row shows that the query survives this.
it.each([
  ['/cn/trans-task', '/', '/cn'],
  ['/global', '/trans-task?id=4', '/global/trans-task?id=4'],
  ['/global/call/abc', '/trans-task', '/cn/trans-task'],
  ['/cn/trans-task', '/xx/call/abc', '/cn'],
  ['/cn/trans-task', '/order-history?id=4', '/cn?id=4'],
  ['/cn/trans-task', '/global/nothing', '/cn'],
])('from %s leads %s to %s', async (from, to, landing) => {
  await router.push(from)
  await router.push(to)
  expect(here()).toBe(landing)
})

it('switches the region for a page of the other one, but never for a call’s guest', async () => {
  await router.push('/global/call/abc')
  expect(here()).toBe('/global/call/abc')
  expect(switchRegion).not.toHaveBeenCalled()

  // `cn` is the current region, so this page belongs to the other one. The switch receives the
  // full address, query included.
  await router.push('/global/trans-task?id=4')
  expect(switchRegion).toHaveBeenCalledExactlyOnceWith('global', { replacePath: '/global/trans-task?id=4' })
})

it('stays and asks when a page of the other region would end a meeting', async () => {
  await router.push('/cn/trans-task')
  // `connectPort` returns the function that undoes the connection; without it the later cases
  // would run inside a meeting.
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => true }))
  await router.push('/global?x=4')
  // The address has not moved and no switch was requested. The wanted address waits in the store
  // for the person's answer.
  expect([here(), vi.mocked(switchRegion).mock.calls]).toEqual(['/cn/trans-task', []])
  expect(useUiStore()).toMatchObject({
    showSwitchRegionConfirm: true,
    switchRegionPath: '/global?x=4',
  })
})

it('leads a call’s link home while one’s own meeting is under way, and says why', async () => {
  const warning = vi.spyOn(toast, 'warning').mockReturnValue({ close: () => {} })
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => true }))
  await router.push('/cn/trans-task')
  // The guest's page normally opens in either region without a switch, so it is the meeting alone
  // that turns this link away.
  await router.push('/global/call/abc')
  expect(here()).toBe('/cn')
  expect(warning).toHaveBeenCalledOnce()
})

// A page that arrives after it was given up must neither open nor hold up the next attempt.
it('opens no page that somebody has stopped waiting for, and the next one at once', async () => {
  let arrive = (): void => undefined
  const loadUsage = () => new Promise((resolve) => (arrive = () => resolve({ render: () => null })))
  addPage({ name: RouteName.USAGE, path: 'usage', load: loadUsage as typeof loadOrders })
  addRoutes()
  await router.push('/cn')
  // Not awaited, since this push ends only when the waiting is given up further down.
  const isOver = router.push('/cn/usage')
  await expect.poll(() => awaitedPage.value).not.toBeNull()
  awaitedPage.value?.end('given up')
  await isOver
  arrive()
  // `push` resolves with a failure object when a navigation is stopped, so undefined proves that
  // this one went through. The added query makes it a different address.
  await expect(router.push('/cn/usage?again')).resolves.toBeUndefined()
  expect(here()).toBe('/cn/usage?again')
})

// The first Back changes the address at once while the page is still loading. The second must then
// count from that address, or the page and the address would drift apart.
it('keeps page and address together when Back is pressed again before the first page is there', async () => {
  await router.push('/cn')
  await router.push('/cn/order')
  await router.push('/cn/trans-task')
  // The orders were loaded by the pushes above, and the router keeps a loaded component. Adding
  // the routes again makes it ask this loader, which never answers.
  loadOrders.mockReturnValue(new Promise(() => undefined))
  onTestFinished(() => void loadOrders.mockReset())
  addRoutes()
  history.back()
  await expect.poll(() => location.pathname).toBe('/cn/order')
  history.back()
  await expect.poll(here).toBe('/cn')
  // Leaves time for a late correction of the history, which would move the address away again.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(location.pathname).toBe('/cn')
})

// Giving up the wait stops an ordinary navigation, as in the case of the usage page, but not this
// one: the move from a page of the account to home still completes once the page arrives.
it('leads home after a sign-out, whatever is closed on the way', async () => {
  let arrive = (): void => undefined
  const loadHome = () => new Promise((resolve) => (arrive = () => resolve({ render: () => null })))
  await router.push('/cn/trans-task')
  addPage({ name: RouteName.HOME, path: '', load: loadHome as typeof loadOrders })
  addRoutes()
  const isOver = router.replace('/cn')
  await expect.poll(() => awaitedPage.value).not.toBeNull()
  awaitedPage.value?.end('given up')
  arrive()
  await isOver
  expect(here()).toBe('/cn')
})
