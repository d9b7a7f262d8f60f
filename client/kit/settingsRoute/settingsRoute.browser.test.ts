/*
 * Plays the way from the home screen to a page and back in a real browser, with a router that
 * keeps its history in memory. `start` mounts the router view, and `Page` stands for a page opened
 * from the settings panel. Navigation, return state and transitions live in module variables that
 * outlast a test, so transitions are cancelled and the stage is cleared after each one. The last
 * test needs no router and sends touches to a bare element.
 */
import { afterEach, expect, it } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { createMemoryHistory, createRouter, type RouteComponent, RouterView } from 'vue-router'
import { getCurrentRegion } from '@/core/region'
import { useUiStore } from '@/core/ui'
import { painted, put, type Stage, still } from '../testing/stage'
import { cancelSettingsRouteOpen, openSettingsRoute, settingsRouteLocation } from './navigation'
import { saveRecordsReturnState, takeRecordsReturnState } from './returnState'
import { beginForwardRouteTransition, cancelRouteTransitions, hasPendingRouteTransition } from './transitions'
import { useEdgeSwipeBack } from './useEdgeSwipeBack'
import { useSettingsRouteReturn } from './useSettingsRouteReturn'

let stage: Stage
/**
 * Set whenever `Page` is set up, so a test has to have the page on screen before it calls this.
 */
let leave: (isBack?: boolean) => Promise<void>
afterEach(() => {
  cancelRouteTransitions()
  stage.clear()
})

/**
 * The id and the data attribute are what a copy must not keep. The button is taller than the page,
 * which makes it scroll, and it is the element that should get the focus.
 */
const Page = defineComponent(() => {
  const root = ref<HTMLElement>()
  leave = useSettingsRouteReturn(root).leave
  return () =>
    h(
      'main',
      { ref: root, id: 'page', 'data-row': '1', style: 'height: 100px; overflow: auto' },
      h('button', { style: 'height: 500px' }, 'first'),
    )
})
/**
 * `load` serves both pages as a lazy component, so a test can delay their code or let it fail.
 */
async function start(load = async (): Promise<RouteComponent> => Page) {
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { name: 'home', path: '/:region?', component: { render: () => h('p', 'home') } },
      { name: 'transTask', path: '/:region/records', component: load },
      { name: 'organization', path: '/:region/organization', component: load },
    ],
  })
  stage = put(() => h(RouterView), [router])
  await router.isReady()
  await painted()
  return router
}
const ghost = (): Element | null => document.querySelector('.settings-route-ghost')

it('refuses a second opening, and drops one that was cancelled while its code loaded', async () => {
  let arrive!: (page: RouteComponent) => void
  const code = new Promise<RouteComponent>((resolve) => (arrive = resolve))
  const router = await start(() => code)
  const open = () => openSettingsRoute(router, settingsRouteLocation('transTask'))
  // The first call sets the flag at once, so the second is refused in the same tick; the first is
  // then cancelled while it waits for the code.
  const answers = [open(), open()]
  cancelSettingsRouteOpen()
  arrive(Page)
  expect([await Promise.all(answers), router.currentRoute.value.name]).toEqual([[false, false], 'home'])
  // A cancelled opening leaves nothing behind that would block the next.
  expect(await open()).toBe(true)
})

it('opens the page as soon as it can be loaded', async () => {
  let isOnline = false
  // Fails like a fetch without a network until `isOnline` is set, so the answer has to survive a
  // failed first load.
  const router = await start(async () => {
    if (!isOnline) throw new TypeError('Failed to fetch')
    return Page
  })
  const answer = openSettingsRoute(router, settingsRouteLocation('transTask'))
  await painted()
  isOnline = true
  expect(await answer).toBe(true)
})

// Only the way back to the settings panel keeps the saved state. The organisation page reopens the
// panel even when it came from a link and wasn't left by going back, but drops the state.
it.each([
  ['transTask', 'settings', true, true, true],
  ['transTask', 'settings', false, false, false],
  ['transTask', 'link', true, false, false],
  ['organization', 'link', false, true, false],
])('leaving %s, opened from %s, back: %s', async (name, from, isBack, reopens, keepsState) => {
  const router = await start()
  await router.push({ name, params: { region: getCurrentRegion() }, query: { from } })
  await painted()
  saveRecordsReturnState('records', new Map())
  await leave(isBack)
  // The panel and a pending transition belong together: the transition waits for the reopened
  // panel to finish it, so both follow `reopens`.
  expect([
    router.currentRoute.value.name,
    useUiStore().showUserProfileModal,
    hasPendingRouteTransition(),
  ]).toEqual(['home', reopens, reopens])
  expect(takeRecordsReturnState() !== undefined).toBe(keepsState)
  // A transition that nobody finishes is ended by its safety limit of 1500 ms, well within this
  // timeout.
  await expect.poll(ghost, { timeout: 5000 }).toBeNull()
})

it('moves copies that nobody can mistake for the page, then gives the page the focus', async () => {
  const router = await start()
  beginForwardRouteTransition(document.querySelector('p'), true, true)
  await openSettingsRoute(router, settingsRouteLocation('transTask'))
  // Two children mean that both the old and the new page have their copy in the layer. The copies
  // are short-lived, hence the quick polling.
  await expect.poll(() => ghost()?.childElementCount, { interval: 1 }).toBe(2)
  const page = document.querySelector<HTMLElement>('#page')!
  // The live page matches both selectors but counts once; any copy that kept its id or data
  // attribute would raise the number.
  expect([page.inert, document.querySelectorAll('#page, [data-row]').length]).toEqual([true, 1])
  await still()
  expect([ghost(), page.inert, document.activeElement]).toEqual([null, false, page.firstChild])
})

// One row passes, and each of the others spoils one thing: it starts too far from the edge, drifts
// too much up or down, or is too short.
it.each([
  [10, 70, 30, true],
  [25, 70, 0, false],
  [10, 70, 50, false],
  [10, 60, 0, false],
])('a swipe from %i px by %i and %i goes back: %s', async (x, dx, dy, expected) => {
  let wentBack = false
  const Swiped = defineComponent(() => {
    const root = ref<HTMLElement>()
    useEdgeSwipeBack(
      root,
      () => true,
      () => (wentBack = true),
    )
    return () => h('main', { ref: root })
  })
  stage = put(() => h(Swiped))
  await painted()
  const target = document.querySelector('main')!
  // The share is how far along its way the finger is: from 10 by 70 it is seen at 10, 45 and 80
  // px.
  for (const [type, share] of [
    ['touchstart', 0],
    ['touchmove', 0.5],
    ['touchend', 1],
  ] as const) {
    // On `touchend` the finger is listed in `changedTouches` only, as in a real event.
    const touches = [new Touch({ identifier: 1, target, clientX: x + dx * share, clientY: dy * share })]
    target.dispatchEvent(new TouchEvent(type, { changedTouches: touches, touches: share < 1 ? touches : [] }))
  }
  expect(wentBack).toBe(expected)
})
